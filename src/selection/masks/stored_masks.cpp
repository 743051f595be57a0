/*
 * Moves masks between stored planes, the selection and floaters, and adds and deletes stored
 * masks. Each command commits a transformed floater first, begins one undo step, copies the bytes,
 * and finishes and records the step. Since commits and deselecting can rebuild the mask list, the
 * order of lookups matters: pointers are fetched again after a commit, and a mask's place is read
 * while its record is still listed.
 */
#include "selection/masks/stored_masks.h"

#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "script/recorder/recording.h"
#include "selection/masks/mask_list.h"
#include "selection/masks/mask_steps.h"
#include "selection/outlines/byte_rows.h"
#include "selection/state/frisket_rendering.h"
#include "selection/state/selection_changes.h"
#include "shell/documents/committing.h"

namespace canvora {

// Names of undo steps.
constexpr int delete_mask_step = 270, load_selection_step = 271, save_selection_step = 272, duplicate_mask_step = 273,
              copy_to_floater_step = 274;

static void load_into_selection(Picture& document, MaskPlane& plane, MaskOperation operation)
{
    deselect_all_floaters(document);
    free_object_paths(document);
    // The marquee is traced from the bytes, so it has to follow the copy.
    copy_mask_plane_tiles(document, plane, operation);
    retrace_selection_marquee(nullptr);
    set_frisket_draw_mode(MaskMode::inside);
    // Index 0 is the image's selection, which becomes the current mask in place of the loaded one.
    set_current_mask(document, get_mask_at_index(document, 0));
    refresh_selection_controls();
}

bool load_selection_from_mask(Picture& document, const Mask& mask, MaskOperation operation)
{
    const Mask* listed = commit_owner_of_mask(document, mask);
    if (!listed)
        return false;
    const Mask source = *listed;            // deselecting floaters rebuilds the list
    // Taken before the load, because mask_kind_index compares addresses and `source` is only a
    // copy.
    const int index = mask_kind_index(document, *listed);
    // Describes what gets changed, not the mask that is read. It has no plane, so begin_mask_step
    // saves the floater or the whole picture.
    const Mask target{source.floater ? MaskKind::floater : MaskKind::image_selection, {}, source.floater};
    if (!source.plane || !begin_mask_step(document, target, load_selection_step))
        return false;
    if (source.floater)
        copy_mask_plane_tiles(*source.floater, *source.plane, operation);
    else
        load_into_selection(document, *source.plane, operation);
    finish_mask_step(document, target);
    record_command("load_selection", {source.kind, index, operation});
    return true;
}

bool save_selection_to_mask(Picture& document, const Mask* mask_or_null, MaskOperation operation)
{
    // Without a mask a new one is added, and that is already an undo step, so the test below
    // begins a step only for an existing mask.
    const Mask* mask = mask_or_null ? commit_owner_of_mask(document, *mask_or_null)
                                    : add_stored_mask(document, document, new_mask_step);
    if (!mask || !mask->plane || (mask_or_null && !begin_mask_step(document, *mask, save_selection_step)))
        return false;
    copy_picture_to_mask_plane_tiles(owner_of_mask(document, *mask), *mask->plane, operation);
    finish_mask_step(document, *mask);
    // Index 0 stands for a mask that was made by this command.
    record_command("save_selection", {mask->kind, mask_or_null ? mask_kind_index(document, *mask) : 0, operation});
    finish_object_change(document);
    return true;
}

bool new_stored_mask()
{
    Picture& document = *current_picture;
    // The next rendering of a transform would not know the new mask.
    if (Cruiser* object = document.current_cruiser; object && has_pending_transform(*object) && !commit_to_image_floater(*object))
        return false;
    // With a current floater the new mask belongs to it and takes its size; otherwise it belongs
    // to the document.
    Picture* floater = image_of(document.current_cruiser);
    Mask* mask = add_stored_mask(document, floater ? *floater : document, new_mask_step);
    if (!mask)
        return false;
    record_command("new_mask", {mask->kind, mask_kind_index(document, *mask)});
    finish_mask_step(document, *mask);
    set_current_mask(document, mask);
    finish_object_change(document);
    return true;
}

bool delete_current_mask()
{
    Picture& document = *current_picture;
    Mask* mask = get_current_mask(&document);
    if (!mask || !mask->plane || !commit_owner_of_mask(document, *mask))
        return false;
    // The commit may have rebuilt the list, so the earlier pointer can't be used any more.
    mask = get_current_mask(&document);
    UndoRecord* record = begin_undo(document, undo_mask_removed, delete_mask_step);
    if (!record) {
        report_no_room_for_undo();
        return false;
    }
    Picture& owner = owner_of_mask(document, *mask);
    // Recording and finishing both read the mask's record, so they come before it is deleted.
    // `owner` is taken beforehand because it is still needed afterwards.
    record_command("delete_mask", {mask->kind, mask_kind_index(document, *mask)});
    finish_mask_step(document, *mask);
    note_mask_removed(record, owner, *mask->plane);
    delete_mask_record(document, *mask);
    if (&owner != &document)
        update_mask_view_flags(owner);
    recount_mask_view(document);
    finish_object_change(document);
    return true;
}

static Rect place_of(const Picture& document, const Mask& mask)
{
    return mask.floater ? mask.floater->bounds : whole_picture(document);
}

// `area` is in the document's coordinates. What the source doesn't cover of it becomes 255.
static void copy_mask_area(Picture& document, const Mask& source, const Mask& target, const Rect& area)
{
    const BytePlane from = bytes_of(owner_of_mask(document, source), source.plane);
    const BytePlane to = bytes_of(owner_of_mask(document, target), target.plane);
    const Rect from_place = place_of(document, source), to_place = place_of(document, target);
    std::vector<uint8_t> bytes(size_t(rect_width(area)));
    for (int y = area.top; y < area.bottom; ++y) {
        // Moves from document coordinates to those of each mask: with area.left 50, a source
        // placed at 40 is read from column 10, and a target placed at 0 is written from column 50.
        read_byte_row(from, y - from_place.top, area.left - from_place.left, bytes);
        write_byte_row(to, y - to_place.top, area.left - to_place.left, bytes);
    }
    finish_mask_step(document, target);
}

bool copy_current_mask(const Mask* target_or_null)
{
    Picture& document = *current_picture;
    // Replaces the pointer with the row of the new list. The source is looked up after this for
    // the same reason.
    if (target_or_null && !(target_or_null = commit_owner_of_mask(document, *target_or_null)))
        return false;
    const Mask* source = get_current_mask(&document);
    if (!source || source->kind == MaskKind::image_selection ||
        (target_or_null && target_or_null->kind == MaskKind::image_selection))
        return false;
    const Rect target_place = target_or_null ? place_of(document, *target_or_null) : whole_picture(document);
    Rect shared;
    // Masks that don't overlap are refused before an undo step is begun or a mask added.
    if (!mtb_intersect_rect(place_of(document, *source), target_place, shared))
        return false;
    const Mask* target = target_or_null ? target_or_null : add_stored_mask(document, document, duplicate_mask_step);
    if (!target || (target_or_null && !begin_mask_step(document, *target, duplicate_mask_step)))
        return false;
    // A stored target is written over its whole place, so parts outside the source become 255. A
    // floater's own transparency changes only where both overlap and keeps the rest.
    copy_mask_area(document, *source, *target, target->plane ? target_place : shared);
    record_command("proc_copy_mask", {source->kind, mask_kind_index(document, *source), target->kind,
                                      target_or_null ? mask_kind_index(document, *target) : 0});
    finish_object_change(document);
    return true;
}

bool copy_mask_to_floater()
{
    Picture& document = *current_picture;
    const Mask* target = find_mask_by_kind_index(document, MaskKind::floater, 1);
    const Mask* source = get_current_mask(&document);
    // Checked before the commit too, so that a transform isn't committed when there is nothing to
    // copy.
    if (!source || !source->plane || !target)
        return false;
    target = commit_owner_of_mask(document, *target);
    source = get_current_mask(&document);       // the commit may have made the list anew
    if (!source || !source->plane || !target || !begin_mask_step(document, *target, copy_to_floater_step))
        return false;
    // Covers the floater's whole bounds, so here parts outside the source become 255, unlike in
    // copy_current_mask.
    copy_mask_area(document, *source, *target, target->floater->bounds);
    // A floater has no transparency with index 0, so that stands for this command.
    record_command("proc_copy_mask", {source->kind, mask_kind_index(document, *source), MaskKind::floater, 0});
    return true;
}

}  // namespace canvora
