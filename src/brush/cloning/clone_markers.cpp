/*
 * Draws the numbered clone points and the source cross into document windows. The points are read
 * from clone_state at each drawing, and two flags say which side the redraw hook shows; a changed
 * flag or point only invalidates the windows, and the hook draws later. A flash works without the
 * hook, by inverting the outline twice. The cross is one shared record: tracking a stroke moves
 * it, it is clipped and handed to its window as a region, and ending the marker clears it.
 */
#include "brush/cloning/clone_markers.h"

#include "brush/cloning/clone_dabs.h"
#include "brush/dabs/stroke_state.h"
#include "brush/settings/brush_controls.h"
#include "picture/compositing/sampling.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/canvas_overlays.h"
#include "picture/view/canvas_redraw.h"
#include "platform/base/time.h"
#include "platform/windows/events.h"
#include "platform/windows/windows.h"
#include "shell/documents/documents.h"
#include "shell/preferences/preferences.h"

#include <cstdlib>
#include <vector>

namespace canvora {

namespace {

constexpr uint32_t black = 0x000000, white = 0xFFFFFF, yellow = 0xFFFF00, green = 0x00FF00, red = 0xFF0000;

// Draws into a part of a document's window, and leaves its pen and its clip as redraws expect them.
struct MarkerPen {
    // Declared first, so that it begins before the constructor sets clip and pen, and ends after
    // the destructor's body has reset them. The document must have a window.
    PortScope port;
    Window& window;

