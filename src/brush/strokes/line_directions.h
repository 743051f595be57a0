#pragma once
#include "foundation/basics/rects.h"

#include <optional>

// Shift and Option hold lines to multiples of 45 degrees.

namespace canvora {

// The end of a line, moved onto the nearest one of eight directions from its start.
Point constrain_line_point(Point start, Point end);

// A stroke that the first of its points after the start gives its direction.
struct StraightStroke {
    FixedPoint start;
    std::optional<double> angle;        // radians, upwards is positive
};
FixedPoint constrain_stroke_point(StraightStroke& stroke, FixedPoint point);

}  // namespace canvora
