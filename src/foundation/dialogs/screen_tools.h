#pragma once
#include "platform/base/geometry.h"

namespace canvora {

// Moves a popup's rectangle onto the desktop, below the menu bar. Global coordinates. One
// that is too large keeps its top left corner in sight.
Rect place_on_desktop(const Rect& rect);
Rect place_in_room(const Rect& rect, const Rect& room);     // the same for a part of the desktop

// Marks the chosen one of several pictures: inverts a frame of 2 pixels round it, in the current
// port. The second time takes it away.
void invert_rect_frame(const Rect& rect);

}  // namespace canvora
