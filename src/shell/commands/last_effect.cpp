/*
 * Remembers two effects by their place in the menus and offers them again as commands. Running an
 * effect records it; a refresh copies the text and enabled state of its item to the repeating
 * command. Refresh after the effects' own items were updated, or old states are copied.
 */
#include "shell/commands/last_effect.h"

#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"
#include "shell/commands/menu_bar.h"
#include "shell/commands/menu_commands.h"

#include <utility>

namespace canvora {

static MenuChoice last = {tone_menu, 1}, second_last = {focus_menu, 1};     // Adjust Colors, Soften

void record_last_effect(int command, MenuChoice choice)
{
    if (choice == MenuChoice{})
        choice = find_bound_menu_item(command);
    // Repeating the last effect must not push it into both places. After A, B, A the two are A and
    // B.
    if (choice == MenuChoice{} || choice == last)
        return;
    second_last = std::exchange(last, choice);
}

static void refresh(std::string_view name, MenuChoice effect)
{
    const int command = command_number(name);
    const Menu* menu = mtb_get_menu_handle(effect.menu);
    if (menu)
        label_command(command, mtb_get_menu_item_text(menu, effect.item));
    enable_command(command, menu && mtb_is_menu_item_enabled(menu, effect.item));
}

void refresh_last_effect_menus()
{
    refresh("Last Effect", last);
    refresh("2nd Last Effect", second_last);
}

void register_last_effect_commands()
{
    // The handlers read the remembered places when they run, not at registration.
    static constexpr Command commands[] = {
        {"Last Effect", [](const CommandArgs& args) { do_menu_command(last, 0, args.control); }},
        {"2nd Last Effect", [](const CommandArgs& args) { do_menu_command(second_last, 0, args.control); }},
    };
    register_commands(commands);
}

}  // namespace canvora
