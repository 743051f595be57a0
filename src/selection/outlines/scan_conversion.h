#pragma once
#include "picture/document/frisket.h"
#include "selection/outlines/feather.h"

// Draws an outline into a plane of selection bytes, with 4 x 4 samples for each pixel.

namespace canvora {

// Scaling by a factor of 16 bits leaves a side up to this much past the pixel where it belongs. A sample on that side
// still counts as inside, for outlines and shapes alike: else what was dragged by a handle had one soft edge.
constexpr Fixed rounded_off = fixed_one / 32;

// Selects what the outline and its holes cover, or with `subtract` deselects it. The plane's top left
// pixel is `origin` of the outline's picture. Returns the pixels written, in the plane. May evict.
Rect scan_convert_frisket(const Frisket& outline, const BytePlane& plane, Point origin, bool subtract);

}  // namespace canvora
