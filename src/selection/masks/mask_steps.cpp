/*
 * Gives the mask commands their common frame: commit a transformed owner, save the mask for undo,
 * then finish the change or take it back. A cancel travels through user_abort, which is cleared
 * wherever it is read, so each cancel is handled once.
 */
#include "selection/masks/mask_steps.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "selection/masks/mask_list.h"
#include "shell/documents/committing.h"

#include <utility>

namespace canvora {

const Mask* commit_owner_of_mask(Picture& document, const Mask& mask)
{
    if (!mask.floater || !has_pending_transform(*mask.floater))
        return &mask;
    // The commit rebuilds the list, so kind and place are noted first and used to find the row
    // again. `mask` must be the list's own record, not a copy, or its place would be -1.
    const MaskKind kind = mask.kind;
    const int index = mask_kind_index(document, mask);
    return commit_to_image_floater(*mask.floater) ? find_mask_by_kind_index(document, kind, index) : nullptr;
}

MaskStep begin_mask_step(Picture& document, const Mask& mask, int name_index)
{
    UndoRecord* record = nullptr;
    // A floater's stored mask has a plane and a floater, so the plane must be tested first.
    if (mask.plane)
        record = save_undo_plane(document, owner_of_mask(document, mask), *mask.plane, name_index);
    else if (mask.floater)
        record = save_floater_undo(document, name_index);
    else
        record = save_undo_rect(document, whole_picture(document), name_index);
    keep_selection_in_undo(record);
    return {!std::exchange(user_abort, false), record};
}

bool take_back_if_cancelled(Picture& document, UndoRecord* record_or_null)
{
    if (!std::exchange(user_abort, false))
        return false;
    // Undo runs only if this step is still the newest, as otherwise it would take back an older
    // one. Without it the partly written bytes stay, so the document counts as changed.
    if (record_or_null && record_or_null == newest_undo_record(&document))
        perform_undo(true);
    else
        document.changed = true;
    invalidate_picture_rect(document, whole_picture(document));
    return true;
}

void finish_mask_step(Picture& document, const Mask& mask)
{
    if (mask.kind == MaskKind::floater) {
        // Its outlines stay, but no longer tell what is seen of it.
        SelectionState& state = mask.floater->selection;
        state.outline_selection = false;
        state.pixel_selection = true;
        state.selection_bounds = whole_picture(*mask.floater);
    }
    invalidate_picture_rect(document, mask.floater ? mask.floater->bounds : whole_picture(document));
    document.changed = true;
    adjust_menus();
}

Mask* add_stored_mask(Picture& document, Picture& owner, int name_index)
{
    MaskPlane* plane = new_mask_plane(document, owner, {});
    if (!plane)
        return nullptr;
    UndoRecord* record = begin_undo(document, undo_mask_added, name_index);
    if (!record) {
        // Removes the plane just added, which is the last one, so that no plane stays without a
        // record in the list.
        owner.masks.planes.pop_back();
        report_no_room_for_undo();
        return nullptr;
    }
    note_mask_added(record, owner, *plane);
    const MaskKind kind = &owner == &document ? MaskKind::stored : MaskKind::floater_stored;
    Mask& mask = add_mask_record(document, owner, kind, plane->name, plane);
    set_mask_visible(document, mask, true);
    return &mask;
}

}  // namespace canvora
