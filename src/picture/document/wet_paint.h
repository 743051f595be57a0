#pragma once
#include "platform/base/geometry.h"

// Wet paint belongs to what is seen of a document, so it goes along when a part of it is copied or taken out.

namespace canvora {

struct Picture;

// `copy` holds the pixels of `rect` of the document, from its top left corner on. Does nothing without wet paint.
void lay_wet_paint_on_copy(const Picture& document, const Rect& rect, Picture& copy);
// Dries nothing: the paint is gone from what is selected, or with `whole_rectangle` from all of `rect`. The caller has
// called keep_wet_layer_in_undo.
void remove_wet_paint(Picture& document, const Rect& rect, bool whole_rectangle);

}  // namespace canvora
