#pragma once
#include "foundation/basics/rects.h"

// Draws paths, anchors and handles over the document while a tool that edits points is current.
// They come with each update of the window; update_shape_bounds asks for one.

namespace canvora {

void show_pointer_position(FixedPoint point);       // in the palettes, during a drag

void register_point_drawing();

}  // namespace canvora
