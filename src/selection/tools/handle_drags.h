#pragma once
#include "selection/outlines/frisket_geometry.h"

// What a drag of the path adjuster does to the points of the selected outlines.

namespace canvora {

struct HandleDrag {
    enum Kind { move, scale, rotate, skew } kind = move;
    int handle = 0;                     // see frisket_handle
    FixedRect bounds;                   // of the selected outlines
    FixedPoint start;                   // where it began
    bool whole_pixels = false;          // moved and scaled points are rounded
};

// For the pointer at `pointer`. With `proportional`, a corner scales both axes alike.
PointTransform transform_of_drag(const HandleDrag& drag, FixedPoint pointer, bool proportional);

}  // namespace canvora
