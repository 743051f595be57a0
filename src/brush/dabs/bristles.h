#pragma once
#include "brush/settings/brush_settings.h"

#include <vector>

// A dab of bristles is a cloud of small discs, the ends of its hairs. They stand at the points
// of a pattern that repeats itself, and shrink towards the rim.

namespace canvora {

// A rectangle of coverage bytes, placed relative to the dab's position.
struct CoverageGrid {
    int top = 0, left = 0, height = 0, width = 0;
    std::vector<uint8_t> bytes = {};
};

bool load_point_set_marks();            // false: the program's resources lack the pattern

// Returns the whole dab. `relative_size` is its size over the middle size of the brush.
CoverageGrid point_set_grid(const BrushDabSettings& settings, Fixed size, Fixed x_phase, Fixed y_phase, double relative_size);
// Returns only the middle of the dab, which may be much larger.
CoverageGrid draw_point_set_preview(const BrushDabSettings& settings, Fixed size, int height, int width);

}  // namespace canvora
