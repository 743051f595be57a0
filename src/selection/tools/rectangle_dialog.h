#pragma once
#include "platform/base/geometry.h"

// "Edit Rectangular Selection": the selection's rectangle by numbers.

namespace canvora {

struct Picture;

// Accepts any rectangle inside the document that is not empty. False on Cancel.
bool edit_rectangle_dialog(const Picture& document, Rect& rect);

void register_rectangle_dialog();

}  // namespace canvora
