#pragma once
#include "selection/masks/mask_planes.h"

// Commands that make, delete and copy the masks of the current document. Each is one undo step
// and is recorded. They return false when nothing was done: the mask is of the wrong kind, the
// user cancelled, or a message was shown. The mask list may be rebuilt.

namespace canvora {

// A document's plane goes into the selection, a floater's plane into its transparency.
bool load_selection_from_mask(Picture& document, const Mask& mask, MaskOperation operation);
// The other way round. Null makes a new plane.
bool save_selection_to_mask(Picture& document, const Mask* mask_or_null, MaskOperation operation);

bool new_stored_mask();                 // of the current image floater, or else of the document
bool delete_current_mask();

// Copies by position in the document. Null makes a new plane of the document.
bool copy_current_mask(const Mask* target_or_null);
// The current plane becomes the transparency of the current floater, which is clear beyond the plane.
bool copy_mask_to_floater();

}  // namespace canvora
