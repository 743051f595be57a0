#include "shell/events/event_loop.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/net_hooks.h"
#include "picture/feature_hooks.h"
#include "platform/base/time.h"
#include "platform/controls/menus.h"
#include "platform/windows/command_keys.h"
#include "platform/windows/cursors.h"
#include "platform/windows/resting.h"
#include "script/recorder/playback.h"
#include "shell/commands/menu_commands.h"
#include "shell/documents/document_keys.h"
#include "shell/documents/document_window.h"
#include "shell/documents/documents.h"
#include "shell/events/allocation_guard.h"
#include "shell/events/idle_steps.h"
#include "shell/events/window_object.h"

#include <algorithm>
#include <utility>

namespace canvora {

bool in_foreground = true;
bool quit_in_progress = false;
uint32_t user_events_seen = 0;

static constexpr uint32_t longest_sleep = 30;   // ticks

namespace {
struct LoopState {
    uint32_t sleep = 0;                 // ticks asked for in the next wait
    uint32_t wait_start = 0, wait_sleep = 0;
    Region mouse_region;
    Point last_mouse;
    Window* last_window_under_mouse = nullptr;
    bool user_event_seen = false;
    uint32_t last_user_event_tick = 0;
    bool paints_over_net = false;
    bool may_rest = false;              // nothing will change before the next input
};
LoopState loop;
}  // namespace

static void build_mouse_region(Point global)
{
    Window* under = nullptr;
    mtb_find_window(global, under);
    Region excluded;
    for (WindowObject& object : list_items<WindowObject>(window_ring)) {
        if (mtb_empty_region(object.window->visible_region))
            continue;
        const Point origin = object.window->origin;
        const Point local = {to_coordinate(global.v - origin.v), to_coordinate(global.h - origin.h)};
        Region region;
        const MouseRegionUse use = object.mouse_region(&object, local, object.window == under, region);
        if (use == MouseRegionUse::none)
            continue;
        mtb_offset_region(region, origin.h, origin.v);
        if (use == MouseRegionUse::whole) {
            loop.mouse_region = region;
            return;
        }
        mtb_union_region(excluded, region, excluded);
    }
    mtb_difference_region(mtb_get_desktop_region(), excluded, loop.mouse_region);
}

int adjust_cursor(Event& event)
{
    const int sleep = std::min(selection_hooks.animate_marquee(), floater_hooks.animate_crop_marquee());
    Window* under = nullptr;
    int part = mtb_find_window(event.where, under);
    if (!under && palette_hooks.tooltip_shown()) {
        palette_hooks.close_tooltip();
        mtb_init_cursor();
        return sleep;
    }
    if (under != loop.last_window_under_mouse) {
        palette_hooks.close_tooltip();
        part = mtb_find_window(event.where, under);     // it may have been the tip itself
    }
    loop.last_mouse = event.where;
    loop.last_window_under_mouse = under;
    if (part != in_content && part != in_grow) {
        palette_hooks.close_tooltip();
        mtb_init_cursor();
        return sleep;
    }
    if (WindowObject* object = window_object_of(under)) {
        PortScope port(under);
        mtb_global_to_local(event.where);
        object->adjust_cursor(object, event);
    }
    return palette_hooks.tooltip_due() ? 1 : sleep;
}

static void click_content(Window* window, Event& event)
{
    WindowObject* object = window_object_of(window);
    if (!object)
        return;
    mtb_set_port(window);
    mtb_global_to_local(event.where);
    last_click_object = object;
    object->click(object, event);
}

static void prepare_for_menus()
{
    file_hooks.check_system_clipboard();
    palette_hooks.run_pending_button_command();
}

void dispatch_mouse_down(Event& event)
{
    Window* window = nullptr;
    const int part = mtb_find_window(event.where, window);
    WindowObject* object = window_object_of(window);
    last_click_object = nullptr;
    if (part == in_menu_bar) {
        mtb_init_cursor();
        prepare_for_menus();
        const MenuChoice choice = mtb_menu_select(event.where);
        // A key counts whether it was held when the menu opened, or at the choice.
        const uint16_t modifiers = event.modifiers | current_modifiers();
        constexpr uint16_t tear_off = command_key | shift_key;
        if ((modifiers & tear_off) != tear_off)
            do_menu_command(choice, modifiers);
        else if (choice.menu)
            palette_hooks.tear_off_menu_item(choice);
        return;
    }
    if (part == in_content) {
        click_content(window, event);
        return;
    }
    if (!object)
        return;
    switch (part) {
    case in_drag:
        object->drag(object, event);
        break;
    case in_grow:
        object->grow(object, event);
        break;
    case in_go_away:
        mtb_init_cursor();
        if (mtb_track_go_away(window, event.where))
            object->close(object);
        break;
    case in_zoom_in:
    case in_zoom_out:
        mtb_init_cursor();
        if (mtb_track_box(window, event.where, part))
            object->zoom(object, part == in_zoom_out);
        break;
    }
}

void flush_mouse_events()
{
    Event event;
    while (mtb_event_available(event_bit(mouse_down) | event_bit(mouse_up), event)) {
        mtb_get_next_event(event_bit(mouse_down) | event_bit(mouse_up), event);
        if (event.kind == mouse_down)
            dispatch_mouse_down(event);
        else if (last_click_object)
            last_click_object->mouse_up(last_click_object, event);
    }
}

static void handle_key(Event& event, bool local_playback)
{
    // What a tool is changing must not be undone or closed beneath it.
    if (document_tool_is_dragging())
        return;
    const char32_t character = event_character(event);
    if (local_playback) {
        if (stops_work(event)) {
            user_abort = true;
            stop_script_playback(true);
        } else {
            mtb_beep(1);
        }
        return;
    }
    const bool command = event.modifiers & command_key;
    if (command || event_key_code(event) == key_f4)
        file_hooks.check_system_clipboard();
    if (command && !(event.modifiers & (shift_key | option_key))) {
        constexpr std::u32string_view editing_keys = U"zxcva";
        if (palette_hooks.takes_keys() && editing_keys.find(character | 32) != editing_keys.npos)
            return palette_hooks.type(event);
        if (event.kind == auto_key)             // a held key must not repeat a command
            return;
        if (character != char_backspace) {
            do_menu_command(mtb_menu_key(character), event.modifiers);
            return;
        }
    }
    const uint8_t code = event_key_code(event);
    if (event.kind == key_down && (code == key_option || code == key_f10)) {
        prepare_for_menus();
        const MenuChoice choice = menu_select_by_keyboard();
        do_menu_command(choice, current_modifiers());
        return;
    }
    document_key_down(event);
}

void repaint_window_object(Window* window)
{
    mtb_begin_update(window);
    struct Update {                     // ends also when an allocation fails
        Window* window;
        ~Update() { mtb_end_update(window); }
    } const update{window};
    PortScope port(window);
    Event event;
    event.kind = update_event;
    event.window = window;
    if (WindowObject* object = window_object_of(window))
        object->update(object, event);
}

static void handle_activate(Event& event)
{
    if (WindowObject* object = window_object_of(event.window))
        object->activate(object, event);
    // It stays usable behind a dialog that isn't modal.
    if (event.modifiers & active_flag)
        highlight_front_document(true);
    adjust_menus();
}

// One step of what goes on between events. True when something ran.
static bool run_idle_object(Event& event)
{
    for (WindowObject& object : list_items<WindowObject>(window_ring)) {
        if (!object.wants_idle)
            continue;
        // The step may close the window and free the object: the walk ends here.
        const int sleep = object.idle(&object, event);
        loop.sleep = std::min<uint32_t>(loop.sleep, uint32_t(std::max(0, sleep)));
        return true;
    }
    return false;
}

// A drag, a script, marching ants, a caret, or a tooltip that is about to appear.
static bool something_goes_on()
{
    for (const WindowObject& object : list_items<WindowObject>(window_ring)) {
        if (object.wants_idle)
            return true;
    }
    return playback_is_running() || loop.paints_over_net || loop.sleep < longest_sleep || palette_hooks.takes_keys() ||
           shape_hooks.text.active();
}

static void after_quiet_wait(Event& event)
{
    loop.sleep = longest_sleep;
    if (!quit_in_progress && in_foreground)
        loop.sleep = std::min<uint32_t>(loop.sleep, uint32_t(adjust_cursor(event)));
    const uint32_t quiet_ticks = in_foreground ? mtb_tick_count() - loop.last_user_event_tick : UINT32_MAX;
    const bool more_steps = run_idle_steps(quiet_ticks);
    if (more_steps && in_foreground)
        loop.sleep = 0;
    palette_hooks.blink_caret();
    if (!quit_in_progress && loop.sleep > 0)
        shape_hooks.blink_caret();
    loop.may_rest = quiet_ticks >= long_quiet && !more_steps && !something_goes_on() && !idle_steps_are_due_later();
}

// True when the loop should wait for the rest of the last sleep instead of starting anew.
static bool handle_null_event(Event& event)
{
    loop.sleep = longest_sleep;
    loop.paints_over_net = net_hooks.poll();
    if (playback_is_running()) {
        play_next_token();
        return false;
    }
    if (run_idle_object(event))
        return false;
    const uint32_t waited = mtb_tick_count() - loop.wait_start;
    if (waited < loop.wait_sleep) {
        loop.sleep = loop.wait_sleep - waited;
        return true;
    }
    after_quiet_wait(event);
    return false;
}

// Runs once for every event. Returns what handle_null_event does.
static bool dispatch_event(Event& event)
{
    const bool local_playback = playback_is_running() && !current_playback()->from_net;

    constexpr uint16_t input_events = event_bit(mouse_down) | event_bit(mouse_up) | event_bit(key_down) | event_bit(auto_key)
                                    | event_bit(wheel_event);
    user_events_seen += (event_bit(EventKind(event.kind)) & input_events) != 0;
    const bool by_user = event.kind != null_event && event.kind != os_event;
    if (by_user || loop.user_event_seen)
        loop.last_user_event_tick = mtb_tick_count();
    loop.user_event_seen = by_user;
    if (event.kind == mouse_down || event.kind == key_down || event.kind == wheel_event)
        palette_hooks.close_tooltip();

    switch (event.kind) {
    case null_event:
        return handle_null_event(event);
    case mouse_down:
        if (local_playback)
            palette_hooks.click_during_playback(event);
        else
            dispatch_mouse_down(event);
        return false;
    case mouse_up:
        if (last_click_object)
            last_click_object->mouse_up(last_click_object, event);
        return false;
    case key_down:
    case auto_key:
        handle_key(event, local_playback);
        return false;
    case wheel_event: {
        Window* under = nullptr;
        mtb_find_window(event.where, under);
        if (WindowObject* object = window_object_of(under); object && object->wheel)
            object->wheel(object, event);
        return false;
    }
    case update_event:
        if (is_document_window(event.window) && document_tool_is_tracking())
            return handle_null_event(event);    // the rest is drawn when the drag has ended
        repaint_window_object(event.window);
        return false;
    case activate_event:
        handle_activate(event);
        return false;
    case os_event:
        if ((event.message & pen_end_changed) == pen_end_changed)
            brush_hooks.switch_tablet_end((event.message & pen_end_eraser) == pen_end_eraser);
        if (loop.wait_sleep == 0)
            return handle_null_event(event);
        after_quiet_wait(event);
        return false;
    default:
        return false;
    }
}

// Waits for one event and handles it. Takes and returns what handle_null_event returns.
static bool run_one_pass(bool waiting_on)
{
    if (!waiting_on) {
        update_menus();
        if (playback_is_running())
            loop.sleep = 0;
        if (!quit_in_progress && loop.sleep > 0)
            build_mouse_region(loop.last_mouse);
        if (std::exchange(loop.may_rest, false))
            rest_until_input();
        if (!net_editing_allowed())
            loop.sleep = std::min<uint32_t>(loop.sleep, 3);
        loop.wait_start = mtb_tick_count();
        loop.wait_sleep = loop.sleep;
    }
    Event event;
    mtb_wait_next_event(every_event, event, loop.sleep, &loop.mouse_region);
    loop.sleep = 0;
    return dispatch_event(event);
}

void run_event_loop()
{
    bool waiting_on = false;
    loop.sleep = 0;
    while (!quit_requested)
        run_guarded([&] { waiting_on = run_one_pass(std::exchange(waiting_on, false)); });
}

static void highlight_floating_windows(bool on)
{
    for (Window* window : window_list()) {
        if (window->visible && is_floating_window(window))
            mtb_highlight_window(window, on);
    }
}

void suspend_application()
{
    in_foreground = false;
    palette_hooks.close_tooltip();
    highlight_floating_windows(false);
    highlight_front_document(false);
}

void resume_application(bool clipboard_changed)
{
    in_foreground = true;
    if (clipboard_changed)
        file_hooks.check_system_clipboard();
    highlight_floating_windows(true);
    if (!dialog_is_open())
        highlight_front_document(true);
}

}  // namespace canvora
