#pragma once
#include "brush/dabs/dab.h"

#include <optional>

// The pen while a stroke is drawn. It is sampled in every tick, whatever the program does
// meanwhile, and the samples wait here: a slow brush paints late, but every turn of the hand.

namespace canvora {

// Call it while the press is handled: the first sample is then the pen's first report on
// this stroke, and so are its pressure and tilt.
void start_pen_capture();
void stop_pen_capture();                // keeps the samples that wait
void flush_pen_queue();                 // drops the samples and ends the capture

bool pen_queue_empty();
void wait_for_pen_packet();             // at most 20 ticks
// Returns the oldest sample, in global coordinates. When none waits, it takes new input first.
std::optional<StrokePoint> next_pen_packet();

// Pressure is multiplied by the scale, limited to 1.0 and raised to the power. A change applies
// from the next stroke on.
extern Fixed pressure_scale, pressure_power;

}  // namespace canvora
