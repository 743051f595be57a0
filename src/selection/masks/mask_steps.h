#pragma once
#include "picture/document/masks.h"

// What the mask commands share: beginning, finishing and taking back their undo step.

namespace canvora {

struct UndoRecord;

constexpr int new_mask_step = 269;          // the name of an undo step

// The next rendering of a transformed floater would take back a change of its masks, so it is committed first.
// That makes the mask list anew. Returns the same row of the new list, or null after a message.
const Mask* commit_owner_of_mask(Picture& document, const Mask& mask);

struct MaskStep {
    bool goes_on = false;                   // false: the user cancelled
    UndoRecord* record = nullptr;           // null without undo
    explicit operator bool() const { return goes_on; }
};
// Saves all of a mask of any kind. A floater's mask must be that of the current floater.
MaskStep begin_mask_step(Picture& document, const Mask& mask, int name_index);

// If the user has cancelled: takes the step back, clears user_abort and returns true.
bool take_back_if_cancelled(Picture& document, UndoRecord* record_or_null);

// After the mask's bytes were changed: marks the document and redraws.
void finish_mask_step(Picture& document, const Mask& mask);

// Adds a plane and its record as an undo step. Null after a message, or when there is no room.
Mask* add_stored_mask(Picture& document, Picture& owner, int name_index);

}  // namespace canvora
