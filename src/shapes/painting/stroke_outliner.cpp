/*
 * Turns the stroke of a shape into polygons, and uses them for hit tests and for a frisket.
 * outline_path flattens a path to a line without repeated points and walks it piece by piece,
 * while add_join and add_cap append the edges to the two sides of an Outliner. At the end one side
 * is reversed, so that the two make one polygon around an open path or two opposite rings along a
 * closed one. Geometry is worked out in doubles and rounded to fixed point when a point is stored.
 */
#include "shapes/painting/stroke_outliner.h"

#include "foundation/basics/fixed_math.h"
#include "selection/outlines/frisket_geometry.h"
#include "shapes/paths/path_walk.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace canvora {

namespace {

constexpr double pi = std::numbers::pi;

// In 1/65,536 pixels.
struct Offset {
    double x = 0, y = 0;
    Offset operator-() const { return {-x, -y}; }
};

struct Piece {
    Offset along;               // its direction, as long as half the stroke is wide
    double length = 0;

    // A quarter turn from x towards y: (5, 0) gives (0, 5), which is below the path as y runs
    // down.
    Offset normal() const { return {-along.y, along.x}; }
};

struct Outliner {
    const Shape& style;
    double half_width;
    double arc_step;            // radians
    Polygon sides[2] = {};      // side 1 lies where the normals point
};

FixedPoint moved(FixedPoint point, Offset by)
{
    return {fixed_add(point.x, int64_t(std::floor(by.x + 0.5))), fixed_add(point.y, int64_t(std::floor(by.y + 0.5)))};
}

Piece piece_between(const Outliner& outliner, FixedPoint from, FixedPoint to)
{
    // The points must differ, or this divides by zero; outline_path drops repeated points for that
    // reason.
    const double x = double(to.x) - from.x, y = double(to.y) - from.y, length = std::sqrt(x * x + y * y);
    return {{outliner.half_width * x / length, outliner.half_width * y / length}, length};
}

void add_arc(const Outliner& outliner, Polygon& side, FixedPoint center, Offset from, Offset to, double sweep)
{
    side.push_back(moved(center, from));
    // Both ends are stored as given and only the points between come from repeated turning, so its
    // rounding errors leave no gap. Half a circle in steps of pi / 4 has a count of 4, which makes
    // three points between and five in all.
    if (const int count = int(std::abs(sweep) / outliner.arc_step + 0.5); count > 1) {
        const double cosine = std::cos(sweep / count), sine = std::sin(sweep / count);
        for (int i = 1; i < count; ++i) {
            from = {from.x * cosine - from.y * sine, from.x * sine + from.y * cosine};
            side.push_back(moved(center, from));
        }
    }
    side.push_back(moved(center, to));
}

// The pieces of a flattened curve go on smoothly; only anchors have joins of the shape's style.
void add_join(Outliner& outliner, FixedPoint at, const Piece& before, const Piece& after, bool is_corner)
{
    const double square = outliner.half_width * outliner.half_width;
    // Sine and cosine of the turn, since both vectors are half_width long. A positive sine turns
    // towards the normals and puts side 1 inside: from (5, 0) to (0, 5) cross is 1 and dot is 0.
    const double cross = (after.along.y * before.along.x - after.along.x * before.along.y) / square;
    const double dot = (after.along.x * before.along.x + after.along.y * before.along.y) / square;
    const bool parallel = std::abs(cross) < 1e-9;
    if (parallel && dot > 0) {
        outliner.sides[1].push_back(moved(at, after.normal()));
        outliner.sides[0].push_back(moved(at, -after.normal()));
        return;
    }
    const bool side_1_inside = parallel || cross > 0;
    Polygon &inner = outliner.sides[side_1_inside], &outer = outliner.sides[!side_1_inside];
    const auto inward = [&](Offset offset) { return side_1_inside ? offset : -offset; };
    const Offset old_normal = inward(before.normal()), new_normal = inward(after.normal());
    // In that right turn u is -1 and the miter (-5, 5): as far back along the piece as inward. The
    // outer tip is its opposite, (5, -5). A path that turns straight back has no such point, so u
    // is made huge instead of dividing by zero.
    const double u = parallel ? -1e9 : (dot - 1) / cross;       // minus the tangent of half the turn
    const Offset miter = inward({u * before.along.x - before.along.y, before.along.x + u * before.along.y});

    // In a sharp turn the inner edges would meet beyond the end of a piece.
    if (std::abs(u) * outliner.half_width > std::min(before.length, after.length))
        inner.insert(inner.end(), {moved(at, old_normal), at, moved(at, new_normal)});
    else
        inner.push_back(moved(at, miter));

    const Shape& style = outliner.style;
    // Smooth points that turn less than one arc step get a miter without a limit, sharper ones an
    // arc. At corners the miter's length over the stroke width, sqrt(u * u + 1) or about 1.41 for
    // a right angle, must be within miter_limit; otherwise two points cut the corner off.
    const bool turns_gently = dot > std::cos(outliner.arc_step);
    const LineJoin join = is_corner ? style.join : turns_gently ? LineJoin::miter : LineJoin::round;
    if (join == LineJoin::round)
        add_arc(outliner, outer, at, -old_normal, -new_normal, parallel ? pi : std::atan2(cross, dot));
    else if (join == LineJoin::miter && !parallel && (!is_corner || real_to_fixed(std::sqrt(u * u + 1)) <= style.miter_limit))
        outer.push_back(moved(at, -miter));
    else
        outer.insert(outer.end(), {moved(at, -old_normal), moved(at, -new_normal)});
}

// Side 1 goes around the end, from one edge of the stroke to the other. `outward` points away from the path.
void add_cap(Outliner& outliner, FixedPoint at, Offset outward)
{
    // `normal` is a quarter turn ahead of `outward`, so a sweep of -pi passes through `outward`;
    // +pi would bulge back over the path.
    const Offset normal = {-outward.y, outward.x};
    Polygon& side = outliner.sides[1];
    if (outliner.style.cap == LineCap::square)
        at = moved(at, outward);
    if (outliner.style.cap == LineCap::round)
        add_arc(outliner, side, at, normal, -normal, -pi);
    else
        side.insert(side.end(), {moved(at, normal), moved(at, -normal)});
}

// A curve that goes on through an anchor in the same direction has no corner there.
bool turns_at(const Shape& path, size_t index)
{
    const size_t count = path.points.size();
    const CurveSegment in = segment_of(path, (index + count - 1) % count), out = segment_of(path, index);
    // A control point on the anchor itself gives no direction, so the next one along the curve is
    // taken.
    const FixedPoint from = in.control2 != in.end ? in.control2 : in.control1 != in.end ? in.control1 : in.start;
    const FixedPoint to = out.control1 != out.start ? out.control1 : out.control2 != out.start ? out.control2 : out.end;
    const double x = double(out.start.x) - from.x, y = double(out.start.y) - from.y;
    const double next_x = double(to.x) - out.start.x, next_y = double(to.y) - out.start.y;
    constexpr double smallest_turn = 0.02;      // radians
    return std::abs(std::atan2(x * next_y - y * next_x, x * next_x + y * next_y)) > smallest_turn;
}

void outline_path(Outliner outliner, const Shape& path, Fixed flatness, std::vector<Polygon>& polygons)
{
    Polygon line;
    std::vector<bool> corners;
    for (const PathStep& step : walk_shape_path(path, flatness)) {
        // A step with t at fixed_one ends its segment and so lies on the next anchor; for the last
        // segment of a closed path that is point 0.
        const bool is_corner = (line.empty() || step.t == fixed_one) &&
                               turns_at(path, line.empty() ? 0 : size_t(step.segment + 1) % path.points.size());
        if (line.empty() || line.back() != step.at) {
            line.push_back(step.at);
            corners.push_back(is_corner);
        } else if (is_corner) {
            // The repeated point is dropped, but its corner must not be lost with it.
            corners.back() = true;
        }
    }
    if (line.size() < 2)
        return;
    if (!is_open(path)) {
        if (line.back() != line[0]) {
            line.push_back(line[0]);
            corners.push_back(corners[0]);
        }
        line.push_back(line[1]);        // for the join at the first point
    }
    Piece piece = piece_between(outliner, line[0], line[1]);
    if (is_open(path))
        add_cap(outliner, line[0], -piece.along);
    // Only points between two pieces get a join. On a closed path the last of them is the repeated
    // first point.
    for (size_t i = 1; i + 1 < line.size(); ++i) {
        const Piece next = piece_between(outliner, line[i], line[i + 1]);
        add_join(outliner, line[i], piece, next, corners[i]);
        piece = next;
    }
    auto& [back, forth] = outliner.sides;
    // Side 0 was gathered in the path's own direction. Reversed, it continues side 1 around an
    // open path; on a closed path it makes the rings run opposite ways, so their windings cancel
    // in the hole.
    std::ranges::reverse(back);
    if (is_open(path)) {
        add_cap(outliner, line.back(), piece.along);
        forth.insert(forth.end(), back.begin(), back.end());
    } else {
        polygons.push_back(std::move(back));
    }
    polygons.push_back(std::move(forth));
}

double area_of(const Polygon& polygon)
{
    double sum = 0;
    for (size_t i = 0, before = polygon.size() - 1; i < polygon.size(); before = i++)
        sum += (double(polygon[before].y) + polygon[i].y) * (double(polygon[i].x) - polygon[before].x);
    // Twice the area, which is enough for comparing: a 4 by 3 rectangle gives 24.
    return std::abs(sum);
}

}  // namespace

