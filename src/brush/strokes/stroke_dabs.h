#pragma once
#include "brush/dabs/dab.h"

// How far apart dabs lie, for the line of a plain stroke and for each bristle of a rake.

namespace canvora {

// At the end of a stroke: a brush that waited for the direction in vain lays one dab, as if it went to the right.
void paint_tap();

// How long a pixel in that direction is for the nib used last.
Fixed nib_stretch(Fixed ux, Fixed uy);
// From one dab of that size to the next; never 0.
Fixed dab_step(Fixed stretch, Fixed size);
// A stroke ends at a tile that can't be loaded, and a played one at the cancel key.
bool stroke_is_stopped();

}  // namespace canvora
