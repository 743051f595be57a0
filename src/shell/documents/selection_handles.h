#pragma once

namespace canvora {

struct Picture;

// Frames and handles round the selected objects, or the outlines of the selection, in the
// current port. Some tools show neither.
void draw_selection(Picture& document);

extern bool show_object_handles;        // a choice of the user

}  // namespace canvora
