/*
 * Draws a scroll bar, tells which part lies under a point and follows the mouse while a part is
 * held. Drawing and hit testing both start from a layout computed afresh from the control's
 * rectangle, range and value, so what is seen and what is hit agree. The part found at the press
 * decides the tracking: the thumb sets the value itself, while buttons and page areas leave that
 * to the callback, which is repeated. The control's highlight holds the pressed part meanwhile and
 * is cleared at the end.
 */
#include "platform/base/time.h"
#include "platform/controls/control_drawing.h"
#include "platform/controls/look.h"

#include <algorithm>
#include <cstdlib>

namespace canvora {

namespace {

constexpr int box_length = 16, thumb_length = 28;

// Positions run along the bar, from its start.
struct Layout {
    bool vertical = false;
    int length = 0;
    bool has_thumb = false;
    int track_start = 0, track_end = 0;     // between the boxes, their lines excluded
    int thumb = 0;
    // Negative when the bar is too short for boxes and thumb; there is no thumb then.
    int travel = 0;                         // how far the thumb can go
};

Layout layout_of(const Control& bar)
{
    Layout out;
    out.vertical = rect_height(bar.rect) > rect_width(bar.rect);
    out.length = std::max(rect_height(bar.rect), rect_width(bar.rect));
    out.track_start = box_length;
    out.track_end = out.length - box_length;
    // A bar 200 long has its track from 16 to 184, which leaves the thumb 184 - 16 - 28 = 140 to
    // travel.
    out.travel = out.track_end - out.track_start - thumb_length;
    // Without a thumb the bar is drawn unusable and hits nothing. Asking for max > min also keeps
    // the division below from dividing by zero.
    out.has_thumb = bar.highlight != control_inactive && bar.max > bar.min && out.travel >= 0;
    if (out.has_thumb) {
        // In 64 bits, as the range and its product with the travel can pass 32. With 0 to 100,
        // value 25 and travel 140, the thumb starts at 16 + 35 = 51.
        const int64_t range = int64_t(bar.max) - bar.min;
        out.thumb = out.track_start + int((int64_t(bar.value) - bar.min) * out.travel / range);
    }
    return out;
}

Rect slice(const Control& bar, const Layout& at, int from, int to)
{
    const Rect& r = bar.rect;
    return at.vertical ? make_rect(r.top + from, r.left, r.top + to, r.right)
                       : make_rect(r.top, r.left + from, r.bottom, r.left + to);
}

void framed(const Rect& r, uint32_t face)
{
    fill_rect(r, look::edge);
    fill_rect(make_rect(r.top + 1, r.left + 1, r.bottom - 1, r.right - 1), face);
}

void draw_end(const Control& bar, const Layout& at, bool first, bool usable)
{
    const int part = first ? in_up_button : in_down_button;
    const bool held = usable && bar.highlight == part;
    const int start = first ? 0 : at.length - box_length;
    const Rect box = slice(bar, at, start, start + box_length);
    framed(box, held ? look::edge : look::panel);
    const uint32_t mark = held ? look::white : usable ? look::black : look::rule;
    // The smaller side is the bar's breadth, whichever way it runs; 16 gives an arrow 4 from the
    // side.
    const int along = 6, across = (std::min(rect_height(bar.rect), rect_width(bar.rect)) - 8) / 2;
    if (at.vertical)
        draw_arrow(first ? Arrow::up : Arrow::down, box.top + along, box.left + across, 7, mark);
    else
        draw_arrow(first ? Arrow::left : Arrow::right, box.top + across, box.left + along, 7, mark);
}

}  // namespace

void draw_scroll_bar(const Control& bar)
{
    const Layout at = layout_of(bar);
    framed(bar.rect, at.has_thumb ? look::rule : look::panel);
    draw_end(bar, at, true, at.has_thumb);
    draw_end(bar, at, false, at.has_thumb);
    if (!at.has_thumb)
        return;
    framed(slice(bar, at, at.thumb, at.thumb + thumb_length), bar.highlight == in_thumb ? look::held : look::thumb);
    // Three grip lines, 11, 14 and 17 into the thumb, which puts them in the middle of its 28.
    for (int i = 0; i < 3; ++i) {
        const int along = at.thumb + 11 + 3 * i, across = (std::min(rect_height(bar.rect), rect_width(bar.rect)) - 6) / 2;
        const Rect r = slice(bar, at, along, along + 1);
        fill_rect(at.vertical ? make_rect(r.top, r.left + across, r.bottom, r.left + across + 6)
                              : make_rect(r.top + across, r.left, r.top + across + 6, r.right), look::dim);
    }
}

int scroll_bar_part(const Control& bar, Point local)
{
    const Layout at = layout_of(bar);
    if (!at.has_thumb || !mtb_point_in_rect(local, bar.rect))
        return no_part;
    const int along = at.vertical ? local.v - bar.rect.top : local.h - bar.rect.left;
    if (along < at.track_start)
        return in_up_button;
    if (along >= at.track_end)
        return in_down_button;
    // With the thumb at 51 in a bar 200 long, 16 to 50 pages up, 51 to 78 is the thumb and 79 to
    // 183 pages down.
    return along < at.thumb ? in_page_up : along < at.thumb + thumb_length ? in_thumb : in_page_down;
}

static void set_part(Control& bar, int part)
{
    // Tracking calls this at each pass, so an unchanged part must not draw again.
    if (bar.highlight == part)
        return;
    bar.highlight = int16_t(part);
    mtb_draw_one_control(&bar);
}

static int track_thumb(Control& bar, Point local, void (*changed)(Control*, int))
{
    // Layout and grip are taken once, at the press. Each pass measures from them, so the thumb
    // keeps its place under the mouse and rounding does not add up.
    const Layout start = layout_of(bar);
    const int32_t old_value = bar.value;
    const int grabbed = start.vertical ? local.v : local.h;
    // Far beside the bar the thumb returns to where it was.
    const Rect near = make_rect(bar.rect.top - 60, bar.rect.left - 60, bar.rect.bottom + 60, bar.rect.right + 60);
    set_part(bar, in_thumb);
    Point now = local;
    for (bool down = true; down;) {
        // The mouse is read after the button, so the last pass still takes in the place of the
        // release.
        down = mtb_still_down();
        mtb_get_mouse(now);
        int32_t value = old_value;
        if (mtb_point_in_rect(now, near) && start.travel > 0) {
            const int along = start.thumb - start.track_start + (start.vertical ? now.v : now.h) - grabbed;
            const int64_t range = int64_t(bar.max) - bar.min;
            // The reverse of layout_of, rounded to the nearest value: 36 along a travel of 140
            // with range 100 gives (3600 + 70) / 140 = 26.
            value = int32_t(bar.min + (std::clamp(along, 0, start.travel) * range + start.travel / 2) / start.travel);
        }
        if (value != bar.value) {
            mtb_set_control_value(&bar, value);
            if (changed)
                changed(&bar, in_thumb);
        }
    }
    set_part(bar, no_part);
    // A thumb brought back to its old value counts as no change, even if `changed` was called on
    // the way.
    return bar.value == old_value ? no_part : in_thumb;
}

int track_scroll_bar(Control& bar, Point local, void (*changed)(Control*, int part), bool live_thumb)
{
    const int part = scroll_bar_part(bar, local);
    if (part == no_part)
        return no_part;
    if (part == in_thumb)
        return track_thumb(bar, local, live_thumb ? changed : nullptr);

    constexpr uint32_t first_wait = 18, next_wait = 3;      // ticks
    // The first step comes at once, the second after at least 18 ticks and the later ones at least
    // 3 apart, so a short click makes one step.
    uint32_t last = mtb_tick_count(), wait = first_wait;
    set_part(bar, part);
    if (changed)
        changed(&bar, part);
    Point now = local;
    while (mtb_still_down()) {
        mtb_get_mouse(now);
        // A page step ends when the thumb has reached the mouse.
        const bool inside = scroll_bar_part(bar, now) == part;
        set_part(bar, inside ? part : 0);
        if (inside && changed && mtb_tick_count() - last >= wait) {
            last = mtb_tick_count();
            wait = next_wait;
            changed(&bar, part);
        }
    }
    mtb_get_mouse(now);
    // Leaving the part before the release returns no_part, but the steps already made stay.
    const int released = scroll_bar_part(bar, now);
    set_part(bar, no_part);
    return released == part ? part : no_part;
}

}  // namespace canvora
