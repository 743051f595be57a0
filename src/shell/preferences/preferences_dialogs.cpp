/*
 * Registers the preferences commands and runs the smaller dialogs for memory, undo levels and the
 * library address. Each of these opens its dialog, fills in the current values and leaves the loop
 * to run_dialog, passing one function for clicks and one that takes the values on OK. Nothing is
 * changed before OK, so Cancel has nothing to restore. Auto Build Brush has no dialog; its command
 * flips the preference, which a condition source reports to the menus.
 */
#include "shell/preferences/preferences_dialogs.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/number_fields.h"
#include "picture/tiles/tile_pool.h"
#include "picture/undo/undo.h"
#include "platform/windows/events.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"
#include "shell/preferences/preferences.h"
#include "shell/preferences/preferences_file.h"

namespace canvora {

namespace {

constexpr int16_t memory_dialog = 53, undo_dialog = 56, internet_dialog = 220;
enum Button { ok_button = 1, cancel_button = 2 };

// Shows the dialog until the user agrees with what `accept` takes, or gives up.
template <class Hit, class Accept> void run_dialog(Dialog* dialog, Hit hit, Accept accept)
{
    mtb_show_window(dialog);
    int item = next_dialog_hit();
    while (item != 0 && item != cancel_button && !(item == ok_button && accept())) {
        hit(item);
        item = next_dialog_hit();
    }
    mtb_dispose_dialog(dialog);
}

void run_windows_prefs()
{
    // Inside this function fast_blending is the number of the item; the preference is reached
    // through general_prefs.
    enum { all_memory = 3, half_memory = 4, fast_blending = 8 };
    Dialog* dialog = open_dialog(memory_dialog);
    if (!dialog)
        return;
    choose_dialog_radio(dialog, all_memory, half_memory, general_prefs.half_memory_for_tiles ? half_memory : all_memory);
    set_dialog_item_value(dialog, fast_blending, general_prefs.fast_blending);
    const auto hit = [&](int item) {
        if (item == all_memory || item == half_memory)
            choose_dialog_radio(dialog, all_memory, half_memory, item);
        else if (item == fast_blending)
            toggle_dialog_item(dialog, fast_blending);
    };
    run_dialog(dialog, hit, [&] {
        const bool half = dialog_item_value(dialog, half_memory);
        // Compared before the preference is overwritten, so the tiles are told only of a real
        // change. save_general_prefs doesn't pass this setting on, unlike fast_blending.
        if (half != general_prefs.half_memory_for_tiles)
            use_half_memory_for_tiles(half);
        general_prefs.half_memory_for_tiles = half;
        general_prefs.fast_blending = dialog_item_value(dialog, fast_blending);
        save_general_prefs();
        return true;
    });
}

void run_undo_prefs()
{
    enum { levels = 3 };
    Dialog* dialog = open_dialog(undo_dialog);
    if (!dialog)
        return;
    set_item_text_int(dialog, levels, undo_levels);
    select_dialog_text(dialog, levels);
    run_dialog(dialog, [](int) {}, [&] {
        int16_t value = 0;
        // A number that can't be read, or lies outside 1 to max_undo_levels, keeps the dialog
        // open.
        if (!get_item_short(dialog, levels, value) || value < 1 || value > max_undo_levels) {
            mtb_beep(1);
            return false;
        }
        // The order matters: store_undo_levels takes undo_levels, not `value`, and only puts it
        // into the record, which write_preferences then brings to the file.
        set_undo_levels(value);
        store_undo_levels();
        write_preferences();
        return true;
    });
}

void run_internet_prefs()
{
    enum { address_title = 3, address = 4 };
    Dialog* dialog = open_dialog(internet_dialog);
    if (!dialog)
        return;
    // The record keeps the address in a field of 64 bytes, which has room for 63 of text.
    dialog_item(dialog, address).max_bytes = 63;
    mtb_set_dialog_item_text(dialog, address, library_address);
    select_dialog_text(dialog, address);
    const auto hit = [&](int item) {
        if (item == address_title)
            select_dialog_text(dialog, address);
    };
    run_dialog(dialog, hit, [&] {
        library_address = mtb_get_dialog_item_text(dialog, address);
        save_internet_prefs();
        return true;
    });
}

void run_toggle_auto_build_brush()
{
    general_prefs.auto_build_brush = !general_prefs.auto_build_brush;
    save_general_prefs();
    // Comes after the change, as the condition registered below reads the preference itself.
    adjust_menus();
}

}  // namespace

void register_preferences_commands()
{
    static constexpr Command commands[] = {
        {"General Prefs", [](const CommandArgs&) { run_general_prefs(); }},
        {"Undo Prefs", [](const CommandArgs&) { run_undo_prefs(); }},
        {"Windows Prefs", [](const CommandArgs&) { run_windows_prefs(); }},
        {"Internet Prefs", [](const CommandArgs&) { run_internet_prefs(); }},
        {"Toggle Auto Build Brush", [](const CommandArgs&) { run_toggle_auto_build_brush(); }},
    };
    register_commands(commands);
    add_condition_source([](Conditions& conditions) { conditions[Condition::auto_build] = general_prefs.auto_build_brush; });
}

}  // namespace canvora
