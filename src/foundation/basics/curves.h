#pragma once
#include "foundation/basics/rects.h"

#include <vector>

// Cubic curves, as outlines of selections and shapes are made of them.

namespace canvora {

struct CurveSegment {
    FixedPoint start, control1, control2, end;
};

struct CurvePoint {
    FixedPoint at;
    Fixed t = 0;                // 0 at the start of the segment, 1.0 at its end
};

// Replaces `out` by the corners of a polyline that stays within about `flatness` pixels of the
// curve, both ends included: 2 for a straight segment, else 5 to 513.
void flatten_curve_segment(const CurveSegment& curve, Fixed flatness, std::vector<CurvePoint>& out);

}  // namespace canvora
