/*
 * Runs a floating palette of frame thumbnails and playback buttons for one movie at a time.
 * `shown` is the stack that the draw procedures read, and it is null while there is no window.
 * open_frames_window makes the window or turns it to another movie, and the update functions set
 * texts and invalidate, which leaves the painting to the items' draw procedures. Clicks come in
 * through frames_window_item_hit, which tracks the buttons and hands over to the navigation
 * functions.
 */
#include "fileio/movies/frames_window.h"

#include "fileio/movies/frame_navigation.h"
#include "fileio/movies/frame_stack.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "foundation/dialogs/pixmaps.h"
#include "palettes/kit/layouts.h"
#include "palettes/windows/dialog_palette.h"
#include "palettes/windows/free_places.h"
#include "platform/base/time.h"
#include "platform/controls/look.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"
#include "shell/events/event_loop.h"
#include "shell/events/window_object.h"

#include <utility>

namespace canvora {

namespace {

// Indexed by the number of layers, so only 2 to 5 have a dialog: two layers give 167, five give
// 164.
constexpr int16_t dialog_of_layer_count[] = {0, 0, 167, 166, 165, 164};
enum Item {
    current_item = 1, total_item, first_button, back_button, stop_button, play_button, forward_button, last_button,
    first_slot_item,
};
// Each slot takes three dialog items in a row. The number of slot 2 is item 9 + 2 * 3 + 1 = 16,
// and slot_of(16) gives (16 - 9) / 3 = 2 again.
enum SlotPart { thumbnail_part, number_part, mark_part, parts_of_slot };
// The signs of the buttons in their order. Each is followed by its pressed form.
constexpr int16_t first_sign = 1640, playing_sign = 1652;

WindowObject frames_window;
FrameStack* shown = nullptr;            // null while there is no window
// The item that is drawn pressed, or 0.
int pressed_button = 0;
bool playing = false;

Dialog* dialog() { return static_cast<Dialog*>(frames_window.window); }
int slot_item(int slot, SlotPart part) { return first_slot_item + slot * parts_of_slot + part; }
// Meaningful only from first_slot_item on. The division truncates toward zero, so item 8 would
// also give slot 0; callers that can get other items must compare first.
int slot_of(int item) { return (item - first_slot_item) / parts_of_slot; }

void draw_button(Dialog* window, int item)
{
    constexpr int sign_height = 11, sign_width = 12;
    const Rect& rect = dialog_item(window, item).rect;
    const bool lit = item == play_button && playing, pressed = item == pressed_button;
    mtb_erase_rect(rect);
    paint_smooth_round_rect(rect, 4, lit ? look::ink : pressed ? look::pressed : look::raised, look::edge);
    // Signs come in pairs: play is item 6, so it has 1640 + 2 * 3 = 1646, and 1647 when pressed.
    // The lit sign, 1652, follows the last pair, and while the movie plays it wins over the
    // pressed form.
    const int16_t id = lit ? playing_sign : int16_t(first_sign + 2 * (item - first_button) + pressed);
    const int top = (rect.top + rect.bottom - sign_height) / 2, left = (rect.left + rect.right - sign_width) / 2;
    if (const Resource* sign = mtb_get_resource_any(type_code("PICT"), id))
        mtb_draw_picture(sign->data, make_rect(top, left, top + sign_height, left + sign_width));
}

void draw_thumbnail(Dialog* window, int item)
{
    constexpr int shadow = 4;
    const Rect& box = dialog_item(window, item).rect;
    mtb_erase_rect(box);
    // A new frame that is not stored yet has no thumbnail, so its box stays empty, as do those
    // beyond either end.
    if (!is_stored_frame(*shown, frame_in_slot(*shown, slot_of(item))))
        return;
    const int height = shown->thumb_height, width = shown->thumb_width;
    const int top = box.top + (thumb_box_height - height) / 2, left = box.left + (thumb_box_width - width) / 2;
    // From the farthest and lightest layer to the nearest and darkest, since each covers most of
    // the one before. Distance 4 takes 0x14 from each channel, distance 1 takes 0x50.
    for (int distance = shadow; distance > 0; --distance)
        fill_rect(make_rect(top + distance, left + distance, top + height + distance, left + width + distance),
                  look::panel - 0x141414 * uint32_t(shadow + 1 - distance));
    PixMap map;
    set_pixmap_pixels(map, height, width, shown->thumbnails[size_t(slot_of(item))].data());
    copy_bits_to_port(map, map.bounds, make_rect(top, left, top + height, left + width));
}

void draw_mark(Dialog* window, int item)
{
    const Rect& rect = dialog_item(window, item).rect;
    mtb_erase_rect(rect);
    const SmoothPoint triangle[] = {{float(rect.left + rect.right) / 2, float(rect.top)},
                                    {float(rect.right), float(rect.bottom)}, {float(rect.left), float(rect.bottom)}};
    // The erasing above is done for each slot, so the mark also vanishes from a slot that is no
    // longer the current one.
    if (slot_of(item) == shown->current_slot)
        paint_polygon(triangle, look::ink);
}

void show_pressed(int button)
{
    const PortScope port(dialog());
    // Redraws only on a change. One call to draw_button is enough because callers alternate
    // between one button and 0; going straight from one button to another would leave the old one
    // drawn as pressed.
    if (const int old = std::exchange(pressed_button, button); old != button)
        draw_button(dialog(), button ? button : old);
}

bool pointer_is_on(int item)
{
    const PortScope port(dialog());
    Point where;
    mtb_get_mouse(where);
    return mtb_point_in_rect(where, dialog_item(dialog(), item).rect);
}

// Returns true if it was released inside.
bool track_button(int item)
{
    for (; mtb_still_down(); mtb_yield())
        show_pressed(pointer_is_on(item) ? item : 0);
    // The button is raised before the caller acts, so it doesn't look pressed during a long
    // action.
    show_pressed(0);
    return pointer_is_on(item);
}

// Steps once, and after a pause again and again while the button is held.
void hold_step_button(FrameStack& stack, int item)
{
    constexpr uint32_t pause = 24;
    const auto step = [&] { return item == back_button ? previous_frame(stack) : next_frame(stack, true); };
    bool stepped = false;
    // `due` begins as the present, so the first step comes at once if the pointer is on the
    // button.
    for (uint32_t due = mtb_tick_count(); mtb_still_down(); mtb_yield()) {
        show_pressed(pointer_is_on(item) ? item : 0);
        // The signed difference stays right when the tick counter wraps: with `due` at 5 and the
        // counter at 0xFFFFFFFE it is -7, which is not due yet. Off the button, `due` stands
        // still, so coming back late steps at once.
        if (!pressed_button || int32_t(mtb_tick_count() - due) < 0)
            continue;
        // Set before the step, so the time that the step takes counts as part of the wait. Only
        // the first wait is the long one.
        due = mtb_tick_count() + (std::exchange(stepped, true) ? ticks_per_frame : pause);
        if (!step())
            break;
        // The main event loop doesn't run while the button is held. Without this the windows would
        // not be repainted between steps.
        for (Event event; mtb_get_next_event(event_bit(update_event), event);)
            repaint_window_object(event.window);
    }
    show_pressed(0);
    // A click can be over before the loop gets to step, and it must still count as one. A step
    // that failed in the loop has set `stepped` and isn't tried again.
    if (!stepped && pointer_is_on(item))
        step();
}

void frames_window_item_hit(WindowObject*, int item, Event&)
{
    if (shown != current_frame_stack())
        return;
    // The step buttons act while they are held, the others on release. Numbers and marks fail the
    // thumbnail test and end at the range check. Stop is tracked like a button but matches no
    // action here; track_stop_button is for playback.
    if (item == back_button || item == forward_button)
        hold_step_button(*shown, item);
    else if (item >= first_slot_item && item == slot_item(slot_of(item), thumbnail_part))
        move_to_slot(*shown, slot_of(item));
    else if (item < first_button || item > last_button || !track_button(item))
        return;
    else if (item == first_button)
        first_frame(*shown);
    else if (item == last_button)
        last_frame(*shown);
    else if (item == play_button)
        play_movie(*shown);
}

// The layout keeps a square of 100 at the window's corner.
void remember_place()
{
    const Point corner = dialog()->origin;
    current_layout.frame_stack_rect = make_rect(corner.v, corner.h, corner.v + 100, corner.h + 100);
}

void move_to_remembered_place()
{
    constexpr int first_top = 40, first_left = 100;
    const Rect& kept = current_layout.frame_stack_rect;
    // An empty rectangle means that no place was kept yet.
    const bool known = kept.top != kept.bottom;
    mtb_move_window(dialog(), known ? kept.left : first_left, known ? kept.top : first_top, false);
    move_onto_desktop(*dialog());
}

bool make_window(int layer_count)
{
    Dialog* window = make_dialog_palette(frames_window, frame_stack_class, dialog_of_layer_count[layer_count]);
    if (!window)
        return false;
    dialog_item(window, current_item).align = TextAlign::right;
    for (int item = first_button; item <= last_button; ++item)
        dialog_item(window, item).draw = draw_button;
    for (int slot = 0; slot < layer_count; ++slot) {
        dialog_item(window, slot_item(slot, thumbnail_part)).draw = draw_thumbnail;
        dialog_item(window, slot_item(slot, mark_part)).draw = draw_mark;
    }
    // Before the window is shown, so that it doesn't appear in one place and jump to another.
    move_to_remembered_place();
    mtb_show_window(window);
    frames_window.visible = frames_window.shown_before_hiding = true;
    return true;
}

}  // namespace

void open_frames_window(FrameStack& stack)
{
    // The dialog depends on the number of layers, so another number needs a new window. Closing
    // keeps the place, and the new window opens there.
    if (shown && shown->layer_count != stack.layer_count)
        close_frames_window(*shown);
    if (!shown && !make_window(stack.layer_count)) {
        show_message(not_enough_memory);
        return;
    }
    // Must come before the update, which ignores any stack but `shown`.
    shown = &stack;
    update_frames_window_texts(stack);
}

void close_frames_window(const FrameStack& stack)
{
    if (shown != &stack)
        return;
    remember_place();
    // Taken before the detach, since dialog() reads the window from the object that is being
    // detached.
    Dialog* window = dialog();
    frames_window.detach(&frames_window);
    mtb_dispose_dialog(window);
    shown = nullptr;
}

void update_frames_window_texts(const FrameStack& stack)
{
    if (shown != &stack)
        return;
    for (int slot = 0; slot < stack.layer_count; ++slot) {
        const int index = frame_in_slot(stack, slot);
        // The current slot has a number even if its frame isn't stored. With 3 stored frames and
        // `current` at 3, that slot says 4 and the next one "---".
        const bool exists = is_stored_frame(stack, index) || slot == stack.current_slot;
        mtb_set_dialog_item_text(dialog(), slot_item(slot, number_part), exists ? std::to_string(index + 1) : "---");
    }
    update_current_frame_text(stack);
    set_item_text_int(dialog(), total_item, shown_frame_count(stack));
    invalidate_window(dialog());
}

void update_current_frame_text(const FrameStack& stack)
{
    if (shown == &stack)
        set_item_text_int(dialog(), current_item, visible_frame(stack) + 1);
}

void show_movie_playing(bool on)
{
    // Kept even without a window, so that one opened later draws the play button correctly.
    playing = on;
    if (shown)
        invalidate_dialog_item(dialog(), play_button);
}

bool track_stop_button(const Event& press)
{
    Window* under = nullptr;
    if (mtb_find_window(press.where, under) != in_content || under != frames_window.window)
        return false;
    // The conversion to local coordinates depends on the current port, so the port must be set
    // first.
    const PortScope port(under);
    Point where = press.where;
    mtb_global_to_local(where);
    return mtb_point_in_rect(where, dialog_item(dialog(), stop_button).rect) && track_button(stop_button);
}

void register_frames_window()
{
    register_window_class(frame_stack_class, modeless_dialog_class, [](WindowObject* object) {
        object->close = [](WindowObject*) {};       // it goes with the movie
        object->drag = [](WindowObject* self, Event& event) {
            mtb_drag_window(self->window, event.where, screen_rect());
            remember_place();
        };
        object->item_hit = frames_window_item_hit;
    });
}

}  // namespace canvora
