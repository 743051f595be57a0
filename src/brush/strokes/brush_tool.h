#pragma once
#include <optional>

namespace canvora {

// The brush tool follows the pen or the mouse in a document's window and hands what it did to
// the stroke.
void register_brush_tool();

struct StrokePoint;
// Draws a sample of the pen towards its neighbors. Corners stay where they are.
StrokePoint smooth_stroke_point(const StrokePoint& before, StrokePoint point, const StrokePoint& after);
// For lines that are only drawn: whether a sample lies too near the last one that was kept.
bool adds_nothing_to_line(const StrokePoint& last, const StrokePoint& sample);
// The next sample of the pen queue, in the coordinates of the current port.
std::optional<StrokePoint> next_window_sample();

}  // namespace canvora
