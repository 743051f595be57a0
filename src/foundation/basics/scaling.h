#pragma once
#include "foundation/basics/frame_mapping.h"

namespace canvora {

// Scales a place of the picture about `center`. The factor has only 16 bits after the point, which can put the place past
// its own by up to the 65,536th part of the way. A whole pixel that lies so near is where it belongs: else sides that were
// scaled onto whole pixels would have soft edges.
Fixed scaled_place(Fixed place, Fixed center, Fixed factor);
// The same for a corner of an outline or a shape that is brought into another frame.
FixedPoint scaled_corner(const FrameMapping& mapping, FixedPoint corner);

}  // namespace canvora
