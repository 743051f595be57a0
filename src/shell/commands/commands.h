#pragma once
#include "platform/controls/menus.h"

#include <span>
#include <string_view>

// Everything that a user can do has a name. Menu items, function keys and palette controls
// carry names and run them here. A feature registers what its commands do at start-up; a
// name that nobody registered is off wherever it is shown.

namespace canvora {

struct CommandControl;

struct CommandArgs {
    MenuChoice choice;                  // {0, 0}: not from a menu
    uint16_t modifiers = 0;
    CommandControl* control = nullptr;  // the palette control that ran it, or null
};

struct Command {
    std::string_view name;              // one of command_table.cpp
    void (*run)(const CommandArgs& args);
};
// The rows are copied. A name may be registered once.
void register_commands(std::span<const Command> commands);

// Unknown names do nothing. Menus are brought up to date afterwards.
void run_command_by_name(std::string_view name, const CommandArgs& args = {});
void run_command(int number, const CommandArgs& args);      // by its place in the table, from 1
bool command_is_registered(int number);

}  // namespace canvora
