/*
 * Converts positions, lengths and rectangles between the picture, its window and the scroll space.
 * On the way to the window a position loses the scroll origin, is zoomed or turned, and gains the
 * window origin; the way back takes these steps in reverse. Points are widened to 64 bits first,
 * and only the last step saturates them to 16.16 or takes the whole pixel. Scroll positions use
 * neither origin and are measured from the two centers instead. The view is only read, so its zoom
 * index, `rotated` flag and both matrices must already agree.
 */
#include "picture/document/picture_view.h"

#include "picture/document/picture.h"

#include <cmath>

// A position is 64 bits wide until it is handed out: at 12 times, the far edge of a picture
// 6,000 pixels wide lies beyond 16.16, where it would come back at the other side.

namespace canvora {

uint32_t paper_color = 0x606060;

namespace {

// x comes first here, while Point takes v before h, so the order is swapped on the way in and out.
// The unit is 16.16 except in picture_to_scroll_point, which uses 1/256.
struct LongPoint {
    int64_t x = 0, y = 0;
};

// 16.16 from whole pixels.
constexpr int64_t to_fixed(int pixels) { return int64_t(pixels) * fixed_one; }

// The floor, except for the last 15 / 65,536 below a whole number: divisions leave that much.
constexpr int64_t whole_pixel(int64_t value) { return (value + 15) >> 16; }

// Each axis is pinned on its own instead of wrapping: column 6,000 at 12 times is 72,000 and comes
// out as 32,767. A far point keeps its side, but not its exact direction.
constexpr FixedPoint saturated(LongPoint p)
{
    constexpr int64_t limit = to_fixed(32767);
    return {Fixed(std::clamp(p.x, -limit, limit)), Fixed(std::clamp(p.y, -limit, limit))};
}

constexpr LongPoint transformed(const ViewMatrix& m, LongPoint p)
{
    // Adding a half before the shift rounds to the nearest unit, with halves going up: 3 times 0.5
    // gives 2, and -3 times 0.5 gives -1.
    const auto product = [](int64_t a, Fixed b) { return (a * b + 0x8000) >> 16; };
    return {product(p.x, m.xx) + product(p.y, m.xy), product(p.x, m.yx) + product(p.y, m.yy)};
}

LongPoint transformed(const RealMatrix& m, LongPoint p)
{
    // llround has no specified result for values beyond its range, so they are clamped first. The
    // limit also leaves ample room for adding an origin afterwards.
    const auto rounded = [](double value) { return std::llround(std::clamp(value, -1e15, 1e15)); };
    return {rounded(m.xx * double(p.x) + m.xy * double(p.y)), rounded(m.yx * double(p.x) + m.yy * double(p.y))};
}

constexpr int64_t divide_by_zoom(int64_t value, int factor)
{
    // Rounds alike on both sides of zero: with factor 4, 6 gives 2 and -6 gives -2. Multiples of
    // the factor divide exactly, but only if the factor is at least 2.
    const int half = (factor + 1) / 2;
    return (value >= 0 ? value + half : value - half) / factor;
}

}  // namespace

int get_zoom_factor(const PictureView& view)
{
    // The factor has no direction. The sign of zoom_index tells callers whether it magnifies
    // (positive) or reduces (negative).
    return view.zoom_index == no_view ? 1 : zoom_factors[size_t(std::abs(view.zoom_index))];
}

// The zoom alone.
static LongPoint magnified(const PictureView& view, LongPoint p, bool to_picture)
{
    const int factor = get_zoom_factor(view);
    // Needed for the result, not just for speed: with a factor of 1, divide_by_zoom would add 1 to
    // a positive value and return it changed.
    if (factor == 1)
        return p;
    // Multiplies when a magnified view goes to the window or a reduced one goes to the picture.
    // The two opposite cases divide.
    if ((view.zoom_index > 0) != to_picture)
        return {p.x * factor, p.y * factor};
    return {divide_by_zoom(p.x, factor), divide_by_zoom(p.y, factor)};
}

// Zoom and rotation, in any unit.
static LongPoint vector_to_window(const PictureView& view, LongPoint d)
{
    // The matrix stands in for the zoom as well, so the two are never applied together. No origin
    // is added, so pass differences between positions, not positions.
    return view.rotated ? transformed(view.forward, d) : magnified(view, d, false);
}

static LongPoint to_window(const PictureView& view, LongPoint p)
{
    const LongPoint d = vector_to_window(view, {p.x - view.scroll_origin.x, p.y - view.scroll_origin.y});
    return {d.x + view.window_origin.x, d.y + view.window_origin.y};
}

static LongPoint to_picture(const PictureView& view, LongPoint p)
{
    const LongPoint d = {p.x - view.window_origin.x, p.y - view.window_origin.y};
    const LongPoint moved = view.rotated ? transformed(view.inverse, d) : magnified(view, d, true);
    return {moved.x + view.scroll_origin.x, moved.y + view.scroll_origin.y};
}

// Keeps a length other than 0 from vanishing: with factor 4, 1 gives 1, 5 gives 2 and -5 gives -2.
static int divide_away_from_zero(int value, int factor)
{
    return (value >= 0 ? value + factor - 1 : value - factor + 1) / factor;
}

int picture_to_window_length(const PictureView& view, int length)
{
    // Lengths follow the zoom alone; a rotation of the view is not considered.
    const int factor = get_zoom_factor(view);
    return to_coordinate(view.zoom_index < 0 ? divide_away_from_zero(length, factor) : int64_t(length) * factor);
}

int window_to_picture_length(const PictureView& view, int length)
{
    const int factor = get_zoom_factor(view);
    return to_coordinate(view.zoom_index > 0 ? divide_away_from_zero(length, factor) : int64_t(length) * factor);
}

Fixed get_zoom_reduction(const PictureView& view)
{
    return (view.zoom_index < 0 ? get_zoom_factor(view) : 1) * fixed_one;
}

Fixed get_view_pixel_size(const PictureView& view)
{
    // How many picture pixels one window pixel spans: 1/4 when magnified 4 times, 4 when reduced
    // by 4.
    return view.zoom_index > 0 ? mtb_fixed_ratio(1, get_zoom_factor(view)) : get_zoom_reduction(view);
}

FixedPoint picture_to_window_fixed(const PictureView& view, FixedPoint point)
{
    return saturated(to_window(view, {point.x, point.y}));
}

FixedPoint picture_point_to_window_fixed(const PictureView& view, Point point)
{
    return saturated(to_window(view, {to_fixed(point.h), to_fixed(point.v)}));
}

static Point whole_point(LongPoint p)
{
    return {to_coordinate(whole_pixel(p.y)), to_coordinate(whole_pixel(p.x))};
}

Point picture_fixed_to_window_point(const PictureView& view, FixedPoint point)
{
    return whole_point(to_window(view, {point.x, point.y}));
}

Point picture_to_window_point(const PictureView& view, Point point)
{
    return whole_point(to_window(view, {to_fixed(point.h), to_fixed(point.v)}));
}

FixedPoint window_fixed_to_picture_fixed(const PictureView& view, FixedPoint point)
{
    return saturated(to_picture(view, {point.x, point.y}));
}

FixedPoint window_point_to_picture_fixed(const PictureView& view, Point point)
{
    return saturated(to_picture(view, {to_fixed(point.h), to_fixed(point.v)}));
}

Point window_point_to_picture_point(const PictureView& view, Point point)
{
    return whole_point(to_picture(view, {to_fixed(point.h), to_fixed(point.v)}));
}

Rect picture_to_window_rect(const PictureView& view, const Rect& rect)
{
    // Two opposite corners are enough only without rotation; bounds_in_window covers turned views.
    // Both edges are rounded by the same rule, so unrotated rectangles that share an edge in the
    // picture also share it in the window.
    const Point near = picture_to_window_point(view, {rect.top, rect.left});
    const Point far = picture_to_window_point(view, {rect.bottom, rect.right});
    return {near.v, near.h, far.v, far.h};
}

Rect window_rect_to_picture_rect(const PictureView& view, const Rect& rect)
{
    // Both edges go down to whole pixels: with the origins at 0 and 4 times zoom, 0 to 10 in the
    // window gives 0 to 2, since 10 / 4 is 2.5.
    const Point near = window_point_to_picture_point(view, {rect.top, rect.left});
    const Point far = window_point_to_picture_point(view, {rect.bottom, rect.right});
    return {near.v, near.h, far.v, far.h};
}

template <class Transform>
static Corners corners_of(const Rect& r, Transform&& transform)
{
    const auto corner = [&](int v, int h) { return saturated(transform({to_fixed(h), to_fixed(v)})); };
    // The corners come row by row, not around the outline. To walk along the edges, swap the last
    // two.
    return {corner(r.top, r.left), corner(r.top, r.right), corner(r.bottom, r.left), corner(r.bottom, r.right)};
}

Corners picture_rect_corners_to_window(const PictureView& view, const Rect& rect)
{
    return corners_of(rect, [&](LongPoint p) { return to_window(view, p); });
}

Corners window_rect_corners_to_picture(const PictureView& view, const Rect& rect)
{
    return corners_of(rect, [&](LongPoint p) { return to_picture(view, p); });
}

Rect bounds_of_corners(const Corners& corners)
{
    FixedRect bounds;
    for (const FixedPoint& corner : corners)
        fixed_rect_add_point(corner, bounds);
    // The far edges are exclusive, so 1 is added to take in the pixel that holds the farthest
    // corner: corners from 2.5 to 7.25 give 2 to 8.
    return make_rect(whole_pixel(bounds.min.y), whole_pixel(bounds.min.x), whole_pixel(bounds.max.y) + 1,
                     whole_pixel(bounds.max.x) + 1);
}

static Rect bounds_in_window(const PictureView& view, const Rect& rect)
{
    return view.rotated ? bounds_of_corners(picture_rect_corners_to_window(view, rect)) : picture_to_window_rect(view, rect);
}

bool picture_rect_to_window(const Picture& picture, const Rect* rect_or_null, Rect& out)
{
    const Rect rect = rect_or_null ? *rect_or_null : whole_picture(picture);
    return mtb_intersect_rect(bounds_in_window(picture.view, rect), picture.view.content, out);
}

bool changed_rect_to_window(const Picture& picture, const Rect& rect, Rect& out, int reach)
{
    // A reduced view shows one pixel of each block.
    const int n = get_zoom_reduction(picture.view) >> 16;
    // Integer division goes toward zero, so negative positions are lowered first: with n = 4, 5
    // goes to 4 and -1 to -4. The far edges get n - 1 added beforehand and so go up, from 5 to 8,
    // while 8 stays.
    const auto block = [n](int position) { return (position - (position < 0 ? n - 1 : 0)) / n * n; };
    const Rect blocks = make_rect(block(rect.top), block(rect.left), block(rect.bottom + n - 1), block(rect.right + n - 1));
    Rect window = bounds_in_window(picture.view, blocks);
    // What a turned pixel shows is found by the way back, whose rounding may give a changed one the next row, too.
    const int margin = reach + picture.view.rotated;
    // The area grows before it is clipped, so that a change just outside the content can still
    // reach into it.
    mtb_inset_rect(window, -margin, -margin);
    return mtb_intersect_rect(window, picture.view.content, out);
}

// The center of the picture lies at the center of the scroll space. Both are whole numbers.

ScrollPoint picture_to_scroll_point(const Picture& picture, FixedPoint point)
{
    // In 1/256: the whole picture fits into 32 bits at any zoom. Halves go down, as they do for the middle
    // of the picture, or the first column of an odd width would lie outside a window that fits.
    const LongRect& space = picture.view.scroll_space;
    const LongPoint d = vector_to_window(picture.view, {(point.x >> 8) - picture.width / 2 * 256,
                                                        (point.y >> 8) - picture.height / 2 * 256});
    // Adding 127 instead of 128 is what sends halves down: 128 gives 0, 129 gives 1 and -128 gives
    // -1.
    return {int32_t((space.bottom / 2 * 256 + d.y + 127) >> 8), int32_t((space.right / 2 * 256 + d.x + 127) >> 8)};
}

FixedPoint scroll_point_to_picture(const Picture& picture, ScrollPoint point)
{
    const PictureView& view = picture.view;
    // The centers are halved to whole numbers exactly as in picture_to_scroll_point. With another
    // rounding here, odd sizes would shift between the two directions.
    const int dh = point.h - view.scroll_space.right / 2, dv = point.v - view.scroll_space.bottom / 2;
    const int middle_x = picture.width / 2, middle_y = picture.height / 2;
    if (view.rotated) {
        // Not rounded: what is scrolled by whole pixels must fit what is drawn beside it.
        const LongPoint d = transformed(view.inverse, {to_fixed(dh), to_fixed(dv)});
        return saturated({to_fixed(middle_x) + d.x, to_fixed(middle_y) + d.y});
    }
    const int factor = get_zoom_factor(view);
    if (view.zoom_index <= 0)
        return saturated({to_fixed(middle_x) + to_fixed(dh) * factor, to_fixed(middle_y) + to_fixed(dv) * factor});
    const auto position = [&](int distance, int middle) {
        // For example, a distance of 3 at 4 times from middle 10 is 10.75, which becomes 704,512
        // in 16.16.
        return int64_t((double(distance) / factor + middle) * fixed_one + 0.5);
    };
    return saturated({position(dh, middle_x), position(dv, middle_y)});
}

LongRect picture_rect_to_scroll_rect(const Picture& picture, const Rect& rect)
{
    const auto corner = [&](int v, int h) {
        // The edges are narrowed to 16.16 without saturation, so they must lie within its range of
        // whole pixels.
        return picture_to_scroll_point(picture, {Fixed(to_fixed(h)), Fixed(to_fixed(v))});
    };
    const ScrollPoint near = corner(rect.top, rect.left), far = corner(rect.bottom, rect.right);
    if (!picture.view.rotated)
        return {near.v, near.h, far.v, far.h};
    // Once the view is turned, any of the four corners can be the outermost on any side.
    const ScrollPoint right = corner(rect.top, rect.right), left = corner(rect.bottom, rect.left);
    return {std::min({near.v, far.v, right.v, left.v}), std::min({near.h, far.h, right.h, left.h}),
            std::max({near.v, far.v, right.v, left.v}), std::max({near.h, far.h, right.h, left.h})};
}

}  // namespace canvora
