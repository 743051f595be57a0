/*
 * Keeps the table of commands assigned to the function keys and runs them when a key is pressed.
 * The table is filled from the preferences file by load_function_keys and written back by
 * save_function_keys. A key press goes through run_function_key, which looks up the command's
 * name, to run_command_by_key, which brings the menus up to date and refuses a command whose menu
 * item is disabled.
 */
#include "shell/preferences/function_keys.h"

#include "foundation/files/program_files.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"
#include "shell/commands/menu_commands.h"
#include "shell/preferences/preferences_file.h"

#include <algorithm>
#include <string_view>

namespace canvora {

FunctionKey function_keys[function_key_count][2];

// 'PFKY' 1 to 12 hold four fields of 64 bytes: text, text with Shift, command, command with Shift.
static constexpr size_t field_size = 64;

void load_function_keys()
{
    ResFileScope preferences(prefs_res_file);
    for (int key = 0; key < function_key_count; ++key) {
        FunctionKey(&pair)[2] = function_keys[key];
        pair[0] = pair[1] = {};
        // A record that is missing or isn't exactly 256 bytes long leaves both entries of its key
        // empty, as they were cleared just before.
        const Resource* stored = mtb_get_resource(type_code("PFKY"), int16_t(key + 1));
        if (!stored || stored->data.size() != 4 * field_size)
            continue;
        ByteReader in{stored->data};
        for (std::string* field : {&pair[0].text, &pair[1].text, &pair[0].command, &pair[1].command})
            *field = read_counted_string(in, field_size);
    }
}

bool save_function_keys()
{
    ResFileScope preferences(prefs_res_file);
    for (int key = 0; key < function_key_count; ++key) {
        const FunctionKey(&pair)[2] = function_keys[key];
        ByteWriter out;
        for (const std::string* field : {&pair[0].text, &pair[1].text, &pair[0].command, &pair[1].command})
            write_counted_string(out, *field, field_size);
        mtb_add_resource(std::move(out.bytes), type_code("PFKY"), int16_t(key + 1), "");
    }
    return write_preferences();
}

// These look for themselves whether there is something to do, so their keys always reach them.
static constexpr std::string_view commands_for_any_time[] = {
    "Apply Script To Movie", "Convert Selection to Path", "Drop All Floaters", "Expand Floater",
    "Move Floater To Back", "Record Script"};

static bool command_key_enabled(std::string_view command)
{
    if (std::ranges::find(commands_for_any_time, command) != std::end(commands_for_any_time))
        return true;
    // A command bound to no menu item gives an empty MenuChoice and counts as enabled.
    const MenuChoice item = find_bound_menu_item(command_number(command));
    return item == MenuChoice{} || mtb_is_menu_item_enabled(mtb_get_menu_handle(item.menu), item.item);
}

bool run_command_by_key(std::string_view command, uint16_t modifiers)
{
    // This comes first, as command_key_enabled reads the state of the menu items.
    update_menus();
    if (command.empty() || !command_key_enabled(command))
        return false;
    run_command_by_name(command, {{}, modifiers});
    return true;
}

bool run_function_key(int key, bool shift)
{
    if (key < 1 || key > function_key_count)
        return false;
    // The function called takes a view, so the text needs an owner that lasts through the call.
    // Shift only picks the entry (key 3 with Shift is function_keys[2][1]) and isn't passed on as
    // a modifier.
    const std::string command = function_keys[key - 1][shift].command;      // it may change the keys
    return run_command_by_key(command);
}

void register_function_key_commands()
{
    static constexpr Command commands[] = {{"Function Keys", [](const CommandArgs&) { run_function_keys_dialog(); }}};
    register_commands(commands);
}

}  // namespace canvora
