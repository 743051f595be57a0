/*
 * Works on trees of outlines by recursion: their bounds, their feather and a search for flags.
 */
#include "picture/document/frisket.h"

#include <algorithm>

namespace canvora {

bool update_frisket_bounds(Frisket& frisket)
{
    frisket.bounds = {};
    for (const FixedPoint& point : frisket.polygon)
        fixed_rect_add_point(point, frisket.bounds);
    for (size_t i = 0; i < frisket.path.size(); ++i) {
        const PathPoint& point = frisket.path[i];
        fixed_rect_add_point(point.anchor, frisket.bounds);
        // The control points of the last one belong to the segment that closes the path.
        if (i + 1 < frisket.path.size() || frisket.flags & frisket_path_closed) {
            // A curve stays within the hull of its anchors and control points, so these bounds
            // enclose it but may be larger than the curve.
            fixed_rect_add_point(point.control1, frisket.bounds);
            fixed_rect_add_point(point.control2, frisket.bounds);
        }
    }
    for (Frisket& child : frisket.children) {
        // A child without points is left out, as its bounds mean nothing.
        if (!update_frisket_bounds(child))
            fixed_rect_union_into(child.bounds, frisket.bounds);
    }
    return frisket.bounds == FixedRect{};
}

void set_feather(FrisketList& friskets, Fixed feather)
{
    for (Frisket& frisket : friskets) {
        frisket.feather = feather;
        set_feather(frisket.children, feather);
    }
}

bool any_frisket_has(const FrisketList& friskets, FrisketFlag flag)
{
    return std::any_of(friskets.begin(), friskets.end(), [flag](const Frisket& frisket) {
        // Only groups are searched further. Holes are children too, but their flags don't count
        // here.
        return frisket.flags & flag || (frisket.group && any_frisket_has(frisket.children, flag));
    });
}

}  // namespace canvora
