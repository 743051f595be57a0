#include "shapes/objects/blend_steps.h"

#include "foundation/basics/fixed_math.h"
#include "picture/document/object_list.h"
#include "picture/pixels/color_math.h"
#include "shapes/paths/shape_changes.h"

#include <algorithm>
#include <cmath>

namespace canvora {

constexpr Fixed measuring_flatness = fixed_one / 16;

static const ListLink& parts_of(const Cruiser& object)
{
    return object.kind == ObjectKind::shape ? static_cast<const Shape&>(object).sub_paths
        : static_cast<const Group&>(object).objects;
}

bool same_blend_structure(const Cruiser& a, const Cruiser& b, bool same_point_counts)
{
    if (a.kind != b.kind || (a.kind != ObjectKind::shape && a.kind != ObjectKind::group))
        return false;
    if (a.kind == ObjectKind::shape) {
        const Shape &one = static_cast<const Shape&>(a), &other = static_cast<const Shape&>(b);
        if (is_open(one) != is_open(other) || (same_point_counts && one.points.size() != other.points.size()))
            return false;
    }
    return std::ranges::equal(list_items<Cruiser>(parts_of(a)), list_items<Cruiser>(parts_of(b)),
                              [&](const Cruiser& x, const Cruiser& y) { return same_blend_structure(x, y, same_point_counts); });
}

// Of all its shapes and their sub-paths. Objects of the same structure list theirs in the same order.
static std::vector<Shape*> paths_of(Cruiser& object)
{
    std::vector<Shape*> paths;
    for_each_shape_in(object, [&](Shape& shape) { walk_shape(shape, [&](Shape& path) { paths.push_back(&path); }); });
    return paths;
}

// Matching the points

static void align_shape_start(Shape& path)
{
    if (is_open(path) || path.points.size() < 2)
        return;
    const size_t count = path.points.size();
    const PathStep lowest = std::ranges::max(walk_shape_path(path, measuring_flatness), {},
                                             [](const PathStep& step) { return step.at.y; });
    size_t segment = size_t(lowest.segment + (lowest.t == fixed_one)) % count;
    Fixed t = lowest.t % fixed_one;
    const auto is_level = [&](size_t index) {
        const CurveSegment curve = segment_of(path, index);
        return curve.control1 == curve.start && curve.control2 == curve.end && curve.start.y == curve.end.y;
    };
    if (const size_t before = (segment + count - 1) % count; t == 0 && (is_level(segment) || is_level(before))) {
        segment = is_level(segment) ? segment : before;
        t = fixed_one / 2;
    }
    const bool at_next = t > fixed_one - 256 || (t > 256 && split_shape_segment(path, segment, t));
    std::ranges::rotate(path.points, path.points.begin() + ptrdiff_t((segment + at_next) % path.points.size()));
}

// How far along the path each of its segments ends, from 0 to 1.
static std::vector<double> segment_ends(const Shape& path)
{
    std::vector<double> ends(path.points.size() - is_open(path));
    std::vector<CurvePoint> curve;
    double length = 0;
    for (size_t i = 0; i < ends.size(); ++i) {
        flatten_curve_segment(segment_of(path, i), measuring_flatness, curve);
        for (size_t k = 1; k < curve.size(); ++k)
            length += std::hypot(double(curve[k].at.x) - curve[k - 1].at.x, double(curve[k].at.y) - curve[k - 1].at.y);
        ends[i] = length;
    }
    for (size_t i = 0; i < ends.size(); ++i)
        ends[i] = length > 0 ? ends[i] / length : double(i + 1) / double(ends.size());
    return ends;
}

// Splits segments until both paths have equally many points. False when one would get too many.
static bool match_arc_lengths(Shape& one, Shape& other)
{
    if (one.points.size() < 2 || other.points.size() < 2) {       // a path that is a dot repeats it
        Shape &dot = one.points.size() < other.points.size() ? one : other, &longer = &dot == &one ? other : one;
        const FixedPoint at = dot.points.empty() ? FixedPoint{} : dot.points[0].anchor;
        dot.points = longer.points;
        for (ControlPoint& point : dot.points)
            point.anchor = point.control1 = point.control2 = at;
        return true;
    }
    struct Side {
        Shape& path;
        std::vector<double> ends;
        size_t next = 0;            // in `ends`
        double start = 0;           // of the segment at hand

        double end() const { return ends[next]; }
        bool is_final() const { return next + 1 == ends.size(); }
    } p{one, segment_ends(one)}, q{other, segment_ends(other)};
    for (size_t segment = 0; !p.is_final() || !q.is_final(); ++segment) {
        if (!p.is_final() && !q.is_final() && std::abs(p.end() - q.end()) <= 0.01) {
            p.start = p.ends[p.next++];
            q.start = q.ends[q.next++];
            continue;
        }
        Side &shorter = !p.is_final() && (q.is_final() || p.end() < q.end()) ? p : q, &longer = &shorter == &p ? q : p;
        const double length = longer.end() - longer.start;
        const Fixed t = length > 0 ? real_to_fixed((shorter.end() - longer.start) / length) : 0;
        if (!split_shape_segment(longer.path, segment, std::max(t, 256)))
            return false;
        p.start = q.start = shorter.ends[shorter.next++];
    }
    return true;
}

// A part that only one of them paints grows out of nothing in the other.
static void lend_paint(const Shape& from, Shape& to)
{
    if (from.flags & ~to.flags & shape_stroked) {
        to.stroke_width = 0;
        to.stroke_color = from.stroke_color;
    }
    if (from.flags & ~to.flags & shape_filled) {
        to.fill_opacity = 0;
        to.fill_color = from.fill_color;
    }
    to.flags |= from.flags & (shape_stroked | shape_filled);
}

// The steps

static Fixed blend_ramp(double x, const BlendSettings& settings)
{
    if (const double p = settings.perspective; p != 1)
        x = std::log((p - 1) * x + 1) / std::log(p);
    switch (settings.ramp) {
    case BlendRamp::ease_in: return real_to_fixed(x * x);
    case BlendRamp::ease_out: return real_to_fixed(1 - (1 - x) * (1 - x));
    case BlendRamp::ease_in_and_out: return real_to_fixed(x * x * (3 - 2 * x));
    default: return real_to_fixed(x);
    }
}

static Fixed interpolate(Fixed a, Fixed b, Fixed t) { return fixed_add(mtb_fixed_mul(a, fixed_one - t), mtb_fixed_mul(b, t)); }

static uint32_t interpolate_blend_color(uint32_t a, uint32_t b, Fixed t, BlendColors colors)
{
    const auto channel = [t](int from, int to) { return uint32_t(from + ((t * (to - from) + 0x8000) >> 16)) & 0xFF; };
    const auto byte = [&](int shift) { return channel(a >> shift & 0xFF, b >> shift & 0xFF) << shift; };
    if (colors == BlendColors::rgb)
        return byte(16) | byte(8) | byte(0);
    a = rgb_to_hls(a);
    b = rgb_to_hls(b);
    const int from = int(a >> 24), to = int(b >> 24);
    const int turn = colors == BlendColors::hue_increasing ? (from > to ? 256 : 0) : (from < to ? -256 : 0);
    return hls_to_rgb(channel(from, to + turn) << 24 | byte(16) | byte(8)) & 0xFFFFFF;
}

// Points and width move by `weight`, colors and opacities by `linear`.
static void blend_object_step(Shape& path, const Shape& to, Fixed weight, Fixed linear, BlendColors colors)
{
    const auto opacity = [&](uint16_t a, uint16_t b) { return uint16_t(std::min(interpolate(a, b, linear), 0xFFFF)); };
    path.fill_color = interpolate_blend_color(path.fill_color, to.fill_color, linear, colors);
    path.stroke_color = interpolate_blend_color(path.stroke_color, to.stroke_color, linear, colors);
    path.stroke_width = interpolate(path.stroke_width, to.stroke_width, weight);
    path.fill_opacity = opacity(path.fill_opacity, to.fill_opacity);
    path.stroke_opacity = opacity(path.stroke_opacity, to.stroke_opacity);
    for (size_t i = 0; i < path.points.size(); ++i) {
        for (const auto part : {&ControlPoint::anchor, &ControlPoint::control1, &ControlPoint::control2}) {
            const FixedPoint a = path.points[i].*part, b = to.points[i].*part;
            path.points[i].*part = {interpolate(a.x, b.x, weight), interpolate(a.y, b.y, weight)};
        }
    }
}

Owned<Group> blend_two_objects(const Cruiser& from, const Cruiser& to, const BlendSettings& settings)
{
    const Owned<Cruiser> first = duplicate_cruiser(from), last = duplicate_cruiser(to);
    const std::vector<Shape*> starts = paths_of(*first), ends = paths_of(*last);
    for (size_t i = 0; i < starts.size(); ++i) {
        if (settings.arc_length && settings.align_starts) {
            align_shape_start(*starts[i]);
            align_shape_start(*ends[i]);
        }
        if (settings.arc_length && !match_arc_lengths(*starts[i], *ends[i]))
            return nullptr;
        lend_paint(*starts[i], *ends[i]);
        lend_paint(*ends[i], *starts[i]);
    }
    Owned<Group> group(new Group);
    for (int step = 1; step <= settings.count; ++step) {
        const double x = double(step) / (settings.count + 1);
        Owned<Cruiser> copy = duplicate_cruiser(*first);
        const std::vector<Shape*> paths = paths_of(*copy);
        for (size_t i = 0; i < paths.size(); ++i)
            blend_object_step(*paths[i], *ends[i], blend_ramp(x, settings), real_to_fixed(x), settings.colors);
        for_each_shape_in(*copy, compute_shape_bounds);
        append_object(*group, std::move(copy));
    }
    compute_group_bounds(*group);
    return group;
}

}  // namespace canvora