std::vector<Polygon> outline_stroke(const Shape& shape, Fixed flatness)
{
    std::vector<Polygon> polygons;
    const double half_width = shape.stroke_width / 2;
    if (half_width <= 0)
        return polygons;
    // Wider strokes get finer arcs. With a half width of 8 pixels and a flatness of 1/4 the root
    // is 0.25, and 2 * pi / 0.25 gives 25 pieces to the circle.
    const int circle_pieces = std::clamp(int(2 * pi / std::sqrt(2.0 * flatness / half_width)), 8, 100);
    walk_shape(shape, [&](const Shape& path) {
        outline_path({shape, half_width, 2 * pi / circle_pieces}, path, flatness, polygons);
    });
    return polygons;
}

bool stroke_contains_point(FixedPoint point, const Shape& shape)
{
    int sum = 0;
    for (const Polygon& polygon : outline_stroke(shape, fixed_one)) {
        // One sum runs over all polygons, since the winding of one ring alone would also count the
        // hole of a closed path.
        for (size_t i = 0, before = polygon.size() - 1; i < polygon.size(); before = i++)
            sum += edge_crossing(point, polygon[i], polygon[before]);
    }
    return sum != 0;
}

// The largest polygon is the outline and all others are its children. They keep their directions
// relative to it, so the nonzero rule covers what the stroke paints.
std::optional<Frisket> stroke_to_frisket(const Shape& shape)
{
    std::vector<Polygon> polygons = outline_stroke(shape, painting_flatness);
    if (polygons.empty())
        return std::nullopt;
    std::swap(polygons[0], *std::ranges::max_element(polygons, {}, area_of));
    Frisket outline;
    for (Polygon& polygon : polygons) {
        Frisket& ring = outline.polygon.empty() ? outline : outline.children.emplace_back();
        ring.flags = frisket_active | frisket_winding;
        ring.polygon = std::move(polygon);
        // A Polygon leaves its last edge implied, while the ring repeats its first point.
        ring.polygon.push_back(ring.polygon.front());
    }
    if (frisket_orientation(outline) != 0) {
        reverse_frisket_points(outline);
        std::ranges::for_each(outline.children, reverse_frisket_points);
    }
    outline.flags |= frisket_selected;
    outline.name = shape.name;
    update_frisket_bounds(outline);
    return outline;
}

}  // namespace canvora
