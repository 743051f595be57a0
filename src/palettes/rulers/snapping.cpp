/*
 * Pulls points to the grid, the guides or the ruler ticks of the current picture. The functions
 * that take a lone window point share snap, which turns it into a fixed picture place, lets the
 * grid or else the guides move that place, and writes the window point back only if it moved.
 * Dragged rectangles and ruler ticks are worked out in picture coordinates instead. Apart from the
 * grid function and the test for guides, the code needs a current picture.
 */
#include "palettes/rulers/snapping.h"

#include "foundation/basics/fixed_math.h"
#include "palettes/rulers/grid.h"
#include "palettes/rulers/guide_lines.h"
#include "picture/document/picture.h"
#include "picture/view/canvas_overlays.h"

#include <cmath>

namespace canvora {

constexpr int guide_reach = 6;

bool snap_to_grid = true;

bool snaps_to_guides() { return current_picture && current_picture->guides.shown && current_picture->guides.snap_to_guides; }
static bool snaps_to_grid() { return canvas_grid_shown && snap_to_grid; }

// An exact half goes towards zero.
static double nearest_whole(double value) { return std::copysign(std::ceil(std::abs(value) - 0.5), value); }

FixedPoint snap_point_to_grid(FixedPoint point)
{
    // Counts in spacings from the offset, so the grid needn't start at 0. With offset 2 and
    // spacing 8, 15 lies at 1.625, which becomes 2 and gives 18; 14 lies at exactly 1.5, which
    // becomes 1 and gives 10.
    const auto snapped = [](Fixed at, double offset, double spacing) {
        return real_to_fixed(offset + spacing * nearest_whole((fixed_to_real(at) - offset) / spacing));
    };
    const GridSettings& grid = layout_grid;
    if (snaps_to_grid() && (grid.kind == grid_both_ways || grid.kind == grid_vertical))
        point.x = snapped(point.x, grid.offset_x, grid.spacing_x);
    if (snaps_to_grid() && (grid.kind == grid_both_ways || grid.kind == grid_horizontal))
        point.y = snapped(point.y, grid.offset_y, grid.spacing_y);
    return point;
}

// The list is walked from its back and the first guide in reach wins, even if another is nearer.
// With none in reach the position comes back unchanged, by which snap knows that nothing moved.
static Fixed guide_in_reach(Ruler ruler, Fixed position, Point window_point)
{
    const PictureView& view = current_picture->view;
    const std::vector<Guide>& guides = guides_of(*current_picture, ruler);
    for (auto guide = guides.rbegin(); guide != guides.rend(); ++guide) {
        const double at = fixed_to_real(guide->position);
        // In a turned view a guide has no single window coordinate along its ruler, so the picture
        // distance is scaled instead. {at, at} fills both coordinates because along picks just one
        // of them.
        const double distance = view.rotated ? (at - fixed_to_real(position)) * view_scale(view)
                                             : window_pixel(along(ruler, picture_place_to_window(view, {at, at}))) -
                                               along(ruler, window_point);
        if (std::abs(distance) < guide_reach)
            return guide->position;
    }
    return position;
}

static FixedPoint snap(Point& window_point, bool with_grid)
{
    const PictureView& view = current_picture->view;
    const FixedPoint free = window_point_to_picture_fixed(view, window_point);
    FixedPoint place = free;
    // While the grid is on, the guides aren't tried at all, even if the grid leaves the point
    // where it was.
    if (with_grid && snaps_to_grid())
        place = snap_point_to_grid(free);
    else if (snaps_to_guides())
        place = {guide_in_reach(Ruler::top, free.x, window_point), guide_in_reach(Ruler::left, free.y, window_point)};
    // A free point keeps its exact window pixel, without a detour through picture coordinates and
    // their rounding.
    if (place != free)
        window_point = picture_fixed_to_window_point(view, place);
    return place;
}

FixedPoint snap_pointer(Point& window_point) { return snap(window_point, true); }

void snap_point_to_guides(Point& window_point)
{
    if (snaps_to_guides())
        snap(window_point, false);
}

FixedPoint snapped_picture_place(Point window_point) { return snap(window_point, false); }

Point snapped_picture_point(Point window_point)
{
    const PictureView& view = current_picture->view;
    // snapped_picture_place works on its own copy, so window_point is still the unsnapped one
    // below. Each coordinate is then decided alone: one that a guide moved is rounded from the
    // guide, the other keeps its plain pixel.
    const FixedPoint free = window_point_to_picture_fixed(view, window_point), place = snapped_picture_place(window_point);
    const Point pixel = window_point_to_picture_point(view, window_point);
    return {place.y == free.y ? pixel.v : to_coordinate(round_fixed(place.y)),
            place.x == free.x ? pixel.h : to_coordinate(round_fixed(place.x))};
}

Point snap_rect_to_guides(const Rect& rect, Point grabbed, Point pointer)
{
    const auto snapped = [&](Ruler ruler, int near_edge, int far_edge) {
        const int at = along(ruler, pointer), from = along(ruler, grabbed);
        const std::vector<Guide>& guides = guides_of(*current_picture, ruler);
        for (auto guide = guides.rbegin(); guide != guides.rend(); ++guide) {
            const int line = round_fixed(guide->position);
            // An offset tells how far an edge lies from the grabbed point, with 0 for the pointer
            // itself. With edges 10 and 50, grabbed at 20, pointer at 43 and a guide at 30, the
            // near edge would be at 33, so the result is 40, which puts that edge on 30.
            for (const int offset : {near_edge - from, 0, far_edge - from}) {
                if (std::abs(at + offset - line) < guide_reach)
                    return to_coordinate(line - offset);
            }
        }
        return to_coordinate(at);
    };
    if (!snaps_to_guides())
        return pointer;
    return {snapped(Ruler::left, rect.top, rect.bottom), snapped(Ruler::top, rect.left, rect.right)};
}

FixedPoint snap_to_ruler_ticks(FixedPoint point)
{
    const RulerRecord& rulers = current_picture->rulers;
    if (!rulers.shown || !rulers.snap_to_rulers)
        return point;
    const double minor = ruler_scale(*current_picture).minor_pixels();
    const auto ticks_to = [&](double at, Fixed origin) { return (at - origin) / fixed_one / minor; };
    const auto tick = [&](double count, Fixed origin) { return fixed_add(origin, std::llround(count * minor * fixed_one)); };
    const double across = ticks_to(point.x, rulers.origin_x);
    // The tiny push away from the origin keeps rounding errors from losing a tick: 2.9999999 ticks
    // count as 3, not 2. Otherwise 2.9 becomes 2 for x but 3 for y.
    return {tick(std::trunc(across + std::copysign(1e-6, across)), rulers.origin_x),        // a point on a tick stays there
            tick(nearest_whole(ticks_to(point.y, rulers.origin_y)), rulers.origin_y)};
}

}  // namespace canvora
