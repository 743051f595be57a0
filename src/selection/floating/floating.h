#pragma once
#include "picture/document/cruiser.h"
#include "platform/base/fixed.h"

// Lifts the selection of the current document into a floater, and duplicates and deletes
// floaters. For the way back into the image see dropping.h.

namespace canvora {

struct Picture;
struct SelectionState;
struct UndoRecord;

// Makes the floater and selects it: one undo step, recorded. With `rectangular` and the mask mode
// off it takes the target rectangle as it is. Without `copy` it leaves paper behind. False when
// nothing is selected, the user cancelled, or a message was shown.
bool float_selection_area(Picture& document, bool rectangular, bool copy);
Rect outline_float_rect(const Picture& document);           // the selected pixels, and the outlines with room for a feather
void give_outlines(Picture& floater, Picture& document);    // copies the active ones into a floater that has its bounds
void name_new_floater(Picture& floater);
// The largest feather for which `rect` has room around the outlines; at least the one that they have.
Fixed feather_margin_in(const Rect& rect, const SelectionState& state);

// Puts a copy above each selected object and selects it instead: one undo step, recorded. When
// one fails or the user cancels, no copy stays.
bool duplicate_selected_objects();
// Returns the copy, or null.
Cruiser* duplicate_selected_object(Picture& document, Cruiser& object, UndoRecord* record_or_null);

void delete_floater(Picture& document, Cruiser& object);        // the only selected one; recorded
void delete_floating_selection();       // all selected objects: one undo step, recorded

// These change every pixel of the current floater, if it is an image. No undo, no redraw.
void fill_floater_color(Picture& document, uint32_t color);
void make_floater_opaque(Picture& document);

}  // namespace canvora
