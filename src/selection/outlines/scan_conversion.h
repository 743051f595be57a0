#pragma once
#include "picture/document/frisket.h"
#include "selection/outlines/feather.h"

// Draws an outline into a plane of selection bytes, with 4 x 4 samples for each pixel.

namespace canvora {

// Selects what the outline and its holes cover, or with `subtract` deselects it. The plane's top left
// pixel is `origin` of the outline's picture. Returns the pixels written, in the plane. May evict.
Rect scan_convert_frisket(const Frisket& outline, const BytePlane& plane, Point origin, bool subtract);

}  // namespace canvora
