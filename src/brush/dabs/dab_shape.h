#pragma once
#include "brush/dabs/dab_set.h"

// Computes how much a dab covers of each pixel. Only the dab set and previews need it.
//
// The tip profile says how coverage falls from the center (t = 0) to the rim (t = 1):
//     1  (1 - t)^2                    4  1 - t^2
//     2  2 t^3 - 3 t^2 + 1            5  a strong edge around a quarter of the strength
//     3  1 - t                        6  full, with an edge of one pixel

namespace canvora {

constexpr int dab_margin = 2;           // pixels around the radius

// The center lies `x_phase` to the right of a whole pixel and `y_phase` below it, both below
// 1.0. Bristles and captured dabs take no notice of the tip profile. A preview asks only for the
// pixels within `reach` of the center.
DabMask render_dab_bitmap(const BrushDabSettings& settings, Fixed size, Fixed angle, Fixed x_phase, Fixed y_phase,
                          int reach = INT16_MAX);

DabAxes dab_axes(Fixed angle, Fixed squeeze);

}  // namespace canvora
