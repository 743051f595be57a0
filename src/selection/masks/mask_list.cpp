/*
 * Finds masks by walking the document's list from the front, so the order of the list decides the
 * numbers that scripts and the menu use. The searches share find_mask, and some of their tests
 * count down while it walks.
 */
#include "selection/masks/mask_list.h"

#include "picture/document/picture.h"
#include "platform/controls/menus.h"

namespace canvora {

template <class Test>
static Mask* find_mask(Picture& document, Test&& test)
{
    for (Mask& mask : document.masks.list) {
        if (test(mask))
            return &mask;
    }
    return nullptr;
}

int count_masks(const Picture& document) { return int(document.masks.list.size()); }

Mask* get_mask_at_index(Picture& document, int index)
{
    return find_mask(document, [&](const Mask&) { return index-- == 0; });
}

Mask* get_mask_by_number(Picture& document, int number)
{
    // Index 0 is the image's selection, so number 1 is index 1, and numbers below 1 must be
    // refused or 0 would return it.
    return number < 1 ? nullptr : get_mask_at_index(document, number);
}

Mask* find_mask_of_plane(Picture& document, const MaskPlane& plane)
{
    return find_mask(document, [&](const Mask& mask) { return mask.plane == &plane; });
}

Mask* find_mask_by_kind_index(Picture& document, MaskKind kind, int index)
{
    // The kind is tested first, so other kinds don't use up the count. An index of 0 or less finds
    // nothing.
    return find_mask(document, [&](const Mask& mask) { return mask.kind == kind && --index == 0; });
}

int mask_kind_index(const Picture& document, const Mask& mask)
{
    int index = 0;
    for (const Mask& other : document.masks.list) {
        index += other.kind == mask.kind;
        // Compared by address, so a copy of a record gives -1. The mask counts itself, so the
        // first of its kind gives 1.
        if (&other == &mask)
            return index;
    }
    return -1;
}

int build_mask_menu(const Picture& document, Menu& menu)
{
    int number = 0, current = 0;
    for (const Mask& mask : document.masks.list) {
        if (mask.kind == MaskKind::image_selection)
            continue;
        if (number == 0 && !menu.items.empty())
            append_menu_item(&menu, {.text = "-", .enabled = false});
        append_menu_item(&menu, {.text = mask.name});
        ++number;
        if (&mask == document.masks.current)
            current = number;
    }
    return current;
}

}  // namespace canvora
