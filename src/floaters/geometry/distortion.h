#pragma once
#include "floaters/geometry/outline_dialog.h"

// Maps the selection onto four corners, as if it were seen in perspective.

namespace canvora {

// The mapping of the unit square: x = (a u + b v + x0) / (g u + h v + 1), y = (d u + e v + y0) / the same.
struct Projection {
    double a, d, g, b, e, h, x0, y0;
};
Projection compute_distort_coefficients(const Quad& corners);
Quad compute_distort_midpoints(const Quad& corners);        // of the top, right, bottom and left edge
// Back to the pixels of a source: u = (i0 x + i3 y + i6) / (i2 x + i5 y + i8), v with i1, i4 and i7.
std::array<double, 9> inverse_coefficients(const Projection& forward, int width, int height);

// Distorts the current floater, or the selected shapes, of the current document as one undo step.
// Not recorded. False after a cancel or a message.
bool apply_distort(const Quad& corners, bool oversample);

void register_distort();

}  // namespace canvora
