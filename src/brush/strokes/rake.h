#pragma once
#include "brush/dabs/dab.h"

// A rake paints with a row of bristles across the stroke, each of which lays dabs of its own. They
// stand round a cylinder that can roll as the stroke turns; those near its underside touch the paper.

namespace canvora {

constexpr int max_bristles = 30;        // also the most copies of a multiple stroke

Fixed rake_width(Fixed pressure);       // of the cylinder, in pixels
void begin_rake_stroke(const StrokePoint& point);               // loads the bristles; paints nothing yet
void rake_stroke_to(const StrokePoint& point, Fixed direction); // radians

}  // namespace canvora
