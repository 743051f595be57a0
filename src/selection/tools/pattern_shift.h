#pragma once

// Rolls the image of a document, so that the seams of a pattern can be painted over: by the
// grabber with Shift, and by script.

namespace canvora {

struct Picture;

// What leaves at one edge comes back at the other. The selection stays where it is. No undo, no
// redraw. May evict.
void shift_pattern_by(Picture& picture, int dx, int dy);

void register_pattern_shift();

}  // namespace canvora
