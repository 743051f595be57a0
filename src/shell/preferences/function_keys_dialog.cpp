/*
 * Lets the user assign menu commands to function keys. While the dialog is open, menu choices are
 * captured and handed to record_key_capture_choice, which remembers the command in `assigning`
 * until the Assign button copies it into function_keys. The state is shared at file level because
 * the capture callback receives nothing but the choice. Assignments take effect at once, there is
 * no way to cancel them, and they are saved when the dialog closes.
 */
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "platform/files/resources.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/menu_commands.h"
#include "shell/preferences/function_keys.h"

// The user chooses a key, points out a command in the menus and assigns it.

namespace canvora {

namespace {

enum Item { ok_item = 1, assign_item = 2, key_item = 3, command_item_text = 5, shift_item = 9, list_item = 11 };

constexpr int16_t keys_dialog = 501, list_dialog = 199, keys_menu = 504;
constexpr int list_rows_item = 2;       // in list_dialog
constexpr int key_row_format = 93, shift_key_row_format = 94;
constexpr int menu_key = 10;            // F10 opens the menus

struct Assigning {
    Dialog* dialog = nullptr;
    FunctionKey chosen;
} assigning;

// The popup counts from 1, so F3 with the Shift box on gives function_keys[2][1]. The dialog must
// be open, as both indexes are read from its controls.
FunctionKey& shown_key()
{
    return function_keys[mtb_get_popup_value(assigning.dialog, key_item) - 1]
                        [dialog_item_value(assigning.dialog, shift_item) != 0];
}

void show_text(std::string_view text) { mtb_set_dialog_item_text(assigning.dialog, command_item_text, text); }

void record_key_capture_choice(MenuChoice choice)
{
    const Menu* menu = mtb_get_menu_handle(choice.menu);
    // Items count from 1, and 0 means that nothing was chosen; the text of the shown key then
    // comes back. An item without a command shows an empty text and turns Assign off.
    const MenuItem* item = menu && choice.item ? &menu->items[size_t(choice.item) - 1] : nullptr;
    assigning.chosen = {};
    if (item && item->command) {
        assigning.chosen.command = command_entry(item->command).name;
        assigning.chosen.text = lasting_item_text(*item);
    }
    show_text(item ? assigning.chosen.text : shown_key().text);
    enable_dialog_item(assigning.dialog, assign_item, !assigning.chosen.command.empty());
}

void show_function_key_list()
{
    Dialog* dialog = open_dialog(list_dialog);
    if (!dialog)
        return;
    for (const bool shift : {false, true}) {
        const std::string format = mtb_get_indexed_string(interface_strings, shift ? shift_key_row_format : key_row_format);
        for (int key = 1; key <= function_key_count; ++key) {
            // F10 can't be assigned, so it gets no row: 11 rows without Shift, then 11 with it.
            if (key != menu_key)
                dialog_item(dialog, list_rows_item).list->rows.push_back(
                    fill_format(format, {std::to_string(key), function_keys[key - 1][shift].text}));
        }
    }
    mtb_show_window(dialog);
    int item = 0;
    while (item != ok_item && !quit_requested)
        mtb_modal_dialog(dialog_key_filter, item);
    mtb_dispose_dialog(dialog);
}

void take_item(int item)
{
    switch (item) {
    case shift_item:
        set_dialog_item_value(assigning.dialog, shift_item, !dialog_item_value(assigning.dialog, shift_item));
        show_text(shown_key().text);
        break;
    // `chosen` is kept after this, so the same command can be assigned again to another key.
    // Falling through shows the new text of the key.
    case assign_item:
        shown_key() = assigning.chosen;
        [[fallthrough]];
    case key_item:
        show_text(shown_key().text);
        break;
    case list_item:
        show_function_key_list();
        break;
    }
}

}  // namespace

void run_function_keys_dialog()
{
    assigning = {open_dialog(keys_dialog), {}};
    if (!assigning.dialog)
        return;
    std::unique_ptr<Menu> keys = copy_menu_resource(keys_menu);
    // This has to happen before the menu is moved into the popup control.
    mtb_disable_menu_item(keys.get(), menu_key);
    mtb_build_popup_control(assigning.dialog, key_item, std::move(keys), 1);
    enable_dialog_item(assigning.dialog, assign_item, false);
    show_text(shown_key().text);
    mtb_show_window(assigning.dialog);

    capture_menu_choices(record_key_capture_choice);
    int item = 0;
    while (item != ok_item && !quit_requested) {
        mtb_modal_dialog(menu_capture_filter, item);
        take_item(item);
    }
    // The callback writes into the dialog, so capturing ends before the dialog is disposed of.
    capture_menu_choices(nullptr);
    mtb_dispose_dialog(assigning.dialog);
    save_function_keys();
}

}  // namespace canvora
