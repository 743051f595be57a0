#include "bench.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/files/program_files.h"
#include "platform/files/files.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"
#include "shell/commands/menu_bar.h"
#include "shell/commands/menu_commands.h"

#include <vector>

// What every command costs beside its own work, and what a look at the menus costs after it.

namespace canvora::bench {

// The whole menu bar, and something to run for every name.
static bool prepare()
{
    if (app_res_file != no_res_file)
        return true;
    app_res_file = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
    std::vector<Command> commands;
    for (const CommandEntry& entry : command_table())
        commands.push_back({entry.name, [](const CommandArgs&) {}});
    register_commands(commands);
    add_program_menus();
    return app_res_file != no_res_file;
}

static double dispatch()
{
    constexpr int times = 200;
    const double seconds = seconds_of([] {
        for (int i = 0; i < times; ++i) {
            for (const CommandEntry& entry : command_table())
                run_command_by_name(entry.name);
        }
    });
    return seconds * 1e6 / times / double(command_table().size());
}

static double adjust()
{
    constexpr int times = 200;
    const double seconds = seconds_of([] {
        for (int i = 0; i < times; ++i) {
            adjust_menus();
            update_menus();
        }
    });
    return seconds * 1000 / times;
}

static constexpr Workload workloads[] = {
    {"commands.dispatch", "us", dispatch, prepare},
    {"commands.adjust", "ms", adjust, prepare},
};

std::span<const Workload> command_workloads() { return workloads; }

}  // namespace canvora::bench
