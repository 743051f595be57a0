#pragma once
#include "picture/document/masks.h"

// Finds masks in a document's list. Records are valid until the list is rebuilt, which every
// change of masks or objects does. The searches return null when there is no such mask.

namespace canvora {

struct Menu;

int count_masks(const Picture& document);
Mask* get_mask_at_index(Picture& document, int index);          // from 0
Mask* get_mask_by_number(Picture& document, int number);        // from 1, without the image's selection
Mask* find_mask_of_plane(Picture& document, const MaskPlane& plane);

// Scripts name a mask by its kind and its place among those of that kind, from 1.
Mask* find_mask_by_kind_index(Picture& document, MaskKind kind, int index);
int mask_kind_index(const Picture& document, const Mask& mask);         // -1 if it is not in the list

// The picture whose size and coordinates the mask has.
inline Picture& owner_of_mask(Picture& document, const Mask& mask) { return mask.floater ? *mask.floater : document; }

// Appends all masks but the image's selection, after a line if the menu has items. Returns the
// place of the current mask among them, from 1, or 0.
int build_mask_menu(const Picture& document, Menu& menu);

}  // namespace canvora
