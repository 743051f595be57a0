#include "selection/outlines/smoothing.h"

#include "foundation/basics/fixed_math.h"

#include <cstdlib>

namespace canvora {

namespace {

constexpr Fixed radius = 10 * fixed_one, pi = 205888;

FixedPoint difference(FixedPoint a, FixedPoint b) { return {fixed_add(a.x, -int64_t(b.x)), fixed_add(a.y, -int64_t(b.y))}; }

Fixed distance(FixedPoint a, FixedPoint b)
{
    const FixedPoint d = difference(a, b);
    return fixed_hypot(d.x, d.y);
}

// Points a quarter of the radius apart; of long edges only near their ends. Without the closing point.
std::vector<FixedPoint> resample(const std::vector<FixedPoint>& polygon)
{
    std::vector<FixedPoint> points;
    for (size_t i = 0; i + 1 < polygon.size(); ++i) {
        const FixedPoint from = polygon[i], to = polygon[i + 1], edge = difference(to, from);
        const Fixed length = distance(to, from);
        const auto add = [&](FixedPoint base, FixedPoint way, int64_t part, int64_t parts) {
            points.push_back({Fixed((base.x * parts + way.x * part) / parts), Fixed((base.y * parts + way.y * part) / parts)});
        };
        points.push_back(from);
        if (length > 2 * radius) {
            const FixedPoint reach = {Fixed(int64_t(edge.x) * radius / length), Fixed(int64_t(edge.y) * radius / length)};
            for (int quarter = 1; quarter <= 4; ++quarter)
                add(from, reach, quarter, 4);
            for (int quarter = 4; quarter >= 1; --quarter)
                add(to, reach, -quarter, 4);
        } else {
            const int pieces = (length + radius / 4 - 1) / (radius / 4);
            for (int piece = 1; piece < pieces; ++piece)
                add(from, edge, piece, pieces);
        }
    }
    return points;
}

FixedPoint average_around(const std::vector<FixedPoint>& points, size_t center)
{
    const size_t count = points.size();
    int64_t x = points[center].x, y = points[center].y, weights = fixed_one;
    const auto add_if_near = [&](FixedPoint point) {
        const Fixed away = distance(point, points[center]);
        if (away > radius)
            return false;
        const int64_t weight = ((mtb_fraction_cos(mtb_fixed_mul(pi, mtb_fixed_div(away, radius))) >> 14) + fixed_one) / 2;
        x += (weight * point.x + 0x8000) >> 16;
        y += (weight * point.y + 0x8000) >> 16;
        weights += weight;
        return true;
    };
    // Both walks begin with the center, which so counts three times.
    size_t back = 0, forward = 0;
    while (back + 1 < count && add_if_near(points[(center + count - back) % count]))
        ++back;
    while (forward + back + 1 < count && add_if_near(points[(center + forward) % count]))
        ++forward;
    const auto mean = [&](int64_t sum) {
        const __int128 scaled = __int128(sum) * fixed_one;
        return fixed_add(0, int64_t((scaled + (sum < 0 ? -weights : weights) / 2) / weights));
    };
    return {mean(x), mean(y)};
}

// Leaves out a point next to the last one, and the last one if it lies on the way.
void append_thinned(std::vector<FixedPoint>& polygon, FixedPoint point)
{
    if (!polygon.empty()) {
        const FixedPoint step = difference(point, polygon.back());
        if (std::abs(int64_t(step.x)) < fixed_one / 2 && std::abs(int64_t(step.y)) < fixed_one / 2)
            return;
    }
    if (polygon.size() >= 2) {
        const FixedPoint before = polygon[polygon.size() - 2];
        const FixedPoint way = difference(point, before), last = difference(polygon.back(), before);
        const Fixed length = distance(point, before);
        const int64_t aside = int64_t(mtb_fixed_mul(mtb_fixed_div(way.x, length), last.y)) -
                              mtb_fixed_mul(mtb_fixed_div(way.y, length), last.x);
        if (length > 0 && std::abs(aside) < fixed_one / 16)
            polygon.pop_back();
    }
    polygon.push_back(point);
}

}  // namespace

void smooth_frisket(Frisket& frisket)
{
    if (frisket.polygon.size() < 2)
        return;
    const std::vector<FixedPoint> points = resample(frisket.polygon);
    frisket.polygon.clear();
    for (size_t i = 0; i < points.size(); ++i)
        append_thinned(frisket.polygon, average_around(points, i));
    frisket.polygon.push_back(frisket.polygon.front());
    frisket.path.clear();
    frisket.flags &= ~frisket_polygon_stale;
    for (Frisket& hole : frisket.children)
        smooth_frisket(hole);
    update_frisket_bounds(frisket);
}

}  // namespace canvora
