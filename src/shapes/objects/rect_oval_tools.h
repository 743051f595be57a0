#pragma once
#include "shapes/paths/shape.h"

// The tools that drag rectangles and ovals as shapes.

namespace canvora {

// In the current document: one undo step, recorded. The new shape is the current object.
Shape& make_rect_oval_shape(const Rect& rect, ShapeType type, int16_t token_flags = 0);

void register_rect_oval_tools();

}  // namespace canvora
