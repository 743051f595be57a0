#include "app/register_features.h"
#include "foundation/files/program_files.h"
#include "platform/files/files.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"

#include <cstdio>

using namespace canvora;

// Prints the commands that no feature runs yet, one a line. They are off in the menus.
int main()
{
    app_res_file = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
    register_features();
    int unfilled = 0, all = 0;
    for (const CommandEntry& entry : command_table()) {
        if (entry.kind == CommandKind::empty || entry.kind == CommandKind::submenu)
            continue;
        ++all;
        if (command_is_registered(command_number(entry.name)))
            continue;
        ++unfilled;
        std::printf("%s\n", entry.name.data());
    }
    std::fprintf(stderr, "%d of %d commands\n", unfilled, all);
}
