#include "shell/tools/view_tools.h"

#include "foundation/basics/fixed_math.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/scrolling.h"
#include "platform/base/time.h"
#include "platform/windows/cursors.h"
#include "platform/windows/windows.h"
#include "shell/documents/document_frame.h"
#include "shell/documents/zoom.h"
#include "shell/tools/tools.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <numbers>

// The tools that change how a document is seen. Magnifier and rotate page follow the pointer
// in a loop of their own.

namespace canvora {

constexpr int16_t cross_cursor = 2, rotate_cursor = 140;

static bool press_grabber(Event& event)
{
    begin_grabber_scroll(event);
    return true;
}

// Magnifier

static Rect surrounding(Point a, Point b)
{
    return make_rect(std::min(a.v, b.v), std::min(a.h, b.h), std::max(a.v, b.v) + 1, std::max(a.h, b.h) + 1);
}

// Drawn a second time it is gone.
static void invert_frame(const Picture& document, const Rect& frame)
{
    mtb_clip_rect(document.view.content);
    mtb_pen_normal();
    mtb_pen_mode(pen_xor);
    mtb_frame_rect(frame);
    mtb_pen_normal();
    mtb_clip_rect(document.window->port_rect);
}

// As large as the window can show all of it.
static void show_area(const Picture& document, const Rect& area)
{
    const PictureView& view = document.view;
    const Point near = window_point_to_picture_point(view, {area.top, area.left});
    const Point far = window_point_to_picture_point(view, {area.bottom, area.right});
    const int width = window_to_picture_length(view, rect_width(area));         // as it lies in the window
    const int height = window_to_picture_length(view, rect_height(area));
    for (int zoom_index = max_zoom_index; zoom_index >= -max_zoom_index; --zoom_index) {
        const int factor = zoom_factors[size_t(std::abs(zoom_index))];
        const auto seen = [&](int length) { return zoom_index < 0 ? length / factor : length * factor; };
        if (seen(width) > rect_width(view.content) || seen(height) > rect_height(view.content))
            continue;
        const Point middle = {int16_t((near.v + far.v) / 2), int16_t((near.h + far.h) / 2)};
        const Point center = picture_to_window_point(view, middle);
        set_document_zoom(zoom_index, &center);
        return;
    }
}

static bool magnifier_click(Event& event)
{
    constexpr int click = 10;           // pixels within which the pointer stays
    const Picture& document = *current_picture;
    const auto snapped = [](Point point) {
        ruler_hooks.snap_to_guides(point);
        return point;
    };
    const Point start = snapped(event.where);
    Point now = start;
    mtb_set_cursor(get_cursor(cross_cursor));
    for (bool down = true; down;) {
        down = mtb_still_down();
        Point pointer;
        mtb_get_mouse(pointer);
        pointer = snapped(pointer);
        if (pointer == now)
            continue;
        if (now != start)
            invert_frame(document, surrounding(start, now));
        now = pointer;
        if (now != start)
            invert_frame(document, surrounding(start, now));
    }
    if (now != start)
        invert_frame(document, surrounding(start, now));

    if (std::abs(now.h - start.h) < click && std::abs(now.v - start.v) < click)
        set_document_zoom(document.view.zoom_index + (event.modifiers & option_key ? -1 : 1), &event.where);
    else
        show_area(document, surrounding(start, now));
    return false;
}

// Rotate page. While it turns, an arrow in a frame shows where the top of the picture goes.

namespace {

constexpr double full_turn = 2 * std::numbers::pi;

struct Indicator {
    std::array<FixedPoint, 8> points;   // of the picture: four corners, then the arrow's end, tip and two sides
};

Indicator make_indicator(PictureView view)
{
    const FixedPoint o = view.window_origin;
    const auto at = [&](int x, int y) {         // in eighths
        return FixedPoint{Fixed(int64_t(o.x) * x / 8), Fixed(int64_t(o.y) * y / 8)};
    };
    Indicator indicator = {{at(4, 4), at(4, 12), at(12, 12), at(12, 4), at(8, 10), at(8, 6), at(7, 7), at(9, 7)}};
    view.rotated = false;
    for (FixedPoint& point : indicator.points)
        point = window_fixed_to_picture_fixed(view, point);
    return indicator;
}

void invert_indicator(const Picture& document, const Indicator& indicator, Fixed turned_by)
{
    const PictureView& view = document.view;
    const Fixed cosine = mtb_fraction_cos(turned_by) >> 14, sine = mtb_fraction_sin(turned_by) >> 14;
    std::array<Point, 8> points;
    std::ranges::transform(indicator.points, points.begin(), [&](FixedPoint p) {
        const FixedPoint center = view.scroll_origin;
        const Fixed dx = p.x - center.x, dy = p.y - center.y;
        return picture_fixed_to_window_point(view, {center.x + fixed_mul(dx, cosine) - fixed_mul(dy, sine),
                                                    center.y + fixed_mul(dx, sine) + fixed_mul(dy, cosine)});
    });
    const auto line = [&](int from, int to) {
        mtb_move_to(points[size_t(from)].h, points[size_t(from)].v);
        mtb_line_to(points[size_t(to)].h, points[size_t(to)].v);
    };
    mtb_clip_rect(view.content);
    mtb_pen_normal();
    mtb_pen_mode(pen_xor);
    for (int i = 0; i < 4; ++i)
        line(i, (i + 1) % 4);
    line(4, 5);
    line(6, 5);
    line(7, 5);
    mtb_pen_normal();
    mtb_clip_rect(document.window->port_rect);
}

double within_full_turn(double angle)
{
    return angle < 0 ? angle + full_turn : angle >= full_turn ? angle - full_turn : angle;
}

double nearest_right_angle(double angle)
{
    return within_full_turn(std::floor(angle / (full_turn / 4) + 0.5) * (full_turn / 4));
}

}  // namespace

void rotate_view(Picture& document, double angle)
{
    PictureView& view = document.view;
    const auto fixed = [](double value) { return Fixed(std::lround(value * fixed_one)); };
    const Fixed cosine = fixed(std::cos(angle)), sine = fixed(std::sin(angle));
    view.angle = fixed(angle);
    view.rotated = view.angle != 0;
    view.rotation = {cosine, sine, -sine, cosine};
    refresh_view_transform(document);
    update_document_scroll_bars(document);
    announce_view_angle();
}

static bool rotate_view_drag(Event& event)
{
    Picture& document = *current_picture;
    PictureView& view = document.view;
    if (!view.rotated)
        view.angle = 0;
    const auto direction = [&](Point where) {
        const FixedPoint p = window_point_to_picture_fixed(view, where);
        return mtb_fixed_atan2(p.x - view.scroll_origin.x, p.y - view.scroll_origin.y);
    };
    if (window_point_to_picture_fixed(view, event.where) == view.scroll_origin)
        return false;
    mtb_set_cursor(get_cursor(rotate_cursor));
    const Indicator indicator = make_indicator(view);
    const Fixed first = direction(event.where);
    // Where the view comes to stand if the button is released there.
    const auto angle_at = [&](Point where) {
        const double angle = within_full_turn(double(view.angle + first - direction(where)) / fixed_one);
        return event.modifiers & shift_key ? nearest_right_angle(angle) : angle;
    };
    const auto turned_by = [&](Point where) { return view.angle - Fixed(angle_at(where) * fixed_one + 0.5); };

    Point now = event.where;
    const uint32_t pressed_at = mtb_tick_count();
    invert_indicator(document, indicator, 0);
    for (bool down = true; down;) {
        down = mtb_still_down();
        Point pointer;
        mtb_get_mouse(pointer);
        if (pointer == now)
            continue;
        invert_indicator(document, indicator, turned_by(now));
        now = pointer;
        invert_indicator(document, indicator, turned_by(now));
        announce_view_angle(turned_by(now), true);
    }
    invert_indicator(document, indicator, turned_by(now));

    constexpr int click = 3, click_ticks = 30;
    const bool stayed = std::abs(now.h - event.where.h) < click && std::abs(now.v - event.where.v) < click;
    if (stayed && mtb_tick_count() - pressed_at < click_ticks)
        reset_rotation(document);
    else if (direction(now) != first)
        rotate_view(document, angle_at(now));
    return false;
}

void register_view_tools()
{
    tool_actions[magnifier_tool].press = magnifier_click;
    tool_actions[rotate_page_tool].press = rotate_view_drag;
    ToolActions& grabber = tool_actions[grabber_tool];
    grabber.press = press_grabber;
    grabber.drag = [](Event&) { track_grabber_scroll(); };
    grabber.release = [](Event&) { end_grabber_scroll(); };
    grabber.draws_itself = false;
}

}  // namespace canvora
