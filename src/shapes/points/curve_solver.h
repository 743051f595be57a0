#pragma once
#include "foundation/basics/curves.h"

#include <array>
#include <optional>

// Bends a cubic segment so that one of its points follows the pointer.

namespace canvora {

// Returns the segment with its point at `t` moved by `offset`. The anchors stay, and each handle stays on
// its line. None when no such curve exists.
std::optional<CurveSegment> solve_curve_drag(const CurveSegment& curve, Fixed t, FixedPoint offset);

struct RealRoots {
    int count = 0;
    std::array<double, 3> x = {};
};
RealRoots solve_cubic(double a, double b, double c, double d);      // of a x^3 + b x^2 + c x + d; none when a is 0

}  // namespace canvora
