#include "picture/document/masks.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"

#include <algorithm>

namespace canvora {

constexpr int stored_mask_name = 14, floater_mask_suffix = 23;

std::string default_mask_name(Picture& owner, MaskKind kind)
{
    std::string name = kind == MaskKind::floater || kind == MaskKind::floater_stored
                           ? owner.name + mtb_get_indexed_string(interface_strings, floater_mask_suffix)
                           : mtb_get_indexed_string(interface_strings, stored_mask_name);
    if (kind != MaskKind::floater)
        name += ' ' + std::to_string(owner.masks.next_number++);
    return name;
}

Mask& add_mask_record(Picture& document, Picture& owner, MaskKind kind, std::string_view name, MaskPlane* plane)
{
    const bool of_floater = kind == MaskKind::floater || kind == MaskKind::floater_stored;
    Mask mask{kind, {}, of_floater ? &owner : nullptr, plane};
    mask.name = name.empty() || kind == MaskKind::floater ? default_mask_name(owner, kind) : cut_text(name, 67);
    std::list<Mask>& list = document.masks.list;
    static constexpr int order[] = {0, 1, 3, 2};        // of the kinds in the list
    const auto place = std::find_if(list.begin(), list.end(), [&](const Mask& other) {
        return order[int(other.kind)] > order[int(kind)];
    });
    return *list.insert(place, std::move(mask));
}

void delete_mask_record(Picture& document, Mask& mask)
{
    std::list<Mask>& list = document.masks.list;
    const auto place = std::find_if(list.begin(), list.end(), [&](const Mask& other) { return &other == &mask; });
    if (document.masks.current == &mask) {
        const auto next = std::next(place);
        document.masks.current = next != list.end() ? &*next : place != list.begin() ? &*std::prev(place) : nullptr;
    }
    list.erase(place);
}

Mask* get_current_mask(const Picture* picture_or_null)
{
    return picture_or_null ? picture_or_null->masks.current : nullptr;
}

void set_current_mask(Picture& document, Mask* mask_or_null)
{
    const bool of_image = mask_or_null && mask_or_null->kind == MaskKind::image_selection;
    if (mask_or_null && !of_image && query_selection(&document) && selection_tools.deselect)
        selection_tools.deselect(document);
    if ((of_image || (mask_or_null && mask_or_null->kind == MaskKind::floater)) && document.current_cruiser)
        set_target_rect(document, document.current_cruiser->bounds);
    document.masks.current = mask_or_null;
    if (object_palettes.redraw_masks)
        object_palettes.redraw_masks();
}

void select_matching_mask(Picture& document, const Mask& description)
{
    std::list<Mask>& list = document.masks.list;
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
    if (mask_or_null->plane)
        return mask_or_null->plane->shown;
    return mask_or_null->floater ? mask_or_null->floater->masks.floater_shown : !document.masks.image_hidden;
}

}  // namespace canvora
