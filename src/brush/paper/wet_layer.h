#pragma once
#include "platform/base/geometry.h"

#include <cstdint>

// Watercolor. What wet brushes paint lies on a layer of its own above the image. There it
// spreads along the grain of the paper, until it is dried into the image. See WetLayer in
// picture.h.
//
// The top byte of a wet pixel tells how much dye it carries: bits 2 to 7, see wet_rows.h. A
// pixel of 0 is dry.

namespace canvora {

struct Picture;
struct UndoRecord;

// Paint that stays where it is. What a brush lays spreads once, at the end of its stroke.
constexpr uint32_t wet_settled = 0x02000000;
constexpr uint32_t no_wet_paint = 0xFFFFFFFF;       // what brushes read where it is dry: white, and settled

// Puts the wet layer into the image. Both do nothing without wet paint.
void dry_canvas(Picture& document);                 // as one undo step
void dry_wet_layer(Picture& document, UndoRecord* record_or_null);      // the record's code is undo_dry or undo_wet_paint

// Lets paint that isn't settled spread, at most 2 pixels in each pass. The record, if there is
// one, saves the wet layer. Returns what may have changed.
Rect diffuse_wet_area(Picture& document, const Rect& area, int passes, UndoRecord* record_or_null);
// The same at the end of a wet stroke; `painted` bounds the whole stroke.
Rect diffuse_wet_stroke(Picture& document, const Rect& painted, UndoRecord* record_or_null);
// Spreads all paint once more, settled or not, as one undo step. The bounds of a selection limit it.
void run_diffuse(Picture& document);

void register_wet_layer();

}  // namespace canvora
