#pragma once
#include "foundation/basics/rects.h"

// Where strokes go: the image of the document, its wet layer, one of its masks, or the current object.
// What is asked here is about the next stroke; `stroke` tells the same of the one that has begun.

namespace canvora {

struct Cruiser;

// Returns the document or its current object. Only images take paint, so check its kind. Null without a document.
Cruiser* get_stroke_target();
bool paints_below_objects();            // whichever is current
FixedPoint stroke_target_origin();      // where it lies in the document

// Sets what `stroke` has of its target. Also for the rest of a stroke, after a script has changed the target.
void begin_stroke_target();
bool stroke_target_has_changed();       // since then

constexpr int stroke_undo_name = 1;
void prepare_stroke_undo(int name_index = stroke_undo_name);

// Returns true for strokes that change the top bytes where they paint, which hold the selection.
bool stroke_paints_selection();

}  // namespace canvora
