/*
 * Saves, lists, restores and deletes named layouts, each stored as two resources in the
 * preferences under ids that differ by `custom_half`. The list is read from the resources every
 * time and not kept. The menu is built in that same order, so a menu item is turned back into its
 * arrangement by position alone. Whatever changes the resources must therefore end in
 * write_arrangements, which writes the preferences and rebuilds the menu.
 */
#include "palettes/custom/arrangements.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/program_files.h"
#include "materials/color_sets/color_set_window.h"
#include "palettes/custom/custom_palettes.h"
#include "palettes/kit/construction.h"
#include "palettes/kit/layouts.h"
#include "palettes/kit/palette_format.h"
#include "palettes/windows/clean_up.h"
#include "palettes/windows/palette_window.h"
#include "platform/windows/screen.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/events/hidden_palettes.h"
#include "shell/preferences/preferences_file.h"

#include <algorithm>

namespace canvora {

namespace {

// With at most 16 arrangements and the lowest free id taken for a new one, saving uses 10000 to
// 10015 for the standard halves and 11000 to 11015 for the custom ones, so the two ranges can't
// meet.
constexpr int16_t first_id = 10000, custom_half = 1000;     // the custom half's id is that much higher
constexpr size_t most_arrangements = 16;
constexpr int16_t layouts_menu = 201, remove_dialog = 518, name_dialog = 519, replace_alert = 217;
constexpr std::string_view restore_command = "Clean Up Palettes";
constexpr int name_is_reserved = 595, layout_name_too_long = 596, too_many_arrangements = 598,
              arrangement_is_damaged = 686;
constexpr int default_layout_text = 105;

struct Arrangement {
    int16_t id = 0;
    std::string name;
};

// In the order of the menu.
std::vector<Arrangement> list_arrangements()
{
    const ResFileScope scope(prefs_res_file);
    std::vector<Arrangement> found;
    for (int index = 1; index <= mtb_count_resources(arrangement_type); ++index) {
        const Resource* layout = mtb_get_indexed_resource(arrangement_type, index);
        // Skips the custom halves, so that an arrangement is listed once: 10002 passes, its other
        // half 11002 doesn't.
        if (layout && layout->id < first_id + custom_half)
            found.push_back({layout->id, layout->name});
    }
    return found;
}

// Takes both halves, since a custom half left behind would no longer be listed and couldn't be
// chosen for removal. The caller still has to write the preferences.
void remove_halves(int16_t id)
{
    const ResFileScope scope(prefs_res_file);
    for (const int half : {0, int(custom_half)})
        mtb_remove_resource(mtb_get_resource(arrangement_type, int16_t(id + half)));
}

void write_arrangements()
{
    write_preferences();
    rebuild_layout_menu();
}

// The first item with the command is "Default"; the arrangements follow it.
int count_own_items(const Menu& menu)
{
    // The arrangements carry the same command, so it must be the first match. With "Default" at
    // index 3 the result is 4, and the first arrangement is item 5, as menu items count from 1.
    const auto first = std::ranges::find(menu.items, command_number(restore_command), &MenuItem::command);
    return int(first - menu.items.begin()) + 1;
}

// A palette that the layout doesn't mention is left as it is. The others get their folding, page,
// size and place first and become visible last, so that they appear in their final state.
void restore_palette(PaletteRecord& palette, const PaletteLayout& layout)
{
    const LayoutEntry* entry = find_layout_entry(layout, palette.palette_id);
    if (!entry)
        return;
    palette.collapsed = entry->collapsed;
    for (const auto& page : palette.states) {
        if (const LayoutEntry* of_page = find_state_layout_entry(layout, palette.palette_id, page->state_number))
            page->collapsed = of_page->collapsed;
    }
    if (palette.is_custom || palette.palette_id != controls_palette)        // which shows the page of the tool
        show_layout_page(palette, *entry);
    size_palette_window(palette);
    send_home(*palette.window, entry->home);
    if (entry->visible && !only_keeps_pages(palette))
        set_palette_visible(palette, true);
}

void restore_arrangement(const Arrangement& arrangement)
{
    const std::optional<PaletteLayout> standard = read_layout(prefs_res_file, arrangement.id, true);
    if (!standard) {
        // Without its standard half an arrangement can't be restored, so both halves go, and the
        // menu item with them.
        show_message_with(arrangement_is_damaged, arrangement.name);
        remove_halves(arrangement.id);
        return write_arrangements();
    }
    // The custom half may be missing. An empty layout then stands in for it, and the standard
    // palettes are restored all the same.
    const PaletteLayout custom =
        read_layout(prefs_res_file, int16_t(arrangement.id + custom_half), true).value_or(PaletteLayout());
    // Must come before the loop, since restore_palette only opens palettes and never closes one
    // that the layout notes as hidden.
    fold_all_palettes();
    show_palettes_again();              // what is hidden now is closed, and doesn't come back with Show Palettes
    for (PaletteRecord* palette : all_palettes())
        restore_palette(*palette, palette->is_custom ? custom : *standard);
    tear_off_stored_pages(*standard);
    apply_color_set_place(*standard);
}

}  // namespace

void rebuild_layout_menu()
{
    Menu* menu = mtb_get_menu_handle(layouts_menu);
    if (!menu)
        return;
    // Cuts off the old arrangements, so that rebuilding again doesn't list them twice.
    menu->items.resize(size_t(count_own_items(*menu)));
    for (const Arrangement& arrangement : list_arrangements())
        append_menu_item(menu, command_item(menu_text_of_name(arrangement.name), restore_command));
    adjust_menus();
}

bool restore_palette_layout(MenuChoice choice)
{
    const Menu* menu = choice.menu == layouts_menu ? mtb_get_menu_handle(layouts_menu) : nullptr;
    // Counts the arrangements from 1. "Default" gives 0 and the items above it less, so the range
    // test below turns them away, as it does a choice from another menu.
    const int position = menu ? choice.item - count_own_items(*menu) : 0;
    const std::vector<Arrangement> arrangements = list_arrangements();
    if (position < 1 || position > int(arrangements.size()))
        return false;
    restore_arrangement(arrangements[size_t(position) - 1]);
    return true;
}

// Runs the dialog until OK or Cancel. `name` changes only on OK, and each hit enables OK only if
// the field has text.
bool ask_layout_name(std::string& name, NameOf what)
{
    enum { ok = 1, cancel, field, label };
    constexpr int rename_title = 89, save_title = 91;       // each is followed by the text of the label
    constexpr size_t longest_name = 63;
    Dialog* dialog = open_dialog(name_dialog);
    if (!dialog)
        return false;
    const int title = what == NameOf::custom_palette ? rename_title : save_title;
    mtb_set_window_title(dialog, mtb_get_indexed_string(interface_strings, title));
    mtb_set_dialog_item_text(dialog, label, mtb_get_indexed_string(interface_strings, title + 1));
    const auto offer_name = [&] {
        mtb_set_dialog_item_text(dialog, field, name);
        select_dialog_text(dialog, field);
    };
    offer_name();
    mtb_show_window(dialog);
    int item = 0;
    std::string typed;
    do {
        item = next_dialog_hit();
        typed = mtb_get_dialog_item_text(dialog, field);
        enable_dialog_item(dialog, ok, !typed.empty());
        if (item == ok && typed.size() > longest_name) {
            show_message(layout_name_too_long);
            offer_name();
            // Turns the OK into a hit in the field, so that the loop goes on. Otherwise a name of
            // more than 63 bytes would be accepted.
            item = field;
        }
    } while (item > cancel);
    mtb_dispose_dialog(dialog);
    if (item == ok)
        name = typed;
    return item == ok;
}

void save_palette_layout()
{
    constexpr int replace = 1;
    std::vector<Arrangement> saved = list_arrangements();
    if (saved.size() >= most_arrangements) {
        show_message(too_many_arrangements);
        return;
    }
    std::string name = untitled_name();
    // A reserved name is refused without the question about replacing, which is asked only if the
    // name is in use. The parameter text is set before the alert, which can then show the name.
    const auto may_take_name = [&] {
        const bool reserved = name == mtb_get_indexed_string(interface_strings, default_layout_text);
        if (reserved)
            show_message_with(name_is_reserved, name);
        mtb_set_param_text(name);
        return !reserved && (std::ranges::find(saved, name, &Arrangement::name) == saved.end() ||
                             show_caution_alert(replace_alert) == replace);
    };
    do {                                // each time with the name that was typed
        if (!ask_layout_name(name, NameOf::arrangement))
            return;
    } while (!may_take_name());
    if (const auto old = std::ranges::find(saved, name, &Arrangement::name); old != saved.end()) {
        remove_halves(old->id);
        // Dropped from the list too, so that the search below may give its id to the new
        // arrangement.
        saved.erase(old);
    }
    // Takes the lowest free id: with 10000 and 10002 in use, the new arrangement gets 10001.
    int16_t id = first_id;
    while (std::ranges::find(saved, id, &Arrangement::id) != saved.end())
        ++id;
    remove_halves(id);                  // a custom half that was left alone
    write_palette_layout(id, name, true);
    write_custom_layout(prefs_res_file, int16_t(id + custom_half), name, true);
    write_arrangements();
}

void remove_palette_layout()
{
    enum { ok = 1, cancel, list = 4 };
    const std::vector<Arrangement> saved = list_arrangements();
    Dialog* dialog = saved.empty() ? nullptr : open_dialog(remove_dialog);
    if (!dialog)
        return;
    for (const Arrangement& arrangement : saved)
        dialog_item(dialog, list).list->rows.push_back(arrangement.name);
    mtb_show_window(dialog);
    int item = 0, row = 0;
    do {
        // OK is enabled only while a row is selected. Rows count from 1 in the order of `saved`
        // and 0 means none, so row 3 stands for saved[2].
        enable_dialog_item(dialog, ok, row > 0);
        item = next_dialog_hit();
        row = dialog_item_value(dialog, list);
    } while (item > cancel);
    mtb_dispose_dialog(dialog);
    if (item == ok && row > 0) {
        remove_halves(saved[size_t(row) - 1].id);
        write_arrangements();
    }
}

}  // namespace canvora
