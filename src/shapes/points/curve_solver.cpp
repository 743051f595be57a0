/*
 * Solves for the handles that carry one point of a cubic segment by a wanted offset.
 * solve_curve_drag picks one of three ways: a single movable handle goes to solve_one_handle_drag,
 * nearly parallel handles are stretched by the length of the offset, and otherwise two linear
 * equations give both scales. The one-handle case needs solve_cubic, which uses solve_quadratic
 * when zero is a root.
 */
#include "shapes/points/curve_solver.h"

#include "foundation/basics/fixed_math.h"
#include "shapes/points/point_geometry.h"

namespace canvora {

static RealRoots solve_quadratic(double a, double b, double c)
{
    if (c == 0)
        return {2, {0, -b / a}};
    const double discriminant = b * b - 4 * a * c;
    if (discriminant < 0)
        return {};
    // A double root comes out twice, with a count of 2.
    return {2, {(std::sqrt(discriminant) - b) / (2 * a), -(b + std::sqrt(discriminant)) / (2 * a)}};
}

RealRoots solve_cubic(double a, double b, double c, double d)
{
    if (a == 0)
        return {};
    // For 2 x^3 - 3 x^2 the quadratic gives 0 and 1.5, and the result is 0, 0 and 1.5.
    if (d == 0) {
        const RealRoots others = solve_quadratic(a, b, c);
        return {others.count + 1, {0, others.x[0], others.x[1]}};
    }
    // With x = y + shift it becomes y^3 + 3 p y + 2 q = 0.
    const double shift = -b / a / 3, p = c / a / 3 - shift * shift;
    const double q = (d / a + shift * c / a) / 2 - shift * shift * shift, discriminant = p * p * p + q * q;
    if (discriminant == 0)
        return {2, {shift + 2 * std::cbrt(-q), shift - std::cbrt(-q)}};
    if (discriminant > 0)
        return {1, {shift + std::cbrt(-q + std::sqrt(discriminant)) + std::cbrt(-q - std::sqrt(discriminant))}};
    // A negative discriminant means p < 0, so k is real and above 0. The clamp keeps rounding from
    // pushing the argument of acos past 1.
    const double k = std::sqrt(-p), third = std::acos(std::clamp(-q / (k * k * k), -1.0, 1.0)) / 3;
    const double along = k * std::cos(third), across = std::sqrt(3.0) * k * std::sin(third);
    return {3, {shift + 2 * along, shift - along - across, shift - along + across}};
}

// For a segment from `start` to `end` whose first handle lies on `start`; returns its other handle. One
// handle can't move a point in two directions, so the curve meets the pointer at another parameter, s.
static std::optional<FixedPoint> solve_one_handle_drag(FixedPoint start, FixedPoint handle, FixedPoint end, double t,
                                                       Offset offset)
{
    const Offset chord = offset_between(start, end), arm = offset_between(handle, end);
    const double determinant = cross(arm, chord);
    if (determinant == 0)
        return std::nullopt;
    const double along_chord = cross(arm, offset) / determinant, along_arm = cross(offset, chord) / determinant;
    // The part of the offset along the chord alone decides s. With along_chord 0 and t 0.5 this is
    // 2 s^3 - 3 s^2 + 0.5, whose root in range is 0.5 again.
    const RealRoots roots = solve_cubic(2, -3, 0, 3 * t * t - 2 * t * t * t + along_chord);
    std::optional<double> nearest;
    for (int i = 0; i < roots.count; ++i) {
        if (const double x = roots.x[size_t(i)]; x > 0 && x < 1 && (!nearest || std::abs(x - t) <= std::abs(*nearest - t)))
            nearest = x;
    }
    // With no root between 0 and 1, s is 0 and so is the weight, which the next test turns into
    // none.
    const double s = nearest.value_or(0), weight = 3 * s * s * (s - 1);
    if (std::abs(weight) * fixed_one < 0.5)
        return std::nullopt;
    return moved_by(end, arm * -((along_arm + 3 * t * t * (t - 1)) / weight));
}

std::optional<CurveSegment> solve_curve_drag(const CurveSegment& curve, Fixed fixed_t, FixedPoint fixed_way)
{
    constexpr double nearly_parallel = 0.9;         // the cosine between the handles
    const auto [start, control1, control2, end] = curve;
    const double t = fixed_to_real(fixed_t);
    const Offset way = offset_between({}, fixed_way);
    if (control1 == start) {
        const auto handle = solve_one_handle_drag(start, control2, end, t, way);
        return handle ? std::optional(CurveSegment{start, control1, *handle, end}) : std::nullopt;
    }
    // The same problem seen from the other end, so the parameter is turned round as well.
    if (control2 == end) {
        const auto handle = solve_one_handle_drag(end, control1, start, 1 - t, way);
        return handle ? std::optional(CurveSegment{start, *handle, control2, end}) : std::nullopt;
    }
    const Offset out = offset_between(start, control1), in = offset_between(control2, end);
    double out_scale = 0, in_scale = 0;
    if (std::abs(dot(out, in)) > nearly_parallel * length_of(out) * length_of(in)) {
        out_scale = 1 + (dot(out, way) > 0 ? 1 : -1) * length_of(way) / length_of(out);
        in_scale = 1 - (dot(in, way) > 0 ? 1 : -1) * length_of(way) / length_of(in);
    } else {
        // Cramer's rule on first * out_scale + second * in_scale = wanted. Without an offset,
        // wanted is first + second and both scales are 1.
        const Offset first = out * (3 * t * (1 - t) * (1 - t)), second = in * (3 * t * t * (t - 1));
        const Offset wanted = way + first + second;
        const double determinant = cross(first, second);
        if (determinant == 0)
            return std::nullopt;
        out_scale = cross(wanted, second) / determinant;
        in_scale = cross(first, wanted) / determinant;
    }
    return CurveSegment{start, moved_by(start, out * out_scale), moved_by(end, in * -in_scale), end};
}

}  // namespace canvora
