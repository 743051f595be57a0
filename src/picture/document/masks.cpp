/*
 * Keeps a document's list of masks, the planes that hold stored masks, and the flags that say what
 * the view shows. A Mask record in the document's list only points to its floater and plane;
 * planes belong to the picture they mask. Visibility lives in the planes and in PictureMasks, and
 * the view flags are derived from it, so a change there must be followed by update_mask_view_flags
 * for a floater or recount_mask_view for a document.
 */
#include "picture/document/masks.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "platform/windows/events.h"

#include <algorithm>
#include <utility>

namespace canvora {

constexpr int stored_mask_name = 14, floater_mask_suffix = 23;
constexpr int too_many_masks = 569;

std::string default_mask_name(Picture& owner, MaskKind kind)
{
    std::string name = kind == MaskKind::floater || kind == MaskKind::floater_stored
                           ? owner.name + mtb_get_indexed_string(interface_strings, floater_mask_suffix)
                           : mtb_get_indexed_string(interface_strings, stored_mask_name);
    // Each call uses up a number of the owner, so a name should be asked for only when it will be
    // used.
    if (kind != MaskKind::floater)
        name += ' ' + std::to_string(owner.masks.next_number++);
    return name;
}

Mask& add_mask_record(Picture& document, Picture& owner, MaskKind kind, std::string_view name, MaskPlane* plane)
{
    const bool of_floater = kind == MaskKind::floater || kind == MaskKind::floater_stored;
    Mask mask{kind, {}, of_floater ? &owner : nullptr, plane};
    // A floater's own mask is always named after the floater, whatever name was passed.
    mask.name = name.empty() || kind == MaskKind::floater ? default_mask_name(owner, kind) : cut_text(name, 67);
    std::list<Mask>& list = document.masks.list;
    // Kind 3 is listed before kind 2. The new record goes before the first one of a later rank, so
    // masks of one kind stay in the order in which they were added.
    static constexpr int order[] = {0, 1, 3, 2};        // of the kinds in the list
    const auto place = std::find_if(list.begin(), list.end(), [&](const Mask& other) {
        return order[int(other.kind)] > order[int(kind)];
    });
    return *list.insert(place, std::move(mask));
}

void delete_mask_record(Picture& document, Mask& mask)
{
    std::list<Mask>& list = document.masks.list;
    // Found by address: the mask must be a record in this document's list, not a copy of one.
    const auto place = std::find_if(list.begin(), list.end(), [&](const Mask& other) { return &other == &mask; });
    if (document.masks.current == &mask) {
        const auto next = std::next(place);
        // The next mask becomes current, or the previous one if the last was deleted, or none if
        // the list will be empty.
        document.masks.current = next != list.end() ? &*next : place != list.begin() ? &*std::prev(place) : nullptr;
    }
    if (mask.kind == MaskKind::floater) {
        mask.floater->masks.floater_shown = false;
        update_mask_view_flags(*mask.floater);
    }
    // Must come last, because `mask` refers to the record that is freed here. Its plane is left
    // alone.
    list.erase(place);
}

Mask* get_current_mask(const Picture* picture_or_null)
{
    return picture_or_null ? picture_or_null->masks.current : nullptr;
}

void set_current_mask(Picture& document, Mask* mask_or_null)
{
    const bool of_image = mask_or_null && mask_or_null->kind == MaskKind::image_selection;
    // Choosing a mask other than the image selection ends the selection first.
    if (mask_or_null && !of_image)
        selection_hooks.end(document);
    if ((of_image || (mask_or_null && mask_or_null->kind == MaskKind::floater)) && document.current_cruiser)
        set_target_rect(document, document.current_cruiser->bounds);
    document.masks.current = mask_or_null;
    palette_hooks.redraw_controls("Mask List");
}

void select_matching_mask(Picture& document, const Mask& description)
{
    std::list<Mask>& list = document.masks.list;
    // The name plays no part in the match. Without a match the first mask becomes current, and
    // unlike set_current_mask this calls no hooks.
    auto match = std::find_if(list.begin(), list.end(), [&](const Mask& mask) {
        return mask.kind == description.kind && mask.floater == description.floater && mask.plane == description.plane;
    });
    if (match == list.end())
        match = list.begin();
    document.masks.current = match == list.end() ? nullptr : &*match;
}

const MaskPlane* find_visible_mask_plane(const Picture& picture)
{
    const std::list<MaskPlane>& planes = picture.masks.planes;
    const auto shown = std::find_if(planes.begin(), planes.end(), [](const MaskPlane& plane) { return plane.shown; });
    return shown == planes.end() ? nullptr : &*shown;
}

bool is_mask_visible(const Picture& document, const Mask* mask_or_null)
{
    if (!mask_or_null)
        return true;
    // The plane is asked first, because a floater's stored mask has both a plane and a floater.
    if (mask_or_null->plane)
        return mask_or_null->plane->shown;
    return mask_or_null->floater ? mask_or_null->floater->masks.floater_shown : !document.masks.image_hidden;
}

static bool make_unselected_plane(TiledBuffer& plane, const Picture& owner)
{
    // A mask takes one byte per pixel, so four fit in a tile's pixel. A width of 10 needs (10 + 3)
    // / 4 = 3.
    if (!new_tiled_buffer(plane, (owner.width + 3) / 4, owner.height))
        return false;
    for (int i = 0; i < plane.columns * plane.rows; ++i) {
        Tile* tile = load_tile_to_fill(plane, i % plane.columns, i / plane.columns);
        if (!tile)
            return false;
        std::fill_n(tile->pixels, tile_pixels, 0xFFFFFFFF);
    }
    return true;
}

MaskPlane* new_mask_plane(Picture& document, Picture& owner, std::string_view name)
{
    if (owner.masks.planes.size() >= max_mask_planes) {
        show_note_message(too_many_masks);
        return nullptr;
    }
    MaskPlane mask;
    // Done before the name is made, so that a failure uses up no number.
    if (!make_unselected_plane(mask.plane, owner)) {
        show_message(no_memory_for_picture);
        return nullptr;
    }
    const MaskKind kind = &owner == &document ? MaskKind::stored : MaskKind::floater_stored;
    mask.name = name.empty() ? default_mask_name(owner, kind) : cut_text(name, 63);
    mask.shown = true;
    // The list never moves its elements, so the pointer stays valid while others are added. This
    // adds no record to the document's mask list and leaves the view flags as they are.
    return &owner.masks.planes.emplace_back(std::move(mask));
}

void update_mask_view_flags(Picture& floater)
{
    // A floater shows either its image or a mask, never one over the other.
    floater.look.show_mask = floater.masks.image_hidden = floater.masks.floater_shown || find_visible_mask_plane(floater);
    floater.masks.overlay = false;
}

int recount_mask_view(Picture& document)
{
    PictureMasks& masks = document.masks;
    const int shown = int(std::ranges::count(masks.planes, true, &MaskPlane::shown));
    document.look.show_mask = shown > 0;
    // The image can stay hidden only while exactly one plane is shown. With none or several it
    // comes back, and this must be settled before the overlay is derived from it.
    masks.image_hidden &= shown == 1;
    masks.overlay = shown > 0 && !masks.image_hidden;
    return shown;
}

int set_mask_visible(Picture& document, Mask& mask, bool on)
{
    // Read before anything changes, to tell below whether a redraw is needed.
    const bool was_visible = is_mask_visible(document, &mask);
    if (mask.floater && on) {       // a floater shows one of its masks at a time
        mask.floater->masks.floater_shown = false;
        for (MaskPlane& plane : mask.floater->masks.planes)
            plane.shown = false;
    }
    if (mask.plane)
        mask.plane->shown = on;
    else if (mask.floater)
        mask.floater->masks.floater_shown = on;
    else if (on || recount_mask_view(document) == 1)
        document.masks.image_hidden = !on;
    else
        mtb_beep(1);
    if (mask.floater)
        update_mask_view_flags(*mask.floater);
    // Counts the document's own planes, even if the mask belongs to a floater.
    const int shown = recount_mask_view(document);
    if (is_mask_visible(document, &mask) != was_visible)
        invalidate_picture_rect(document, mask.floater ? mask.floater->bounds : whole_picture(document));
    return shown;
}

void force_mask_view(Picture& document, bool on)
{
    static bool image_was_hidden = false;
    if (on) {
        // There is one memory for all documents, so calls must alternate between on and off for
        // the same document. A second `on` would remember the forced state instead of the real
        // one.
        image_was_hidden = std::exchange(document.masks.image_hidden, true);
        document.look.show_mask = true;
        document.masks.overlay = false;
    } else {
        // Restored before the recount, which reads it and clears it unless exactly one plane is
        // shown.
        document.masks.image_hidden = image_was_hidden;
        recount_mask_view(document);
    }
}

}  // namespace canvora
