#pragma once
#include "picture/pixels/pic.h"
#include "platform/base/fixed.h"

namespace canvora {

// Draws the document with its wet paint and objects into `rect` of the target, reduced by the smallest
// divisor of a tile's side that reaches `scale`, at most by 60. What doesn't fit is cut off; a smaller
// picture is centered if the rectangle begins at 0, 0. May evict.
void render_reduced_view(const Picture& document, const Rect& rect, Pic& target, Fixed scale);

}  // namespace canvora
