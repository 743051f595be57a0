#pragma once
#include "brush/dab.h"

// Strokes in scripts. Points are stored in blocks of up to 20, as differences, and a little
// coarser than they come from the pen: to 1/256 of a pixel and of the pressure. So that a
// replay gives the same pixels, the live stroke is painted from what is stored too.

namespace canvora {

void record_stroke_start();
StrokePoint record_stroke_point(const StrokePoint& point);      // answers it as a replay sees it
void record_stroke_end();

void register_stroke_commands();

}  // namespace canvora
