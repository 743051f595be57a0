/*
 * Flattens a cubic curve into points, each with its parameter from 0 to 1. The curve is halved
 * recursively until the middle of a piece lies close enough to its chord. Pieces are handled from
 * start to end, so the points come out in order.
 */
#include "foundation/basics/curves.h"

#include "foundation/basics/fixed_math.h"

#include <cstdlib>

namespace canvora {

// At most 256 pieces, which with two points each and the start make 513.
constexpr int max_halvings = 8;

static FixedPoint halfway(FixedPoint a, FixedPoint b)
{
    return {Fixed((int64_t(a.x) + b.x) / 2), Fixed((int64_t(a.y) + b.y) / 2)};
}

static int64_t distance_from_chord(const CurveSegment& curve, FixedPoint point)
{
    const auto from_start = [&](FixedPoint p) {
        return FixedPoint{fixed_add(p.x, -int64_t(curve.start.x)), fixed_add(p.y, -int64_t(curve.start.y))};
    };
    const FixedPoint chord = from_start(curve.end), away = from_start(point);
    const Fixed length = fixed_hypot(chord.x, chord.y);
    if (length == 0)
        return fixed_hypot(away.x, away.y);
    // The cross product with the unit chord. For chord (3, 4) and a point at (0, 5) from the start
    // it is 0.6 * 5 - 0.8 * 0 = 3.
    return std::abs(int64_t(mtb_fixed_mul(fixed_div(chord.x, length), away.y)) -
                    mtb_fixed_mul(fixed_div(chord.y, length), away.x));
}

static void subdivide(const CurveSegment& curve, Fixed t0, Fixed t1, int depth, Fixed flatness,
                      std::vector<CurvePoint>& out)
{
    const FixedPoint first = halfway(curve.start, curve.control1), last = halfway(curve.control2, curve.end);
    const FixedPoint between = halfway(curve.control1, curve.control2);
    const FixedPoint before = halfway(first, between), after = halfway(between, last);
    const FixedPoint middle = halfway(before, after);
    const Fixed t = (t0 + t1) / 2;
    // The middle of an S lies on its chord, so every curve is halved once.
    if (depth == 0 || (depth < max_halvings && distance_from_chord(curve, middle) >= flatness)) {
        subdivide({curve.start, first, before, middle}, t0, t, depth + 1, flatness, out);
        subdivide({middle, after, last, curve.end}, t, t1, depth + 1, flatness, out);
    } else {
        // The start is left out, as the piece before has already added it.
        out.push_back({middle, t});
        out.push_back({curve.end, t1});
    }
}

void flatten_curve_segment(const CurveSegment& curve, Fixed flatness, std::vector<CurvePoint>& out)
{
    out.assign(1, {curve.start, 0});
    if (curve.start == curve.control1 && curve.control2 == curve.end)
        out.push_back({curve.end, fixed_one});
    else
        subdivide(curve, 0, fixed_one, 0, flatness, out);
}

}  // namespace canvora
