#pragma once

namespace canvora {

struct Picture;

// Draws both rulers with the markers of the guides, and the corner between them, into the current port.
void draw_rulers(Picture& document);

}  // namespace canvora
