#pragma once
#include "platform/controls/menus.h"

#include <string>
#include <string_view>

// Menus whose items carry commands, and what the items and the palette buttons of a command
// have in common.

namespace canvora {

// Makes commands of an inserted menu's texts: "Open…|Open File" shows the first and runs the
// second, "Fill…" runs "Fill". From then on its items follow the conditions of their commands.
void add_menu_records(Menu& menu);
MenuItem command_item(std::string text, std::string_view command);     // for menus that change

// Enables, checks and names all items and buttons by the conditions of their commands.
// Commands that no feature has registered are disabled.
void update_all_enabling_classes();
void enable_all_command_items();        // except those of unregistered commands

// All items and buttons that carry the command.
void enable_command(int command, bool on);
void label_command(int command, std::string_view text);

MenuChoice find_bound_menu_item(int command);   // the first; {0, 0} when there is none
void enable_command_menus(bool on);             // the menus themselves, not their items

}  // namespace canvora
