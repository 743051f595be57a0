#pragma once
#include "picture/view/canvas_tiles.h"
#include "platform/drawing/region.h"

// Inside the canvas redraw: one redraw under way. The picture's window is the current port.

namespace canvora {

struct Redraw {
    const Picture& picture;
    CanvasPlan plan;
    Region wanted;                  // local to the window
    Region* undrawn = nullptr;      // null: can't be interrupted
    bool stopped = false;
};

// Call before composing each piece. Returns true if user input interrupts the redraw; the
// piece then stays undrawn.
bool leave_piece(Redraw& redraw, const Region& piece);

void draw_straight_view(Redraw& redraw);
void draw_rotated_picture(Redraw& redraw);

}  // namespace canvora
