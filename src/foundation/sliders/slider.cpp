/*
 * Converts between a slider's value and its thumb position, and changes both while the mouse is
 * down. The value lives in the caller's variable, and thumb_pos is a copy of it in pixels that has
 * to be synced when the value or the track changes. track_slider sends a click to the thumb, the
 * track or one of the step boxes and keeps control until the button is released. Setting a value
 * from code never calls change_proc; tracking does so itself, after the value is stored.
 */
#include "foundation/sliders/slider.h"

#include "foundation/basics/rects.h"
#include "platform/base/time.h"
#include "platform/drawing/drawing.h"
#include "platform/windows/cursors.h"
#include "platform/windows/events.h"

// Geometry, values and tracking. slider_drawing.cpp has the look.

namespace canvora {

// The upper limit lets the span times fixed_one fit in 32 bits.
static int span_of(const Slider& slider) { return std::clamp(rect_width(slider.track), 0, INT16_MAX); }

// 0 for a slider that can't be dragged.
static Fixed range_of(const Slider& slider)
{
    // The difference of two Fixed values can exceed 32 bits.
    const int64_t range = int64_t(slider.maximum) - slider.minimum;
    return range > 0 && range <= INT32_MAX && span_of(slider) > 0 ? Fixed(range) : 0;
}

static Fixed within_range(const Slider& slider, int64_t value)
{
    // The outer max makes the minimum win when the limits are reversed, a case that std::clamp
    // leaves undefined.
    return Fixed(std::max<int64_t>(slider.minimum, std::min<int64_t>(value, slider.maximum)));
}

// Gives 0 to span_of, both included. Half the range on a track of 100 gives a share of 0x8000 and
// position 50.
static int position_of(const Slider& slider, Fixed value)
{
    const Fixed range = range_of(slider);
    if (range == 0)
        return 0;
    const Fixed share = mtb_fixed_div(within_range(slider, value) - slider.minimum, range);
    return (mtb_fixed_mul(share, span_of(slider) * fixed_one) + 0x8000) >> 16;
}

// The inverse of position_of, except for rounding. The span must not be 0; drag_thumb makes sure
// of that by testing range_of before anything moves.
static Fixed value_at(const Slider& slider, int position)
{
    const Fixed share = mtb_fixed_ratio(position, span_of(slider));
    return within_range(slider, int64_t(slider.minimum) + mtb_fixed_mul(range_of(slider), share));
}

void sync_slider_thumb(Slider& slider)
{
    if (slider.value)
        slider.thumb_pos = position_of(slider, *slider.value);
}

// A rectangle 100 wide and 15 high gets a frame of 98 by 10. Each end gives up 11 for a step box
// and its dividing line, which leaves a track of 76. The room below the frame is for the thumb,
// which hangs out by 3.
void place_slider(Slider& slider, const Rect& rect)
{
    const Rect frame = make_rect(rect.top + 1, rect.left + 1, rect.bottom - 4, rect.right - 1);
    const int box = rect_height(frame) + 1;
    slider.frame = frame;
    slider.track = make_rect(frame.top, frame.left + box, frame.bottom, frame.right - box);
    sync_slider_thumb(slider);
}

std::unique_ptr<Slider> new_slider(const Rect& rect, Fixed minimum, Fixed maximum, Fixed* value, Port* window,
                                   std::function<void()> change_proc, std::string_view label,
                                   ReadoutProc readout_proc, Fixed step)
{
    auto slider = std::make_unique<Slider>();
    slider->window = window;
    slider->label = label;
    slider->minimum = minimum;
    slider->maximum = maximum;
    slider->step = step;
    slider->value = value;
    slider->change_proc = std::move(change_proc);
    slider->readout_proc = readout_proc;
    // Comes last, because placing the thumb needs the range and the value.
    place_slider(*slider, rect);
    return slider;
}

// thumb_pos counts from the track's left edge, so it stays valid.
void offset_slider(Slider& slider, int dh, int dv)
{
    offset_rect(slider.frame, dh, dv);
    offset_rect(slider.track, dh, dv);
}

Rect slider_thumb_rect(const Slider& slider)
{
    // Positions run one past the last pixel of the track, so they are shifted back by one; 0 and 1
    // share the first pixel.
    const int x = slider.track.left + std::max(slider.thumb_pos - 1, 0);
    return make_rect(slider.track.bottom - 4, x - 3, slider.track.bottom + 3, x + 4);
}

bool point_in_slider(Point local, const Slider& slider)
{
    return mtb_point_in_rect(local, slider.frame) || mtb_point_in_rect(local, slider_thumb_rect(slider));
}

void set_slider_value_quietly(Slider& slider, Fixed value)
{
    if (!slider.value)
        return;
    *slider.value = within_range(slider, value);
    sync_slider_thumb(slider);
}

// Draws even when the value stays the same.
void set_slider_value(Slider& slider, Fixed value)
{
    set_slider_value_quietly(slider, value);
    draw_slider_body(slider);
    update_slider_readout(slider);
}

// Tracking

static Point mouse_in(const Slider& slider)
{
    PortScope port(slider.window);
    Point mouse;
    mtb_get_mouse(mouse);
    return mouse;
}

static void move_slider_thumb(Slider& slider, int position)
{
    position = std::clamp(position, 0, span_of(slider));
    // Within one pixel the value is left alone, so a click that doesn't move the thumb can't round
    // it to a pixel's value.
    if (position == slider.thumb_pos)
        return;
    slider.thumb_pos = position;
    *slider.value = value_at(slider, position);
    draw_slider_body(slider);
    update_slider_readout(slider);
    if (slider.change_proc)
        slider.change_proc();
}

// `offset` keeps the point where the thumb was grabbed under the pointer.
static void drag_thumb(Slider& slider, Point start, int offset)
{
    if (range_of(slider) == 0)
        return;
    // When the thumb was grabbed, this is its present position and nothing changes. Elsewhere in
    // the track the offset is 0 and the thumb jumps to the pointer. A thumb at 50 grabbed at 52
    // has offset -2, so dragging to 60 gives 58.
    move_slider_thumb(slider, start.h - slider.track.left + offset);
    Point last = start;
    for (bool down = true; down;) {     // the point of the release counts too
        // The button is tested before the mouse is read, so the last pass still handles the final
        // point.
        down = mtb_still_down();
        const Point mouse = mouse_in(slider);
        // Only a move counts: the change may have rounded the value and put the thumb elsewhere.
        if (mouse.h != last.h)
            move_slider_thumb(slider, mouse.h - slider.track.left + offset);
        last = mouse;
    }
}

// Returns false as soon as the button is released.
static bool held_for(uint32_t ticks)
{
    for (const uint32_t start = mtb_tick_count(); mtb_still_down(); mtb_yield()) {
        // The unsigned difference stays right when the tick count wraps around.
        if (mtb_tick_count() - start >= ticks)
            return true;
    }
    return false;
}

static void release_box(Slider& slider)
{
    slider.pressed_box = 0;
    draw_slider_body(slider);
}

// Steps once at the press, again after 30 ticks and then every 5 while the button is held. Outside
// the box the stepping pauses and the box is shown released; it resumes when the pointer returns.
// The direction is -1 or 1.
static void hold_step_box(Slider& slider, int direction)
{
    constexpr uint32_t first_pause = 30, next_pause = 5;    // ticks
    Rect box = slider.frame;
    if (direction < 0)
        box.right = int16_t(slider.track.left - 1);
    else
        box.left = int16_t(slider.track.right + 1);
    const auto step = [&] {
        // Set before the value, whose drawing then shows the box pressed.
        slider.pressed_box = direction;
        set_slider_value(slider, within_range(slider, *slider.value + int64_t(direction) * slider.step));
        if (slider.change_proc)
            slider.change_proc();
    };
    step();
    for (uint32_t pause = first_pause; held_for(pause); pause = next_pause) {
        if (mtb_point_in_rect(mouse_in(slider), box))
            step();
        else
            release_box(slider);
    }
    release_box(slider);
}

void track_slider(Slider& slider, Point local)
{
    if (!slider.value || slider.disabled || !point_in_slider(local, slider))
        return;
    mtb_init_cursor();
    // The thumb is tested first, because at either end of the track it overlaps a step box.
    if (mtb_point_in_rect(local, slider_thumb_rect(slider)))
        drag_thumb(slider, local, slider.thumb_pos - (local.h - slider.track.left));
    else if (mtb_point_in_rect(local, slider.track))
        drag_thumb(slider, local, 0);
    else if (local.h < slider.track.left - 1)
        hold_step_box(slider, -1);
    else if (local.h > slider.track.right)
        hold_step_box(slider, 1);
}

}  // namespace canvora
