#pragma once
#include "materials/gradations/gradation.h"
#include "picture/pixels/pic.h"

// Lays a gradation over an area, row by row:
//
//     build_gradation_ramp();
//     const GradationFrame frame = setup_gradation_rect(current_gradation, rect, center);
//     fill_gradation_row(frame, y, rect.left, row);

namespace canvora {

struct GradationFrame {
    GradationType type = GradationType::linear;
    Point origin;                       // the top left of the area
    Point center;

    // Linear. Projections on the direction are 16.16 pixels from the origin.
    Fraction across = 0, down = 0;      // the direction
    int64_t lowest = INT64_MAX, highest = INT64_MIN;
    int64_t step_x = 0, step_y = 0, offset = 0;     // 2.30 fractions of the ramp

    // The other types.
    Fixed turn = 0;                     // the angle as a fraction of a turn
    Fixed spirality = 0;
    Fixed farthest = 0;                 // distance from the center
};

GradationFrame setup_gradation_rect(const Gradation& gradation, const Rect& rect, Point center);

// For an area of any shape inside `rect`: begin, give the first pixel of each run and the one after
// its last, finish.
GradationFrame begin_gradation_setup(const Gradation& gradation, const Rect& rect, Point center);
void extend_gradation_range(GradationFrame& frame, int x, int y);
void finish_gradation_setup(GradationFrame& frame);

// Writes row `y` from column `x` on, which may also lie outside the area. Top bytes are 0.
void fill_gradation_row(const GradationFrame& frame, int y, int x, std::span<uint32_t> out,
                        const GradationRamp& ramp = grad_ramp);

// A sample for palettes and icons. Leaves the picture as it is unless it is 64 wide and 64 or 32 high.
constexpr int gradation_swatch_size = 64;
void draw_gradation_swatch(const Gradation& gradation, const GradationRamp& ramp, Pic& picture);

}  // namespace canvora
