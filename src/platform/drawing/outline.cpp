/*
 * Collects closed lines point by point and turns them into a region by scanning pixel rows: along
 * a row, the stretch from the first crossing to the second is inside, from the second to the third
 * outside, and so on. The file holds at most one recording; line and frame calls that find it
 * through recorded_outline add to it instead of painting, until mtb_close_region makes it a
 * region.
 */
#include "platform/drawing/outline.h"

#include <cmath>
#include <optional>

namespace canvora {

static std::optional<Outline> recording;

void add_line(Outline& outline, Point from, Point to)
{
    if (outline.points.empty() || outline.points.back() != from) {
        outline.starts.push_back(outline.points.size());
        outline.points.push_back(from);
    }
    outline.points.push_back(to);
}

void add_rect(Outline& outline, const Rect& r)
{
    outline.starts.push_back(outline.points.size());
    outline.points.insert(outline.points.end(), {{r.top, r.left}, {r.top, r.right}, {r.bottom, r.right}, {r.bottom, r.left}});
}

Region region_inside(const Outline& outline, int top, int bottom)
{
    Region region;
    if (outline.points.empty())
        return region;
    const auto [highest, lowest] = std::minmax_element(outline.points.begin(), outline.points.end(),
                                                       [](Point a, Point b) { return a.v < b.v; });
    std::vector<int16_t> crossings, edges;
    for (int row = std::max<int>(top, highest->v); row < std::min<int>(bottom, lowest->v); ++row) {
        crossings.clear();
        for (size_t line = 0; line < outline.starts.size(); ++line) {
            const size_t end = line + 1 < outline.starts.size() ? outline.starts[line + 1] : outline.points.size();
            // Starting from the last point closes the line without storing its first point twice.
            Point a = outline.points[end - 1];
            for (size_t i = outline.starts[line]; i < end; ++i) {
                const Point b = outline.points[i];
                // A corner that the outline passes through counts for one of its two lines, not
                // both. Level lines never count, so the division below cannot be by zero.
                if ((a.v <= row) != (b.v <= row)) {
                    const double h = a.h + (row + 0.5 - a.v) * (b.h - a.h) / (b.v - a.v);
                    // The first pixel whose center is not left of the crossing: 0.75 gives 1, as
                    // the center of pixel 0 is at 0.5.
                    crossings.push_back(int16_t(std::ceil(h - 0.5)));
                }
                a = b;
            }
        }
        std::sort(crossings.begin(), crossings.end());
        edges.clear();
        for (int16_t h : crossings) {       // two crossings at one place leave nothing
            if (!edges.empty() && edges.back() == h)
                edges.pop_back();
            else
                edges.push_back(h);
        }
        append_region_row(region, row, row + 1, edges);
    }
    return region;
}

Outline* recorded_outline()
{
    return recording ? &*recording : nullptr;
}

void mtb_open_region()
{
    // Drops a recording that is still open.
    recording.emplace();
}

void mtb_close_region(Region& out)
{
    out = recording ? region_inside(*recording, -32767, 32767) : Region();
    recording.reset();
}

}  // namespace canvora
