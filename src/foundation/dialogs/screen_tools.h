#pragma once
#include "platform/base/geometry.h"

namespace canvora {

// Moves a popup's rectangle onto the desktop, below the menu bar. Global coordinates. One
// that is too large keeps its top left corner in sight.
Rect place_on_desktop(const Rect& rect);

// Inverts a frame of 2 pixels round the rectangle, in the current port; the second time
// takes it away.
void invert_rect_frame(const Rect& rect);

}  // namespace canvora
