#pragma once
#include "picture/document/cruiser.h"

// Wet paint belongs to what is seen of a document, so it goes along when a part of it is copied or taken out.

namespace canvora {

struct Picture;

// A picture of what the document's canvas shows in `rect`, which becomes its bounds. Null without room or after a cancel.
Owned<Picture> copy_with_wet_paint(const Picture& document, const Rect& rect);
// Dries nothing: the paint is gone from what is selected, or with `whole_rectangle` from all of `rect`. The caller has
// called keep_wet_layer_in_undo.
void remove_wet_paint(Picture& document, const Rect& rect, bool whole_rectangle);

}  // namespace canvora
