#pragma once
#include "shapes/paths/shape.h"

// Turns shapes into pixels.

namespace canvora {

// Lays one part over the pixels of `rect`, a rectangle of the document reduced `step` times, by the
// part's composite method and opacity. The top bytes stay.
void scan_convert_shape(const Shape& shape, ShapePart part, const Rect& rect, int step, uint32_t* pixels, int row_width);

// The painted parts as floaters, with `margin` clear pixels around the shape's bounds. False when the
// shape paints nothing or there is no room; no message. May evict.
bool render_shape_to_floaters(const Shape& shape, int margin, Owned<Picture>& fill, Owned<Picture>& stroke);

bool shape_part_contains(const DrawnShape& shape, ShapePart part, FixedPoint point);

void register_shape_drawing();

}  // namespace canvora
