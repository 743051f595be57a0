#pragma once
#include "brush/dabs/dab.h"

// Strokes in scripts. Their points are stored a little coarser than they come from the pen: to
// 1/256 of a pixel and of the pressure. A live stroke is painted from what is stored, so that
// its replay gives the same pixels.

namespace canvora {

void record_stroke_start();
StrokePoint record_stroke_point(const StrokePoint& point);      // returns the point as a replay sees it
// Points are recorded in blocks. This records those of a block that isn't full.
void write_point_block();
void record_stroke_end(bool step_goes_on);     // see end_stroke_within_step

void register_stroke_commands();

}  // namespace canvora
