#pragma once
#include "picture/document/cruiser.h"

// Resize: scales the current document with all that it holds, or only changes its resolution.

namespace canvora {

struct Picture;

// Deselects, and dries wet paint in a step of its own. Then one undo step, after which the document has
// the given resolution. Recorded. False after a message.
bool resize_document(double scale, float resolution);

// A copy of a floater that is scaled about a point of the document, with its masks, outlines and annotations. A pending
// transform is scaled and stays pending. Null after a message.
Owned<Picture> resized_floater(Picture& floater, double scale, Point center);

void resize_image_dialog();
void register_resize();

}  // namespace canvora
