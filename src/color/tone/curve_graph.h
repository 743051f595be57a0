#pragma once
#include "color/tone/tone_curves.h"

// The graph of Correct Colors: 256 x 256 levels inside a frame of one pixel.

namespace canvora {

constexpr std::array<uint32_t, 4> curve_colors = {0xFF0000, 0x00DF00, 0x0000FF, 0x555555};

// Input level across, output level up. Both may lie outside 0 to 255.
struct GraphPoint {
    int x = 0, y = 0;
};
inline GraphPoint graph_point(const Rect& frame, Point local) { return {local.h - frame.left - 1, frame.bottom - 2 - local.v}; }

// Returns the column where the point touches the curve, or with `handles` the index of the handle that it touches.
std::optional<int> hit_tone_curve(const ToneCurve& curve, GraphPoint point, bool handles);

// With `handles` it marks those of the channel, otherwise where the current color lies on each curve.
void draw_curve_graph(const Rect& frame, const ToneCurves& curves, int channel, bool handles);

}  // namespace canvora
