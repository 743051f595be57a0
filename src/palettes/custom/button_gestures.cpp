/*
 * Follows the mouse when an item is dragged out of a drawer, and when a press in a custom palette
 * resizes it or moves or deletes a button. A button carried to another palette is first built
 * there from the old one and only then removed here, so a failed drop loses nothing. The palettes
 * are saved once a gesture has changed something.
 */
#include "palettes/custom/button_gestures.h"

#include "foundation/basics/rects.h"
#include "palettes/custom/button_places.h"
#include "palettes/custom/custom_palettes.h"
#include "palettes/custom/library_buttons.h"
#include "palettes/drawers/drawer.h"
#include "palettes/kit/palette_files.h"
#include "palettes/windows/control_clicks.h"

#include <utility>

namespace canvora {

namespace {

// Returns true if a copy now stands on a custom palette.
bool drop_button(const PaletteObject& button, Point global)
{
    if (PaletteRecord* palette = custom_palette_at_point(global))
        return build_custom_palette_button(button, *palette, global) != nullptr;
    return build_custom_palette(global, button) != nullptr;
}

// An outline follows the pointer once that has left the button. Returns the local point of the release.
Point track_button(PaletteObject& button)
{
    const int width = rect_width(button.bounds), height = rect_height(button.bounds);
    // No position that the mouse will report, so that the first pass isn't skipped as unmoved and
    // sets the pressed look.
    Point pointer, before = {INT16_MIN, INT16_MIN};
    for (bool down = true; down;) {
        // Read before the position, and the body still runs once after the release, so that the
        // last position is that of the release.
        down = mtb_still_down();
        mtb_get_mouse(pointer);
        if (std::exchange(before, pointer) == pointer)
            continue;
        const bool on_button = mtb_point_in_rect(pointer, button.bounds);
        set_pressed_look(button, on_button);
        Point global = pointer;
        mtb_local_to_global(global);
        Rect rect = make_rect(0, 0, height, width);
        // Centers the outline on the pointer: a button 30 wide with the pointer at 100 gets 85 to
        // 115.
        offset_rect(rect, global.h - width / 2, global.v - height / 2);
        Region outline;
        if (!on_button)
            mtb_rect_region(outline, rect);
        show_drag_outline(outline);
    }
    hide_drag_outline();
    set_pressed_look(button, false);
    return pointer;
}

// Returns true if something changed.
bool drag_button(PaletteObject& button, bool deletes)
{
    // Inside its window the button is moved, or deleted with Option. Outside, it goes to another
    // or a new palette, with or without Option. A release that still counts as on its own palette,
    // or is off the desktop, changes nothing.
    const Point local = track_button(button);
    Point global = local;
    mtb_local_to_global(global);
    if (mtb_point_in_rect(local, button.palette->window->port_rect)) {
        if (!deletes)
            return move_custom_palette_control(button, local);
    } else if (custom_palette_at_point(global) == button.palette || !mtb_point_in_region(global, mtb_get_desktop_region()) ||
               !drop_button(button, global)) {
        return false;
    }
    // Comes last, since drop_button reads `button` to build the copy.
    remove_custom_palette_control(button);
    return true;
}

}  // namespace

void drop_drawer_item(Drawer& drawer, DrawerItem& item, const PaletteRecord& source, Point global)
{
    const DrawerKind* kind = find_drawer_kind(drawer.kind_name);
    if (!kind || dialog_is_open())
        return;
    // Choosing may refill the drawer. It comes first, since a brush is noted with the variant that it then has.
    const int id = item.id;
    // Copied, and the picture shared, because `item` may be gone once the drawer is refilled.
    const std::string name = item.name;
    const std::shared_ptr<Pic> icon = item.picture;
    select_drawer_item(drawer, item);
    const std::optional<LibraryRec> record = fill_library_rec(kind->item_type, name);
    // If the kind can tell its current item, that must now be the dragged one; otherwise no button
    // is made.
    const bool was_chosen = !kind->current || kind->current() == id;
    if (record && was_chosen && drop_button(*make_item_button(*record, icon.get(), source.palette_id), global))
        save_custom_palettes();
}

bool edit_custom_palette(PaletteRecord& palette, const Event& event)
{
    // The grow box needs no keys. With both keys down the press counts as taken even if no button
    // is there or a dialog is open.
    constexpr uint16_t editing_keys = command_key | shift_key;
    bool changed = false;
    if (point_in_grow_box(palette, event.where))
        changed = grow_custom_palette(palette, event.where);
    else if ((event.modifiers & editing_keys) != editing_keys)
        return false;
    else if (PaletteObject* button = dialog_is_open() ? nullptr : clickable_control_at(palette, event.where))
        changed = drag_button(*button, event.modifiers & option_key);
    if (changed)
        save_custom_palettes();
    return true;
}

}  // namespace canvora
