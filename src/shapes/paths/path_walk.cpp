/*
 * Walks shapes and their sub-paths, and derives from them flattened lines, bounds, directions,
 * edits and hit tests. Most of it rests on two walks: walk_shape recurses through the tree of
 * sub-paths, and walk_shape_path flattens one path into steps that remember their segment and t.
 * compute_shape_bounds first sets the bounds of every path from its line, then widens only the
 * outermost shape by its stroke. The functions that move, reverse or split points do not compute
 * bounds anew; offset_shape alone shifts the stored ones.
 */
#include "shapes/paths/path_walk.h"

#include "foundation/basics/fixed_math.h"
#include "selection/outlines/frisket_geometry.h"

#include <algorithm>
#include <cmath>

namespace canvora {

void walk_shape(Shape& shape, const std::function<void(Shape&)>& visit)
{
    visit(shape);
    for (Shape& sub_path : list_items<Shape>(shape.sub_paths))
        walk_shape(sub_path, visit);
}

void walk_shape(const Shape& shape, const std::function<void(const Shape&)>& visit)
{
    visit(shape);
    for (const Shape& sub_path : list_items<Shape>(shape.sub_paths))
        walk_shape(sub_path, visit);
}

static bool combine_by_rule(const Shape& path, bool even_odd, const std::function<bool(const Shape&)>& inside)
{
    // `inside` is called once for every path, a parent before its sub-paths, even when the result
    // is already settled.
    const bool own = inside(path);
    int holding = 0;
    for (const Shape& sub_path : list_items<Shape>(path.sub_paths))
        holding += combine_by_rule(sub_path, even_odd, inside);
    // Inside its own path, a point is painted unless an odd number of sub-paths hold it: one makes
    // a hole, two cancel out. Outside it, even-odd still counts parity, so two holding sub-paths
    // give false, while the nonzero rule paints if even one holds the point.
    return even_odd || own ? own != (holding % 2 == 1) : holding > 0;
}

bool walk_shape_by_fill_rule(const Shape& shape, const std::function<bool(const Shape&)>& inside)
{
    return combine_by_rule(shape, shape.flags & shape_even_odd, inside);
}

CurveSegment segment_of(const Shape& path, size_t index)
{
    const ControlPoint& from = path.points[index];
    // Both control points are stored with the point where the segment starts. The last segment
    // wraps around to the first anchor, so `index` must be below the number of points.
    return {from.anchor, from.control1, from.control2, path.points[(index + 1) % path.points.size()].anchor};
}

std::vector<PathStep> walk_shape_path(const Shape& path, Fixed flatness)
{
    if (path.points.empty())
        return {};
    static std::vector<CurvePoint> curve;
    std::vector<PathStep> steps = {{path.points[0].anchor}};
    steps.reserve(path.points.size() * 4 + 1);
    for (size_t i = 0; i < path.points.size(); ++i) {
        if (!has_segment(path.points[i]))
            continue;
        flatten_curve_segment(segment_of(path, i), flatness, curve);
        // The first point of each curve is skipped, as the step before it already stands there. A
        // closed path thus ends on its first anchor again, and a lone point without a segment
        // gives one step.
        for (size_t k = 1; k < curve.size(); ++k)
            steps.push_back({curve[k].at, int(i), curve[k].t});
    }
    return steps;
}

// Bounds

Rect round_outward(const FixedRect& rect)
{
    // A rectangle that took in no point has its minimum above its maximum.
    if (rect.min.x > rect.max.x)
        return {};
    // The shift rounds down and adding 0xFFFF first rounds up: -0.5 becomes -1 and 2.25 becomes 3.
    // The sum is made in 64 bits because it could overflow near the largest coordinate.
    return make_rect(rect.min.y >> 16, rect.min.x >> 16, (int64_t(rect.max.y) + 0xFFFF) >> 16,
                     (int64_t(rect.max.x) + 0xFFFF) >> 16);
}

static void compute_path_bounds(Shape& path)
{
    FixedRect bounds;
    for (const PathStep& step : walk_shape_path(path, fixed_one))
        fixed_rect_add_point(step.at, bounds);
    if (path.points.size() == 1)
        fixed_rect_add_point(path.points[0].control1, bounds);
    for (Shape& sub_path : list_items<Shape>(path.sub_paths)) {
        // Sub-paths come first, since their finished bounds are merged into those of the parent.
        compute_path_bounds(sub_path);
        fixed_rect_union_into(sub_path.fixed_bounds, bounds);
    }
    path.fixed_bounds = bounds;
    path.bounds = round_outward(bounds);
    path.point_count = int(path.points.size());
    drop_shape_caches(path);
}

namespace {
struct Direction {
    double x = 0, y = 0;
};
}  // namespace

// The unit vector towards the first of the points that is not `from`; zero if there is none.
static Direction direction_towards(FixedPoint from, std::initializer_list<FixedPoint> points)
{
    for (const FixedPoint to : points) {
        const double x = double(to.x) - from.x, y = double(to.y) - from.y, length = std::sqrt(x * x + y * y);
        if (length > 0)
            return {x / length, y / length};
    }
    return {};
}

static void add_miter_tips(const Shape& path, Fixed half_width, Fixed miter_limit, FixedRect& bounds)
{
    const size_t count = path.points.size();
    if (count < 2)
        return;
    // A closed path takes its first segment again, for the join at its start. Segments without length make no join.
    Direction in;
    for (size_t i = 0; i < (is_open(path) ? count - 1 : 2 * count); ++i) {
        const CurveSegment curve = segment_of(path, i % count);
        const Direction out = direction_towards(curve.start, {curve.control1, curve.control2, curve.end});
        if (out.x == 0 && out.y == 0)
            continue;
        if (const double cross = in.x * out.y - in.y * out.x; std::abs(cross) > 1e-9) {
            // u is minus the tangent of half the turn, and the sign of `reach` picks the outer
            // side. With a half width of 5, a turn from (1, 0) to (0, 1) has u = -1 and its tip at
            // (5, -5) from the anchor. The limit test must match that of add_join in the stroke
            // outliner, or painted tips would fall outside the bounds.
            const double u = (in.x * out.x + in.y * out.y - 1) / cross, reach = u > 0 ? half_width : -half_width;
            if (real_to_fixed(std::sqrt(u * u + 1)) <= miter_limit)
                fixed_rect_add_point({fixed_add(curve.start.x, std::llround(reach * (u * in.x - in.y))),
                                      fixed_add(curve.start.y, std::llround(reach * (in.x + u * in.y)))}, bounds);
        }
        // The first segment with a length has now been met again and the join at the start is
        // done.
        if (i >= count)
            break;
        const Direction back = direction_towards(curve.end, {curve.control2, curve.control1, curve.start});
        in = {-back.x, -back.y};
    }
}

void compute_shape_bounds(Shape& shape)
{
    compute_path_bounds(shape);
    FixedRect& bounds = shape.fixed_bounds;
    if (!(shape.flags & shape_stroked) || bounds == FixedRect{})
        return;
    bool has_ends = false;
    walk_shape(shape, [&](Shape& path) { has_ends |= is_open(path); });
    // The corner of a square cap lies 1.41 half widths from the end, and this margin allows 1.5: a
    // stroke of 8 gets 4 + 2 = 6 for a corner at 5.66.
    const Fixed margin = shape.stroke_width / 2 + (has_ends && shape.cap == LineCap::square ? shape.stroke_width / 4 : 0);
    bounds = {{fixed_add(bounds.min.x, -margin), fixed_add(bounds.min.y, -margin)},
              {fixed_add(bounds.max.x, margin), fixed_add(bounds.max.y, margin)}};
    if (shape.join == LineJoin::miter)
        walk_shape(shape, [&](Shape& path) { add_miter_tips(path, shape.stroke_width / 2, shape.miter_limit, bounds); });
    // `bounds` refers to shape.fixed_bounds, so the pixel bounds must be taken again after it has
    // grown.
    shape.bounds = round_outward(bounds);
}

FixedRect segment_control_bounds(const CurveSegment& segment)
{
    // A cubic curve stays within the hull of its four points, so this box holds it without
    // flattening, though often with room to spare.
    FixedRect bounds;
    for (const FixedPoint point : {segment.start, segment.control1, segment.control2, segment.end})
        fixed_rect_add_point(point, bounds);
    return bounds;
}

FixedRect control_points_bounds(const Shape& shape)
{
    FixedRect bounds;
    walk_shape(shape, [&](const Shape& path) {
        for (const ControlPoint& point : path.points) {
            fixed_rect_add_point(point.anchor, bounds);
            fixed_rect_add_point(point.control1, bounds);
            // No segment leaves the last point of an open path, so its control2 shapes nothing.
            if (!is_open(path) || &point != &path.points.back())
                fixed_rect_add_point(point.control2, bounds);
        }
    });
    return bounds;
}

// Changes

void for_each_shape_point(Shape& shape, const PointMapping& map)
{
    // Only the points change here. Bounds and caches are left to the caller, as offset_shape
    // shows.
    walk_shape(shape, [&](Shape& path) {
        for (ControlPoint& point : path.points) {
            map(point.anchor);
            map(point.control1);
            map(point.control2);
        }
    });
}

void offset_shape(Shape& shape, FixedPoint offset)
{
    const auto move = [&](FixedPoint& point) { point = {fixed_add(point.x, offset.x), fixed_add(point.y, offset.y)}; };
    for_each_shape_point(shape, move);
    walk_shape(shape, [&](Shape& path) {
        // Empty bounds must stay as they are to be recognized as empty.
        if (path.fixed_bounds == FixedRect{})
            return;
        move(path.fixed_bounds.min);
        move(path.fixed_bounds.max);
        // The pixel bounds of the outermost shape are not touched here, only those of its
        // sub-paths.
        if (&path != &shape)
            path.bounds = round_outward(path.fixed_bounds);
    });
    drop_shape_caches(shape);
}

void reverse_shape_points(Shape& path)
{
    constexpr uint32_t of_segment = segment_kind | handles_shown;
    const std::vector<ControlPoint> old = path.points;
    const size_t count = old.size();
    for (size_t i = 0; count >= 2 && i < count; ++i) {
        // Segment data sits with the start point, and reversing makes the old end the start, so it
        // comes from one point earlier. With 4 points, new point 0 is old 3 with the segment data
        // of old 2, and new point 3 is old 0 with those of old 3, the closing segment.
        const ControlPoint& segment = old[(2 * count - 2 - i) % count];
        ControlPoint& point = path.points[i] = old[count - 1 - i];
        point.flags = (point.flags & ~of_segment) | (segment.flags & of_segment);
        point.control1 = segment.control2;
        point.control2 = segment.control1;
    }
}

int path_direction(const Shape& path)
{
    const std::vector<PathStep> steps = walk_shape_path(path, 4 * fixed_one);
    double sum = 0;
    for (size_t i = 1; i < steps.size(); ++i) {
        const FixedPoint from = steps[i - 1].at, to = steps[i].at;
        // Twice the signed area, with y measured from the first point to keep the products small.
        // Going (0, 0), (4, 0), (4, 3), (0, 3) and back gives -24 and so direction 1, which is
        // clockwise with y running down. No area also gives 1.
        sum += (double(to.y) + from.y - 2.0 * steps[0].at.y) * (double(to.x) - from.x);
    }
    return sum <= 0;
}

void set_shape_direction(Shape& shape, int direction)
{
    if (is_open(shape))
        return;
    if (path_direction(shape) != direction)
        reverse_shape_points(shape);
    // Directions alternate with depth, so that a hole runs against the path around it. An open
    // path returns above, and its sub-paths keep their directions too.
    for (Shape& sub_path : list_items<Shape>(shape.sub_paths))
        set_shape_direction(sub_path, 1 - direction);
}

// The control points and the new anchor along one axis, from the start of the segment to its end.
static std::array<Fixed, 5> split_coordinates(int64_t b0, int64_t b1, int64_t b2, int64_t b3, int64_t t, bool straight)
{
    const auto times = [](int64_t a, int64_t b) { return (a * b + 0x8000) >> 16; };
    const auto fit = [](int64_t value) { return fixed_add(0, value); };
    if (straight) {
        // With both handles on their anchors the curve would move slowly near its ends; here t is
        // taken along the line instead. From 0 to 12 at t = 1/4 the anchor is 3, not 1.875, and
        // the result is 0, 1.5, 3, 7.5, 12.
        const int64_t anchor = b0 + times(b3 - b0, t);
        return {fit(b0), fit((b0 + anchor) / 2), fit(anchor), fit((anchor + b3) / 2), fit(b3)};
    }
    // The curve as b0 + a1 t + a2 t^2 + a3 t^3, in 64 bits so that the products fit. For 0, 8, 16,
    // 8 at t = 1/2 the terms are 12, 0 and -2, the anchor is 10 and the slope 12, which gives 4,
    // 8, 10, 12, 12.
    const int64_t a1 = 3 * (b1 - b0), a2 = 3 * (b2 + b0 - 2 * b1), a3 = b3 + 3 * b1 - 3 * b2 - b0, rest = fixed_one - t;
    const int64_t linear = times(a1, t), square = times(times(a2, t), t), cube = times(times(times(a3, t), t), t);
    const int64_t anchor = cube + square + linear + b0, slope = 3 * times(times(a3, t), t) + 2 * times(a2, t) + a1;
    return {fit(b0 + linear / 3), fit(b0 + (square + 2 * linear) / 3), fit(anchor), fit(anchor + times(slope, rest) / 3),
            fit(b3 - times(b3 - b2, rest))};
}

bool split_shape_segment(Shape& path, size_t index, Fixed t)
{
    if (path.points.size() >= max_shape_points)
        return false;
    const auto [b0, b1, b2, b3] = segment_of(path, index);
    // Decided once for the whole points, as both axes must be split in the same way.
    const bool straight = b1 == b0 && b2 == b3;
    t = std::clamp(t, 0, fixed_one);
    const auto x = split_coordinates(b0.x, b1.x, b2.x, b3.x, t, straight);
    const auto y = split_coordinates(b0.y, b1.y, b2.y, b3.y, t, straight);
    path.points[index].control1 = {x[0], y[0]};
    path.points[index].control2 = {x[1], y[1]};
    // The segment was copied before this, since inserting moves the points. The new point starts
    // the second half, and point_count is not updated here.
    path.points.insert(path.points.begin() + ptrdiff_t(index) + 1, {cubic_segment, {x[2], y[2]}, {x[3], y[3]}, {x[4], y[4]}});
    return true;
}

// Hits

static bool path_contains_point(FixedPoint point, const Shape& path, bool even_odd)
{
    const std::vector<PathStep> steps = walk_shape_path(path, fixed_one);
    int sum = 0;
    // The edge from the last step to the first closes an open path, which is thus tested as if it
    // were closed.
    for (size_t i = 0; i < steps.size(); ++i)
        sum += edge_crossing(point, steps[(i + 1) % steps.size()].at, steps[i].at);
    return even_odd ? sum % 2 != 0 : sum != 0;
}

bool shape_contains_point(FixedPoint point, const Shape& shape)
{
    // Sub-paths only take away here, each by its own even-odd flag, and a hole within a hole is
    // inside again. By the fill rule, a sub-path outside its parent can add area as well.
    return path_contains_point(point, shape, shape.flags & shape_even_odd) &&
           std::ranges::none_of(list_items<Shape>(shape.sub_paths),
                                [&](const Shape& hole) { return shape_contains_point(point, hole); });
}

bool shape_contains_point_by_rule(FixedPoint point, const Shape& shape)
{
    // The flag of the outermost shape holds for all its sub-paths.
    const bool even_odd = shape.flags & shape_even_odd;
    return walk_shape_by_fill_rule(shape, [&](const Shape& path) { return path_contains_point(point, path, even_odd); });
}

}  // namespace canvora
