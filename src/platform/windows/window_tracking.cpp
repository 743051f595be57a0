/*
 * Finds the part of a window under the pointer and runs the drags that start there. Each drag
 * hands a callback to follow_drag, which calls it with every polled position and once more at the
 * release, and doesn't return before that. Moving a window takes effect during the drag; growing
 * and the gray region only show an outline and report the result, which the caller has to apply.
 * Boxes are tracked by redrawing the title bar as the pointer enters and leaves.
 */
#include "platform/controls/look.h"
#include "platform/windows/input.h"
#include "platform/windows/screen.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <cstdlib>

// What the pointer does with frames: finding the part under it, and the drags that follow.

namespace canvora {

static Rect close_box(const Window& window)
{
    const Rect frame = window_frame(&window);
    const int top = frame_sides(window).top;
    return make_rect(frame.top, frame.left, frame.top + top, frame.left + top);
}

static Rect zoom_box(const Window& window)
{
    const Rect frame = window_frame(&window);
    const int top = frame_sides(window).top;
    return make_rect(frame.top, frame.right - top, frame.top + top, frame.right);
}

// The content is tested first, so what remains is frame. The boxes count only in an active window;
// in one that isn't, a press on them is a drag.
static int part_under(const Window& window, Point global)
{
    const Rect content = content_rect(window);
    const bool active = window.highlighted || window.floating;
    if (mtb_point_in_rect(global, content)) {
        // The grow corner is a square of 15 units: in a content that ends at right 500 and bottom
        // 400, it starts at 485 and 385.
        const bool corner = global.v >= content.bottom - 15 && global.h >= content.right - 15;
        const bool grows = window.proc == document_proc && active && &window != full_screen_window();
        return corner && grows ? in_grow : in_content;
    }
    if (!has_title_bar(window))
        return in_nothing;
    if (active && window.has_close_box && mtb_point_in_rect(global, close_box(window)))
        return in_go_away;
    const bool zooms = window.proc == document_proc || window.proc == palette_zoom_proc;
    if (active && zooms && mtb_point_in_rect(global, zoom_box(window)))
        return window.zoomed ? in_zoom_in : in_zoom_out;
    return in_drag;
}

int mtb_find_window(Point global, Window*& out)
{
    out = nullptr;
    // Tested before the windows, so the menu bar wins even where a frame reaches up into it.
    if (global.v >= 0 && global.v < look::menu_bar_height)
        return in_menu_bar;
    for (Window* window : window_list()) {
        if (window->visible && mtb_point_in_rect(global, window_frame(window))) {
            out = window;
            return part_under(*window, global);
        }
    }
    return in_nothing;
}

// Runs `follow` for each place of the pointer, the last one where the button was released.
static void follow_drag(auto follow)
{
    while (mtb_still_down()) {
        follow(pointer_position());
        mtb_yield();
    }
    // A release between two polls ends the loop with its position still unseen. This call delivers
    // it, and also gives a very short press its one call.
    follow(pointer_position());
    end_drag();
}

static Point within(Point point, const Rect& limit)
{
    // The last point inside lies one before right and bottom, so a limit from 0 to 100 gives at
    // most 99. For an empty limit these bounds could be in the wrong order for std::clamp.
    if (mtb_empty_rect(limit))
        return point;
    return {std::clamp(point.v, limit.top, int16_t(limit.bottom - 1)), std::clamp(point.h, limit.left, int16_t(limit.right - 1))};
}

void mtb_drag_window(Window* window, Point start, const Rect& limit)
{
    // With the command key held, the window is dragged without coming to the front.
    if (!(current_modifiers() & command_key))
        mtb_select_window(window);
    // The pointer holds the title bar, so keeping it on the desktop keeps the window in reach.
    Rect reach;
    if (!mtb_intersect_rect(limit, mtb_get_desktop_region().bounds, reach))
        reach = mtb_get_desktop_region().bounds;
    const Point from = window->origin;
    constexpr int slide = 4;            // a pen that only taps moves less than this
    Point last = start;
    bool begun = false;
    const auto follow = [&](Point to) {
        // Once true it stays true, so the pointer can return to the start and take the window back
        // there. A move of 3 units does nothing; at 4 the window catches up with the whole
        // distance.
        begun = begun || std::abs(to.h - start.h) >= slide || std::abs(to.v - start.v) >= slide;
        if (!begun)
            return;
        if (to != last) {
            // Reckoned from the origin at the start and not from the last position. Where
            // keep_reachable holds the window back, no error builds up, and it meets the pointer
            // again on the way back.
            mtb_move_window(window, from.h + to.h - start.h, from.v + to.v - start.v, false);
            keep_reachable(*window);    // held by its lowest row, the title would slide under the menu bar
        }
        last = to;
    };
    follow_drag([&](Point to) { follow(within(to, reach)); });
}

static void show_frame_outline(const Rect& frame)
{
    Region outline;
    mtb_rect_region(outline, frame);
    show_drag_outline(outline);
}

// In limits, top and left are the smallest height and width, bottom and right the largest; a
// largest below the smallest counts as equal to it. With a width of 300, a pointer that went from
// 500 to 540 gives 340, and the outline's right side moves by the same 40.
WindowSize mtb_grow_window(Window* window, Point start, const Rect& limits)
{
    const int height = rect_height(window->port_rect), width = rect_width(window->port_rect);
    const Rect frame = window_frame(window);
    WindowSize size = {height, width};
    const auto follow = [&](Point to) {
        const WindowSize next = {std::clamp<int>(height + to.v - start.v, limits.top, std::max(limits.top, limits.bottom)),
                                 std::clamp<int>(width + to.h - start.h, limits.left, std::max(limits.left, limits.right))};
        if (next.height == size.height && next.width == size.width)
            return;
        size = next;
        show_frame_outline(make_rect(frame.top, frame.left, frame.bottom + size.height - height,
                                     frame.right + size.width - width));
    };
    follow_drag(follow);
    hide_drag_outline();
    if (size.height == height && size.width == width)
        return {};
    return size;
}

bool mtb_drag_gray_region(const Region& outline, Point start, const Rect& limit, const Rect& slop, DragAxis axis,
                          int& dh, int& dv)
{
    Rect allowed;
    // Between limit and the edge of this union the outline stays visible but is held at limit;
    // beyond it the outline is hidden.
    mtb_union_rect(limit, slop, allowed);
    bool inside = true, shown = false;
    dh = dv = 0;
    const auto follow = [&](Point to) {
        inside = mtb_point_in_rect(to, allowed);
        const Point held = within(to, limit);
        const int h = axis == DragAxis::vertical ? 0 : held.h - start.h;
        const int v = axis == DragAxis::horizontal ? 0 : held.v - start.v;
        if (inside == shown && h == dh && v == dv)
            return;
        // Set even while the pointer is outside, so after a false result dh and dv may not be
        // zero.
        dh = h;
        dv = v;
        shown = inside;
        Region moved = outline;
        mtb_offset_region(moved, dh, dv);
        if (inside)
            show_drag_outline(moved);
        else
            hide_drag_outline();
    };
    follow_drag(follow);
    hide_drag_outline();
    return inside;
}

static bool track_box(Window* window, const Rect& box, int part)
{
    // Starts as false although the press was in the box, so that the first call sees a change and
    // draws the box as pressed.
    bool inside = false;
    const auto follow = [&](Point to) {
        if (mtb_point_in_rect(to, box) == inside)
            return;
        inside = !inside;
        draw_title_bar(*window, inside ? part : 0);
    };
    follow_drag(follow);
    draw_title_bar(*window);
    // A drag that ends because the program is to quit doesn't count as a click.
    return inside && !quit_requested;
}

bool mtb_track_go_away(Window* window, Point)
{
    return track_box(window, close_box(*window), in_go_away);
}

bool mtb_track_box(Window* window, Point, int part)
{
    return track_box(window, zoom_box(*window), part);
}

}  // namespace canvora
