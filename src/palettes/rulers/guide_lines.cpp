/*
 * Keeps the guides of a document in sorted lists and turns them into lines and markers in its
 * window. Guides of the top ruler are vertical, those of the left ruler horizontal. In a rotated
 * view both may slant, so line_of computes the two ends in the window and visit_line breaks the
 * line into rectangles one pixel wide. Drawing and invalidating share these steps and so cover the
 * same pixels. Lines closer to level than upright are handled by swapping x and y, which leaves
 * one case to compute.
 */
#include "palettes/rulers/guide_lines.h"

#include "foundation/basics/fixed_math.h"
#include "picture/document/picture.h"
#include "picture/view/canvas_redraw.h"
#include "platform/windows/windows.h"

#include <cmath>

namespace canvora {

std::vector<Guide>& guides_of(Picture& document, Ruler ruler)
{
    return ruler == Ruler::top ? document.guides.vertical_guides : document.guides.horizontal_guides;
}

const std::vector<Guide>& guides_of(const Picture& document, Ruler ruler)
{
    return ruler == Ruler::top ? document.guides.vertical_guides : document.guides.horizontal_guides;
}

int guide_limit(const Picture& document, Ruler ruler) { return ruler == Ruler::top ? document.width : document.height; }

// The list runs from the highest position to the lowest, and a new guide goes before others at the
// same place. Adding 200 to 300, 200, 100 returns index 1. `index` values held for guides behind
// it are then one too low.
size_t add_guide(Picture& document, Ruler ruler, const Guide& guide)
{
    std::vector<Guide>& guides = guides_of(document, ruler);
    const auto added = guides.insert(std::ranges::lower_bound(guides, guide.position, std::greater(), &Guide::position), guide);
    return size_t(added - guides.begin());
}

// Call this after changing the position of the guide at `index`, which has to exist. With 300,
// 200, 100 and the last one moved to 250, it returns 1. The guide is copied first, since erasing
// it would leave a reference to something else.
size_t resort_guide(Picture& document, Ruler ruler, size_t index)
{
    std::vector<Guide>& guides = guides_of(document, ruler);
    const Guide guide = guides[index];
    guides.erase(guides.begin() + ptrdiff_t(index));
    return add_guide(document, ruler, guide);
}

namespace {

// From one edge of the picture to the other, in the window.
struct Line {
    Place from, to;
};

// A vertical guide runs from the picture's top to its bottom, a horizontal one from left to right.
// Both ends go through the view, which brings in scroll, zoom and rotation.
Line line_of(const Picture& document, Ruler ruler, const Guide& guide)
{
    const double at = fixed_to_real(guide.position);
    const bool vertical = ruler == Ruler::top;
    return {picture_place_to_window(document.view, vertical ? Place{at, 0} : Place{0, at}),
            picture_place_to_window(document.view, vertical ? Place{at, double(document.height)}
                                                            : Place{double(document.width), at})};
}

// Swapping x and y twice gives the original back, which visit_line relies on.
Line transposed(const Line& line) { return {{line.from.y, line.from.x}, {line.to.y, line.to.x}}; }
Rect transposed(const Rect& rect) { return {rect.left, rect.top, rect.right, rect.bottom}; }
// The y may lie beyond both ends, as guide_marker_position needs. The ends must differ in y, or
// this divides by zero.
double x_at(const Line& line, double y)
{
    return line.from.x + (y - line.from.y) * (line.to.x - line.from.x) / (line.to.y - line.from.y);
}

// Calls `fill` with the upright runs of a steep line inside `area`. Each row's pixel is computed by
// itself, so that the line is the same in whatever pieces it is drawn.
template <class Fill> void visit_runs(const Line& line, const Rect& area, Fill fill)
{
    const int first = std::max<int>(area.top, window_pixel(std::min(line.from.y, line.to.y)));
    const int end = std::min<int>(area.bottom, window_pixel(std::max(line.from.y, line.to.y)));
    // This also turns away a line whose ends share one y, before x_at could divide by zero.
    if (first >= end)
        return;
    const auto column = [&](int row) { return window_pixel(x_at(line, row)); };
    const int at_first = column(first), at_last = column(end - 1);
    // The columns move in one direction from row to row, so the first and the last bound all the
    // others.
    if (std::max(at_first, at_last) < area.left || std::min(at_first, at_last) >= area.right)
        return;
    for (int top = first, bottom = first; top < end; top = bottom) {
        const int x = column(top);
        // Once the last column is reached, the remaining rows must share it and needn't be tested,
        // so an upright line takes a single step. Columns 5, 5, 6, 6, 6 give a run of two rows and
        // one of three.
        bottom = x == at_last ? end : top + 1;
        while (bottom < end && column(bottom) == x)
            ++bottom;
        if (x >= area.left && x < area.right)
            fill(make_rect(top, x, bottom, x + 1));
    }
}

template <class Fill> void visit_line(const Line& line, const Rect& area, Fill fill)
{
    // The longer direction is the one stepped through, one pixel for each row or column, so the
    // line has no gaps. A line at exactly 45 degrees counts as steep.
    if (std::abs(line.to.y - line.from.y) >= std::abs(line.to.x - line.from.x))
        visit_runs(line, area, fill);
    else
        visit_runs(transposed(line), transposed(area), [&](const Rect& run) { fill(transposed(run)); });
}

}  // namespace

std::optional<int> guide_marker_position(const Picture& document, Ruler ruler, const Guide& guide)
{
    const Rect corner = ruler_corner_rect(document);
    const Line line = ruler == Ruler::top ? line_of(document, ruler, guide) : transposed(line_of(document, ruler, guide));
    if (line.from.y == line.to.y)
        return std::nullopt;
    // Measured at the middle of the ruler's thickness. For the left ruler the line was transposed,
    // so the result is a y in the window.
    return window_pixel(x_at(line, (ruler == Ruler::top ? corner.bottom : corner.right) - ruler_thickness / 2));
}

void draw_guides(Picture& document, const Rect& window_rect)
{
    Rect area;
    if (!mtb_intersect_rect(window_rect, picture_area(document), area))
        return;
    // Most pieces of a stroke meet no guide, which an upright view tells at little cost.
    const Place corner = picture_place_to_window(document.view, {});
    // Dividing by fixed_one here takes care of the guides' fixed-point positions: at a scale of 2,
    // a guide at picture pixel 100 lies 200 window pixels from the corner.
    const double scale = view_scale(document.view) / fixed_one;
    for (const Ruler ruler : both_rulers) {
        const int first = along(ruler, Point{area.top, area.left}), end = along(ruler, Point{area.bottom, area.right});
        const std::vector<Guide>& guides = guides_of(document, ruler);
        // Goes backwards, so where guides overlap, the one nearest the front of the list ends up
        // on top.
        for (auto guide = guides.rbegin(); guide != guides.rend(); ++guide) {
            const double upright = along(ruler, corner) + guide->position * scale;
            // One pixel of slack on either side allows for rounding. In a rotated view this test
            // doesn't hold, and visit_runs does the clipping alone.
            if (document.view.rotated || (upright > first - 1 && upright < end + 1))
                visit_line(line_of(document, ruler, *guide), area, [&](const Rect& run) {
                    fill_rect(run, guide->color & 0xFFFFFF);
                });
        }
    }
}

void draw_guide_marker(const Picture& document, Ruler ruler, const Guide& guide)
{
    const Rect corner = ruler_corner_rect(document);
    const std::optional<int> position = guide_marker_position(document, ruler, guide);
    if (!position)
        return;
    // The half pixel centres the triangle on the line's pixel: position 100 gives a base from 96
    // to 105 with its tip at 100.5, pointing at the picture.
    const float middle = float(*position) + 0.5f, edge = ruler == Ruler::top ? corner.bottom : corner.right;
    SmoothPoint triangle[] = {{middle - 4.5f, edge - 8}, {middle + 4.5f, edge - 8}, {middle, edge - 2}};
    if (ruler == Ruler::left) {
        for (SmoothPoint& point : triangle)
            std::swap(point.h, point.v);
    }
    paint_polygon(triangle, guide.color & 0xFFFFFF);
}

// Covers the guide where it stands at the time of the call, so moving one takes a call before the
// change and another after it. For a slanted line the area is the box around all its runs, and the
// whole ruler is redrawn, not just the marker.
void invalidate_guide(const Picture& document, Ruler ruler, const Guide& guide)
{
    const PortScope port(document.window);
    Rect covered;
    visit_line(line_of(document, ruler, guide), picture_area(document), [&](const Rect& run) {
        mtb_union_rect(covered, run, covered);
    });
    mtb_invalidate_rect(covered);
    mtb_invalidate_rect(ruler_rect(document, ruler));
}

}  // namespace canvora