    MarkerPen(const Picture& document, const Rect& clip, PenMode mode) : port(document.window), window(*document.window)
    {
        mtb_clip_rect(clip);
        mtb_pen_normal();
        mtb_pen_mode(mode);
    }
    ~MarkerPen()
    {
        mtb_pen_normal();
        set_fore_color(black);
        mtb_clip_rect(window.port_rect);
    }
};

// The points

bool source_points_shown = false, destination_points_shown = false;

using WindowPoints = std::vector<Point>;

WindowPoints points_in_window(const Picture& document, bool is_source)
{
    WindowPoints points;
    for (const ClonePoint& point : entered_clone_points(is_source))
        points.push_back(picture_to_window_point(document.view, point.whole));
    return points;
}

// The pen hangs right and below; `shift` centers a wide one.
void draw_outline(const WindowPoints& points, int shift)
{
    // Needs at least one point; both callers return early when there are none.
    mtb_move_to(points[0].h + shift, points[0].v + shift);
    // From three points on, the outline is closed: with 4 points i runs up to 4, and 4 % 4 leads
    // back to the first. Two points give a single line, one point gives none.
    for (size_t i = 1; i < points.size() + (points.size() > 2); ++i)
        mtb_line_to(points[i % points.size()].h + shift, points[i % points.size()].v + shift);
}

// On the side that is turned away from the other points.
void draw_clone_point_number(const WindowPoints& points, size_t index, int shift)
{
    // Each digit is one line through a cell of 5 by 9 pixels: pairs of x and y.
    constexpr std::string_view digits[] = {"122028", "01103041430848", "0030414234143445473808", "38300646"};
    const Point at = points[index];
    // The list isn't taken as a ring here: the first and the last point use their only neighbor
    // twice. A lone point is its own neighbor, so dx and dy are 0 and its number goes below it.
    const Point before = points[index > 0 ? index - 1 : std::min<size_t>(1, points.size() - 1)];
    const Point after = index + 1 < points.size() ? points[index + 1] : before;
    // From the point to the middle between its neighbors. With the point at (100, 100) and that
    // middle at h 140, v 110, dx is 40 and dy is 10, so the number goes to the left, its cell
    // beginning at h 100 - 2 - 12 = 86.
    const int dx = (before.h + after.h) / 2 - at.h, dy = (before.v + after.v) / 2 - at.v;
    const bool beside = std::abs(dx) > std::abs(dy);
    const int left = at.h + shift - 2 + (!beside ? 0 : dx > 0 ? -12 : 12),
              top = at.v + shift - 4 + (beside ? 0 : dy > 0 ? -14 : 14);
    // There are four strings, so index must stay below 4.
    const std::string_view line = digits[index];
    for (size_t i = 0; i < line.size(); i += 2)
        (i == 0 ? mtb_move_to : mtb_line_to)(left + line[i] - '0', top + line[i + 1] - '0');
}

void draw_point_set(const Picture& document, bool is_source)
{
    const WindowPoints points = points_in_window(document, is_source);
    if (points.empty())
        return;
    const MarkerPen pen(document, picture_area(document), pen_copy);
    const auto take_pen = [](uint32_t color, int width) {
        set_fore_color(color);
        mtb_pen_size(width, width);
        return -width / 2;
    };
    // A pen of 4 shifted by -2 and one of 2 shifted by -1 have the same center, which leaves a
    // black edge of one pixel on both sides of the yellow line.
    draw_outline(points, take_pen(black, 4));
    draw_outline(points, take_pen(yellow, 2));
    for (size_t i = 0; i < points.size(); ++i) {
        draw_clone_point_number(points, i, take_pen(black, 4));
        draw_clone_point_number(points, i, take_pen(white, 2));
        const auto [v, h] = points[i];
        take_pen(black, 1);
        // The black oval is 9 pixels wide and the colored one 7, so a black ring stays around it.
        // It is painted after the lines, to lie on top of them.
        mtb_paint_oval(make_rect(v - 4, h - 4, v + 5, h + 5));
        set_fore_color(is_source ? green : red);
        mtb_paint_oval(make_rect(v - 3, h - 3, v + 4, h + 4));
    }
}

void draw_clone_point_markers(Picture& document, const Rect&)
{
    // Both sets are drawn in the same document when the picture is cloned within itself.
    if (source_points_shown && &document == clone_source_picture)
        draw_point_set(document, true);
    if (destination_points_shown && &document == current_picture)
        draw_point_set(document, false);
}

void draw_tick(Point at, bool is_source)
{
    if (!is_source)
        return mtb_frame_rect(make_rect(at.v - 2, at.h - 2, at.v + 3, at.h + 3));
    // Two strokes of two pixels on each axis, at -2 and at 1, leave out the center. With an
    // inverting pen, strokes that crossed there would cancel each other.
    for (const int start : {-2, 1}) {
        mtb_paint_rect(make_rect(at.v, at.h + start, at.v + 1, at.h + start + 2));
        mtb_paint_rect(make_rect(at.v + start, at.h, at.v + start + 2, at.h + 1));
    }
}

// The cross

struct Cross {
    const Picture* document = nullptr;  // null: not shown
    Point at;                           // in its pixels
};
Cross cross;

// Also the hook for placing the mark, so it can be asked about a document that doesn't have the
// cross, and then does nothing.
void show_cross(Picture& document)
{
    constexpr int arm = 8;
    if (cross.document != &document || !document.window)
        return;
    Rect seen;
    mtb_intersect_rect(document.view.visible_picture, picture_area(document), seen);
    const auto [v, h] = picture_to_window_point(document.view, cross.at);
    Region mark;
    // A row and a column of 17 pixels, each cut to the visible picture. A cross outside it gives
    // an empty region.
    for (const Rect& line : {make_rect(v, h - arm, v + 1, h + arm + 1), make_rect(v - arm, h, v + arm + 1, h + 1)}) {
        Region part;
        Rect inside;
        mtb_intersect_rect(line, seen, inside);
        mtb_rect_region(part, inside);
        mtb_union_region(mark, part, mark);
    }
    show_window_mark(*document.window, WindowMark::clone_source, mark);
}

void move_clone_source_marker(DabPlace place)
{
    Picture& source = *clone_source_picture;
    // A tiled source wraps the place back into the picture. Otherwise it may lie beyond the edge,
    // and the clipping hides it.
    const PixelPlace inside = source.tiling.on ? tiled_place(source, place.column, place.row)
                                               : PixelPlace{place.column, place.row};
    // The record holds one document, so the mark in the former source has to go before it is
    // overwritten.
    if (cross.document != &source)
        end_clone_marker();
    cross = {&source, {to_coordinate(inside.y), to_coordinate(inside.x)}};
    show_cross(source);
}

}  // namespace

// A view into clone_state itself, not a copy. Destination points still pending don't count: with a
// point_count of 4 and 1 pending, the first 3 are returned.
std::span<ClonePoint> entered_clone_points(bool is_source)
{
    CloneState& state = clone_state;
    return is_source ? std::span(state.source).first(size_t(state.source_entered))
                     : std::span(state.destination).first(size_t(state.point_count - state.destination_pending));
}

void show_clone_points(bool is_source, bool on)
{
    if (std::exchange(is_source ? source_points_shown : destination_points_shown, on) != on &&
        !entered_clone_points(is_source).empty())
        invalidate_document_windows();
}

void redraw_clone_points()
{
    if (source_points_shown || destination_points_shown)
        invalidate_document_windows();
}

void flash_clone_points(bool is_source)
{
    const Picture* document = is_source && clone_source_picture && clone_source_picture->window
        ? clone_source_picture
        : current_picture;
    if (!document || !document->window || entered_clone_points(is_source).empty())
        return;
    // Computed once for both inversions, which must cover the same pixels for the second to undo
    // the first.
    const WindowPoints points = points_in_window(*document, is_source);
    const auto invert = [&] {
        const MarkerPen pen(*document, picture_area(*document), pen_xor);
        draw_outline(points, 0);
        for (size_t i = 0; i < points.size(); ++i) {
            draw_tick(points[i], is_source);
            draw_clone_point_number(points, i, 0);
        }
    };
    invert();
    present_screen();
    mtb_delay(3);
    invert();
}

void track_clone_source_marker(FixedPoint point)
{
    // With a random source there is no single place to show.
    const bool anywhere = current_brush.method.flags & method_random_clone_source && !current_brush.method.use_clone_color;
    // The shift by 16 takes the whole pixel from a 16.16 coordinate, also for negative ones: 5.5
    // gives 5 and -0.5 gives -1.
    if (general_prefs.marker_follows_clone_source && clone_source_picture && clone_source_picture->window && !anywhere &&
        stroke.document != brush_look_preview && brush_clones())
        move_clone_source_marker(map_clone_point(place_for_cloning({point.y >> 16, point.x >> 16})));
}

void end_clone_marker()
{
    // The stored pointer is only compared, not followed, because its picture may be gone.
    for (Picture& document : list_items<Picture>(picture_list)) {       // it may have been closed
        if (&document == cross.document)
            show_window_mark(*document.window, WindowMark::clone_source, {});
    }
    cross = {};
}

void register_clone_markers()
{
    brush_hooks.draw_clone_points = draw_clone_point_markers;
    brush_hooks.place_clone_source_mark = show_cross;
}

}  // namespace canvora
