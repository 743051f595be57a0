#pragma once
#include "foundation/basics/rects.h"

#include <optional>

// Shift and Option hold lines to multiples of 45 degrees.

namespace canvora {

// Returns the end of a line, moved onto the nearest one of eight directions from its start.
Point constrain_line_point(Point start, Point end);

// A stroke held to one direction; its first point after the start decides which.
struct StraightStroke {
    FixedPoint start;
    std::optional<double> angle;        // radians, upwards is positive
};
FixedPoint constrain_stroke_direction(StraightStroke& stroke, FixedPoint point);

}  // namespace canvora
