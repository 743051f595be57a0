#pragma once

// Flip Horizontal and Flip Vertical mirror the current stored mask, or else the selected objects,
// the selection or the whole image of the current document. One undo step, and one more when the
// selection is floated for it. Recorded. False after a cancel or a message.

namespace canvora {

bool flip_image_horizontally();
bool flip_image_vertically();

void register_flip();

}  // namespace canvora
