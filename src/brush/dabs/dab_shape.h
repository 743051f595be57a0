#pragma once
#include "brush/dabs/captured_dab.h"
#include "brush/dabs/dab_set.h"

// Computes how much a dab covers of each pixel. Only the dab set and previews need it.
//
// The tip profile says how coverage falls from the center (t = 0) to the rim (t = 1):
//     1  (1 - t)^2                    4  1 - t^2
//     2  2 t^3 - 3 t^2 + 1            5  a strong edge around a quarter of the strength
//     3  1 - t                        6  full, with an edge of one pixel

namespace canvora {

constexpr int dab_margin = 2;           // pixels around the radius

// A captured picture that is much larger than the dab, shrunk so that one sample is what a whole pixel sees of it.
struct CapturedTip {
    CapturedDab shrunk;                 // with a clear edge; empty if captured_dab is small enough to be sampled itself
    Fixed across = 0, down = 0;         // its pixels in a radius of the dab
};
CapturedTip captured_tip(const BrushDabSettings& settings, Fixed size);

// The center lies `x_phase` to the right of a whole pixel and `y_phase` below it, both below
// 1.0. Bristles and captured dabs take no notice of the tip profile. A preview asks only for the
// pixels within `reach` of the center. Who renders many dabs of one size makes their `tip` once.
DabMask render_dab_bitmap(const BrushDabSettings& settings, Fixed size, Fixed angle, Fixed x_phase, Fixed y_phase,
                          const CapturedTip& tip, int reach = INT16_MAX);
inline DabMask render_dab_bitmap(const BrushDabSettings& settings, Fixed size, Fixed angle, Fixed x_phase, Fixed y_phase)
{
    return render_dab_bitmap(settings, size, angle, x_phase, y_phase, captured_tip(settings, size));
}

DabAxes dab_axes(Fixed angle, Fixed squeeze);

}  // namespace canvora
