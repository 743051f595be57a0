/*
 * Runs the modal dialog that turns a menu command into a push button on a custom palette. While it
 * is open, choices from the menus go to a callback, which keeps the latest button in a structure
 * shared with the dialog loop and must find the open dialog there. After OK the button is built on
 * the chosen palette, or on a new one, and the custom palettes are saved.
 */
#include "palettes/custom/tear_off_menu.h"

#include "foundation/dialogs/dialog_tools.h"
#include "palettes/custom/custom_palettes.h"
#include "palettes/kit/palette_files.h"
#include "palettes/windows/free_places.h"
#include "palettes/windows/palette_window.h"
#include "shell/commands/command_table.h"
#include "shell/commands/menu_commands.h"

namespace canvora {

namespace {

constexpr int16_t tear_off_dialog = 528, destinations_menu = 524;
enum Item { ok = 1, cancel = 2, command_text = 5, destination_popup = 7 };
// Popup value 3 is custom palette 1, as 3 - 2 = 1.
constexpr int items_before_palettes = 2;        // "New Palette" and a line

struct Asking {
    Dialog* dialog = nullptr;
    std::unique_ptr<PaletteObject> button;      // for the command that was chosen last
} asking;

// While choices are captured, the items that can't become buttons are disabled.
void take_choice(MenuChoice choice)
{
    const Menu* menu = mtb_get_menu_handle(choice.menu);
    // Item numbers count from 1, so {0, 0} ends here and the subtraction below can't wrap.
    if (!menu || !menu->enabled || choice.item < 1 || !mtb_is_menu_item_enabled(menu, choice.item))
        return;
    const MenuItem& item = menu->items[size_t(choice.item) - 1];
    if (!item.command)
        return;
    asking.button = make_command_button(command_entry(item.command).name, lasting_item_text(item));
    mtb_set_dialog_item_text(asking.dialog, command_text, asking.button->label);
    enable_dialog_item(asking.dialog, ok, true);
}

std::unique_ptr<Menu> list_destinations()
{
    std::unique_ptr<Menu> menu = copy_menu_resource(destinations_menu);
    if (!custom_palette_ring.empty())
        append_menu_item(menu.get(), {"-"});
    // Ends at the first null. The order must stay that of nth_custom_palette, as the destination
    // is read back by its position.
    for (int n = 1; const PaletteRecord* palette = nth_custom_palette(n); ++n)
        append_menu_item(menu.get(), {menu_text_of_name(palette->name)});
    return menu;
}

bool add_button(const PaletteObject& button, PaletteRecord* palette_or_null)
{
    constexpr Point first_place = {100, 100};
    if (palette_or_null) {
        if (!palette_visible(palette_or_null))
            toggle_palette(palette_or_null);
        return build_custom_palette_button(button, *palette_or_null, std::nullopt) != nullptr;
    }
    PaletteRecord* made = build_custom_palette(first_place, button);
    if (made)
        move_clear_of_palettes(*made->window);
    return made != nullptr;
}

}  // namespace

void run_tear_off_menu(MenuChoice choice)
{
    mtb_highlight_menu(0);
    Dialog* dialog = open_dialog(tear_off_dialog);
    if (!dialog)
        return;
    asking = {dialog, nullptr};
    mtb_build_popup_control(dialog, destination_popup, list_destinations(), 1);
    enable_dialog_item(dialog, ok, false);
    capture_menu_choices(take_choice);
    take_choice(choice);
    mtb_show_window(dialog);
    int item = 0;
    do
        mtb_modal_dialog(menu_capture_filter, item);
    while (item != ok && item != cancel && !quit_requested);
    // The callback writes into the dialog, so capturing ends before the dialog goes. The popup has
    // to be read before that too.
    capture_menu_choices(nullptr);
    PaletteRecord* destination = nth_custom_palette(mtb_get_popup_value(dialog, destination_popup) - items_before_palettes);
    mtb_dispose_dialog(dialog);
    const std::unique_ptr<PaletteObject> button = std::move(asking.button);
    if (item == ok && button && add_button(*button, destination))
        save_custom_palettes();
}

}  // namespace canvora
