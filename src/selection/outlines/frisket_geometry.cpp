#include "selection/outlines/frisket_geometry.h"

#include "foundation/basics/curves.h"
#include "foundation/basics/fixed_math.h"
#include "selection/outlines/frisket_tree.h"

#include <algorithm>

namespace canvora {

constexpr Fixed frisket_flatness = fixed_one / 4;

std::vector<PathPoint> rectangle_path(const FixedRect& rect)
{
    const FixedPoint corners[] = {rect.min, {rect.min.x, rect.max.y}, rect.max, {rect.max.x, rect.min.y}};
    std::vector<PathPoint> path;
    for (size_t i = 0; i < 4; ++i)
        path.push_back({corner_path_point, corners[i], corners[i], corners[(i + 1) % 4]});
    return path;
}

std::vector<PathPoint> oval_path(const FixedRect& rect)
{
    // Control points lie this far from the middle of a side towards its corner.
    constexpr Fixed reach = 36162;
    const auto towards = [](Fixed corner, Fixed middle) {
        return fixed_add(mtb_fixed_mul(reach, corner), mtb_fixed_mul(fixed_one - reach, middle));
    };
    const auto [left, top] = rect.min;
    const auto [right, bottom] = rect.max;
    const Fixed x = Fixed((int64_t(left) + right) / 2), y = Fixed((int64_t(top) + bottom) / 2);
    return {
        {smooth_path_point, {x, bottom}, {towards(right, x), bottom}, {right, towards(bottom, y)}},
        {smooth_path_point, {right, y}, {right, towards(top, y)}, {towards(right, x), top}},
        {smooth_path_point, {x, top}, {towards(left, x), top}, {left, towards(top, y)}},
        {smooth_path_point, {left, y}, {left, towards(bottom, y)}, {towards(left, x), bottom}},
    };
}

Frisket frisket_from_path(std::vector<PathPoint> closed_path)
{
    Frisket frisket;
    frisket.flags = frisket_path_closed | frisket_active | frisket_selected | frisket_winding;
    frisket.path = std::move(closed_path);
    frisket.name = new_frisket_name();
    flatten_frisket(frisket);
    update_frisket_bounds(frisket);
    return frisket;
}

static std::vector<FixedPoint> flatten_path(const std::vector<PathPoint>& path)
{
    std::vector<FixedPoint> polygon = {path.front().anchor};
    std::vector<CurvePoint> points;
    for (size_t i = 0; i < path.size(); ++i) {
        const PathPoint& from = path[i];
        flatten_curve_segment({from.anchor, from.control1, from.control2, path[(i + 1) % path.size()].anchor},
                              frisket_flatness, points);
        for (size_t k = 1; k < points.size(); ++k)
            polygon.push_back(points[k].at);
    }
    return polygon;
}

void flatten_frisket(Frisket& frisket)
{
    if (!frisket.path.empty()) {
        frisket.polygon = flatten_path(frisket.path);
        frisket.flags &= ~(frisket_excluded | frisket_polygon_stale);
    }
    for (Frisket& child : frisket.children)
        flatten_frisket(child);
}

int frisket_orientation(const Frisket& frisket)
{
    const std::vector<FixedPoint>& p = frisket.polygon;
    double sum = 0;
    for (size_t i = 0; i + 1 < p.size(); ++i)
        sum += (double(p[i].y) + p[i + 1].y - 2.0 * p[0].y) * (double(p[i + 1].x) - p[i].x);
    return sum >= 0;
}

void reverse_frisket_points(Frisket& frisket)
{
    std::ranges::reverse(frisket.polygon);
    const size_t count = frisket.path.size();
    if (count == 0)
        return;
    const std::vector<PathPoint> old = frisket.path;
    for (size_t i = 0; i < count; ++i) {
        const PathPoint &point = old[(count - i) % count], &segment = old[count - i - 1];
        frisket.path[i] = {point.flags, point.anchor, segment.control2, segment.control1};
    }
    frisket.polygon = flatten_path(frisket.path);
}

void alternate_frisket_orientation(Frisket& frisket, int orientation)
{
    if (frisket_orientation(frisket) != orientation)
        reverse_frisket_points(frisket);
    for (Frisket& child : frisket.children)
        alternate_frisket_orientation(child, frisket.group ? orientation : 1 - orientation);
}

int edge_crossing(FixedPoint point, FixedPoint b, FixedPoint a)
{
    const FixedPoint top = a.y < b.y ? a : b, bottom = a.y < b.y ? b : a;
    if (point.y <= top.y || point.y > bottom.y)
        return 0;
    // Differences have 33 bits, so their products need more than 64.
    const __int128 cross = __int128(int64_t(point.x) - bottom.x) * (int64_t(top.y) - bottom.y) -
                           __int128(int64_t(point.y) - bottom.y) * (int64_t(top.x) - bottom.x);
    return cross <= 0 ? 0 : b.y < a.y ? 1 : -1;
}

static bool point_in_polygon(FixedPoint point, const std::vector<FixedPoint>& polygon)
{
    bool inside = false;
    for (size_t i = 0; i + 1 < polygon.size(); ++i)
        inside ^= edge_crossing(point, polygon[i + 1], polygon[i]) != 0;
    return inside;
}

static bool point_in_path_frisket(const Frisket& frisket, FixedPoint point)
{
    return frisket.flags & frisket_path_closed && !frisket.path.empty() &&
           point_in_polygon(point, flatten_path(frisket.path));
}

bool point_in_frisket(FixedPoint point, const Frisket& frisket)
{
    if (frisket.flags & frisket_never_hit)
        return false;
    const auto in_child = [&] {
        return std::ranges::any_of(frisket.children, [&](const Frisket& child) { return point_in_frisket(point, child); });
    };
    if (frisket.group)
        return in_child();
    const bool stale = frisket.flags & frisket_polygon_stale;
    return (stale ? point_in_path_frisket(frisket, point) : point_in_polygon(point, frisket.polygon)) && !in_child();
}

Frisket* find_active_frisket_at_point(FixedPoint point, FrisketList& friskets)
{
    Frisket* found = nullptr;
    for_each_outline(friskets, [&](Frisket& outline) {
        if (!found && outline.flags & frisket_active && point_in_frisket(point, outline))
            found = &outline;
    });
    return found;
}

bool is_plain_rectangle(const FrisketList& friskets)
{
    if (friskets.size() != 1)
        return false;
    const Frisket& frisket = friskets.front();
    const std::vector<FixedPoint>& p = frisket.polygon;
    constexpr uint16_t flags = frisket_active | frisket_inverted | frisket_excluded | frisket_polygon_stale;
    if ((frisket.flags & flags) != frisket_active || frisket.feather > 0 || !frisket.children.empty() || p.size() != 5)
        return false;
    const auto other_corners_are = [&](FixedPoint a, FixedPoint b) {
        return a == FixedPoint{p[0].x, p[2].y} && b == FixedPoint{p[2].x, p[0].y};
    };
    const bool whole_pixels = ((p[0].x | p[0].y | p[2].x | p[2].y) & (fixed_one - 1)) == 0;
    return whole_pixels && (other_corners_are(p[1], p[3]) || other_corners_are(p[3], p[1]));
}

static void transform_points(Frisket& frisket, const PointTransform& transform)
{
    for (PathPoint& point : frisket.path) {
        for (FixedPoint* part : {&point.anchor, &point.control1, &point.control2})
            transform(*part);
    }
    if (frisket.path.empty())
        std::ranges::for_each(frisket.polygon, transform);
    else
        frisket.polygon = flatten_path(frisket.path);
    for (Frisket& child : frisket.children)
        transform_points(child, transform);
}

void for_each_frisket_point(Frisket& frisket, const PointTransform& transform)
{
    transform_points(frisket, transform);
    update_frisket_bounds(frisket);
}

void offset_frisket(Frisket& frisket, Fixed dx, Fixed dy)
{
    for_each_frisket_point(frisket, [&](FixedPoint& point) { point = {fixed_add(point.x, dx), fixed_add(point.y, dy)}; });
}

void offset_active_friskets(FrisketList& friskets, FixedPoint offset)
{
    for (Frisket& frisket : friskets) {
        if (frisket.group) {
            offset_active_friskets(frisket.children, offset);
            frisket.bounds = union_frisket_bounds(frisket.children);
        } else if (frisket.flags & frisket_active) {
            offset_frisket(frisket, offset.x, offset.y);
        }
    }
}

void map_frisket_list_points(FrisketList& friskets, const FrisketMatrix& m)
{
    for (Frisket& frisket : friskets) {
        for_each_frisket_point(frisket, [&](FixedPoint& point) {
            const Fixed x = fixed_add(point.x, -int64_t(m.center.x)), y = fixed_add(point.y, -int64_t(m.center.y));
            point = {fixed_add(m.translation.x, int64_t(mtb_fixed_mul(x, m.xx)) + mtb_fixed_mul(y, m.xy)),
                     fixed_add(m.translation.y, int64_t(mtb_fixed_mul(x, m.yx)) + mtb_fixed_mul(y, m.yy))};
        });
    }
}

void update_frisket_list_bounds(FrisketList& friskets)
{
    for (Frisket& frisket : friskets)
        update_frisket_bounds(frisket);
}

FixedRect union_frisket_bounds(const FrisketList& friskets)
{
    FixedRect bounds;
    for (const Frisket& frisket : friskets) {
        if (frisket.group)
            fixed_rect_union_into(union_frisket_bounds(frisket.children), bounds);
        else if (frisket.flags & frisket_active)
            fixed_rect_union_into(frisket.bounds, bounds);
    }
    return bounds;
}

}  // namespace canvora
