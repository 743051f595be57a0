#pragma once

namespace canvora {

// Turns the selected objects of the current document counterclockwise: each image about its own center,
// shapes about their common one. One undo step, recorded. False after a cancel or a message.
bool rotate_selection(float degrees);

void register_rotate();

}  // namespace canvora
