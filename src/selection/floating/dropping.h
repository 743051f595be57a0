#pragma once
#include "picture/document/cruiser.h"

// Puts floaters into the image of the current document, each by its own composite method.
// A dropped object lives on in the undo record.

namespace canvora {

struct Picture;

extern bool drop_with_mask;             // what is dropped leaves its shape behind as the selection

// Each is one undo step, and returns false after a message. Only the last is recorded.
bool drop_floaters(Picture& document);          // the selected objects, but no hidden ones if any is seen
bool drop_all_objects(Picture& document);       // hidden ones are deleted
bool drop_one_floater(Picture& document, Cruiser& object);     // selected or not

// "Drop": the floating selection, if there is one. Recorded.
void drop_selected_floaters();

// Stamps the current floater into the image, where it also stays: one undo step, recorded. Without
// `masked` it ignores transparency and composite method. False after a message or a cancel.
bool drop_floating_selection_now(Picture& document, bool masked);

}  // namespace canvora
