#include "platform/base/time.h"
#include "platform/drawing/drawing.h"
#include "platform/windows/input.h"
#include "platform/windows/resting.h"
#include "platform/windows/tablet.h"
#include "platform/windows/windows.h"

#include <chrono>
#include <utility>

namespace canvora {

AppHooks app_hooks;
bool quit_requested = false;

static Point reported_pointer;          // when the region was last found left
static uint32_t press_order = 0;        // of the last press that the program took
static bool release_seen = false;       // by a drag that polls the button

// Activations go first and updates last; between them what the user did, in its order.
static bool find_event(uint16_t mask, Event& out, bool take)
{
    out = {};
    if (mask & event_bit(activate_event) && next_activation(out, take)) {
        out.kind = activate_event;
    } else {
        for (auto event = input.events.begin(); event != input.events.end(); ++event) {
            if (!(mask & event_bit(EventKind(event->kind))))
                continue;
            out = *event;
            if (take && event->kind == mouse_down)
                press_order = event->order;
            if (take)
                input.events.erase(event);
            return true;
        }
        if (mask & event_bit(update_event) && next_update(out))
            out.kind = update_event;
    }
    out.when = mtb_tick_count();
    out.where = pointer_position();
    out.modifiers |= input.modifiers;
    return out.kind != null_event;
}

// Whoever waits for other events than presses or releases lets the pointer pass them. A mere
// pause leaves all to those who come after it.
static void pass_unwanted_holds(uint16_t mask)
{
    if (mask == 0)
        return;
    for (const Event& event : input.events) {
        if ((event.kind == mouse_down || event.kind == mouse_up) && !(mask & event_bit(EventKind(event.kind))))
            input.passed_order = std::max(input.passed_order, event.order);
    }
}

static void hand_to_program(const host::Event& e)
{
    switch (e.kind) {
    case host::Kind::close:
        app_hooks.close_request();
        break;
    case host::Kind::focus:
        if (e.active)
            app_hooks.resume(std::exchange(input.clipboard_changed, false));
        else
            app_hooks.suspend();
        break;
    case host::Kind::no_browser:
        app_hooks.no_browser(e.paths.front());
        break;
    default:
        if (!e.paths.empty())
            app_hooks.open_files(e.paths);
    }
}

static void follow_screen_size()
{
    const auto is_resize = [](const host::Event& e) { return e.kind == host::Kind::resize; };
    if (!std::erase_if(input.app_events, is_resize))
        return;
    screen_was_resized();
    app_hooks.screen_resized();
}

static void call_program()
{
    // A dialog that a call opens waits for events too; what comes meanwhile follows after it.
    static bool calling = false;
    if (calling)
        return;
    calling = true;
    const struct Ending { ~Ending() { calling = false; } } ending;      // also after a failed allocation
    // Files wait for the end of any dialog: it may be about the current document.
    const auto can_go = [](const host::Event& e) {
        return e.paths.empty() || !(dialog_is_open() || app_hooks.files_must_wait());
    };
    for (;;) {
        const auto next = std::ranges::find_if(input.app_events, can_go);
        if (next == input.app_events.end() || quit_requested)
            break;
        const host::Event e = std::move(*next);
        input.app_events.erase(next);
        hand_to_program(e);
    }
}

using Clock = std::chrono::steady_clock;
static Clock::time_point work_start;    // the program has been drawing since then

static void show_screen()
{
    present_screen();
    work_start = Clock::now();
}

// Shows what was drawn, but not a new window that is about to be filled.
static void show_unless_unfinished(const Event& next)
{
    static Clock::time_point last;
    if (next.kind != update_event || Clock::now() - last > std::chrono::milliseconds(50)) {
        show_screen();
        last = work_start;
    }
    work_start = Clock::now();
}

bool mtb_get_next_event(uint16_t mask, Event& out)
{
    take_input(0);
    follow_screen_size();
    if (mask & event_bit(activate_event))
        call_program();
    const bool found = !quit_requested && find_event(mask, out, true);
    if (!found)
        find_event(0, out, false);
    show_unless_unfinished(out);
    return found;
}

// Nothing arrives while a test or a replay that lets the time pass by itself waits.
static bool clock_is_simulated() { return pass_ticks(0); }

bool mtb_wait_next_event(uint16_t mask, Event& out, uint32_t sleep, const Region* region)
{
    using namespace std::chrono;
    const auto end = Clock::now() + microseconds(sleep * uint64_t(1000000) / 60);
    for (;;) {
        if (mtb_get_next_event(mask, out))
            return true;
        if (quit_requested)
            return false;
        if (region && out.where != reported_pointer && !mtb_point_in_region(out.where, *region)) {
            reported_pointer = out.where;
            out.kind = os_event;
            out.message = pointer_left_region;
            return true;
        }
        const auto left = ceil<milliseconds>(end - Clock::now()).count();
        if (left <= 0 || clock_is_simulated())
            return false;
        pass_unwanted_holds(mask);
        take_input(int(std::min<int64_t>(left, 60000)));
    }
}

void rest_until_input()
{
    constexpr int an_hour = 3'600'000;
    Event event;
    if (quit_requested || clock_is_simulated() || find_event(every_event, event, false) || !input.app_events.empty())
        return;
    show_screen();
    take_input(an_hour);
}

void wait_for_input(uint16_t mask, Event& out, int timeout_ms)
{
    static Point last;
    take_input(0);
    present_screen();
    pass_unwanted_holds(mask);
    if (!find_event(mask, out, true) && out.where == last && !quit_requested && !clock_is_simulated()) {
        take_input(timeout_ms);
        find_event(mask, out, true);
    }
    last = out.where;
}

bool mtb_event_available(uint16_t mask, Event& out)
{
    collect_input(0);
    return find_event(mask, out, false);
}

const std::deque<Event>& mtb_get_event_queue()
{
    collect_input(0);
    return input.events;
}

void mtb_flush_events(uint16_t mask, uint16_t stop_mask)
{
    take_input(0);
    auto event = input.events.begin();
    while (event != input.events.end() && !(stop_mask & event_bit(EventKind(event->kind))))
        event = mask & event_bit(EventKind(event->kind)) ? input.events.erase(event) : event + 1;
}

void mtb_post_event(uint16_t kind, uint32_t message, uint16_t modifiers)
{
    Event& event = input.events.emplace_back();
    event.kind = kind;
    event.message = message;
    event.character = message & 0xFF;
    event.when = mtb_tick_count();
    event.where = pointer_position();
    event.modifiers = modifiers;
    event.order = ++input.order;
}

// For loops that ask again and again. One that does nothing in between sees its drawing on
// the screen at once, and leaves the processor to others for a millisecond as soon as it has
// asked `patience` times in a row. One that works never waits, and a picture that is drawn
// within 10 ms appears whole.
static void poll_input(int patience)
{
    using namespace std::chrono;
    static Clock::time_point last;
    static int idle_polls = 0;
    const Clock::time_point now = Clock::now();
    const bool idle = now - last < microseconds(3);
    idle_polls = idle ? idle_polls + 1 : 0;
    if (idle || now - work_start > milliseconds(10))
        show_screen();
    if (take_input(idle_polls >= patience ? 1 : 0))
        idle_polls = 0;
    last = Clock::now();
}

bool mtb_still_down()
{
    poll_input(input.holder == ButtonHolder::nobody ? 1000 : 20);
    for (const Event& event : input.events) {
        if (event.kind == mouse_up && event.order > press_order) {
            release_seen = true;
            return false;
        }
    }
    return input.holder != ButtonHolder::nobody && !quit_requested;
}

void end_drag()
{
    const auto is_release = [](const Event& event) { return event.kind == mouse_up; };
    const auto release = std::ranges::find_if(input.events, is_release);
    if (release != input.events.end())
        input.events.erase(release);
}

void mtb_get_mouse(Point& out)
{
    poll_input(20);
    out = pointer_position();
    mtb_global_to_local(out);
    if (const Event* holding = holding_event(); holding && holding->kind == mouse_up && release_seen)
        input.passed_order = holding->order;    // the drag has its last point
    release_seen = false;
}

void mtb_yield()
{
    poll_input(1);
}

std::array<uint8_t, 16> mtb_get_keys()
{
    collect_input(0);
    std::array<uint8_t, 16> keys = input.keys;
    const std::pair<uint16_t, uint16_t> held[] = {{command_key, key_command}, {shift_key, key_shift},
        {caps_lock_key, key_caps_lock}, {option_key, key_option}, {control_key, key_control}};
    for (auto [modifier, key] : held) {
        if (input.modifiers & modifier)
            keys[key / 8] |= uint8_t(1 << key % 8);
    }
    return keys;
}

uint16_t current_modifiers()
{
    return input.modifiers;
}

uint32_t mtb_get_double_click_time()
{
    return 30;
}

uint32_t mtb_get_caret_time()
{
    return 30;
}

}  // namespace canvora
