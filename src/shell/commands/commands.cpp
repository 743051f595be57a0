/*
 * Keeps one handler for each command number and runs it on request. Features fill the table
 * through register_commands; run_command then looks up the handler, checks that the control suits
 * the command's kind, and remembers effects.
 */
#include "shell/commands/commands.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/program_files.h"
#include "shell/commands/command_control.h"
#include "shell/commands/command_table.h"
#include "shell/commands/last_effect.h"

#include <string>
#include <vector>

namespace canvora {

using Run = void (*)(const CommandArgs&);

static std::vector<Run>& runs()
{
    // One place more than there are commands, because numbers start at 1. Place 0 stays empty, so
    // unknown names can be looked up without leaving the vector.
    static std::vector<Run> by_number(command_table().size() + 1);
    return by_number;
}

void register_commands(std::span<const Command> commands)
{
    for (const Command& command : commands) {
        Run& run = runs()[size_t(command_number(command.name))];
        // The first registration stays in force; a second one or an unknown name is only reported.
        if (run || !command_number(command.name))
            debug_message("The command “" + std::string(command.name) + "” can't be registered.");
        else
            run = command.run;
    }
}

bool command_is_registered(int number) { return number && runs()[size_t(number)]; }

static bool control_holds_what_is_needed(CommandKind kind, const CommandControl* control)
{
    switch (kind) {
    case CommandKind::value:
        return command_arg_has_value(control);
    case CommandKind::item:
        return command_arg_has_index(control);
    case CommandKind::state:
        return command_arg_has_toggle(control);
    default:
        return true;
    }
}

void run_command(int number, const CommandArgs& args)
{
    mtb_use_res_file(app_res_file);
    if (command_is_registered(number)) {
        const CommandKind kind = command_entry(number).kind;
        // A control of the wrong kind, or none where one is needed, means the handler is silently
        // passed over.
        if (control_holds_what_is_needed(kind, args.control))
            runs()[size_t(number)](args);
        if (kind == CommandKind::effect)
            record_last_effect(number, args.choice);
    }
    // Reached for unknown and unregistered commands too.
    adjust_menus();
}

void run_command_by_name(std::string_view name, const CommandArgs& args)
{
    run_command(command_number(name), args);
}

}  // namespace canvora
