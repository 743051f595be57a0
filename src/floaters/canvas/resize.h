#pragma once

// Resize: scales the current document with all that it holds, or only changes its resolution.

namespace canvora {

// Deselects, and dries wet paint in a step of its own. Then one undo step, after which the document has
// the given resolution. Recorded. False after a message.
bool resize_document(double scale, float resolution);

void resize_image_dialog();
void register_resize();

}  // namespace canvora
