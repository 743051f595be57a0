#include "app/start_up.h"

#include "app/machine_check.h"
#include "app/register_features.h"
#include "foundation/byte_order.h"
#include "foundation/messages.h"
#include "foundation/program_files.h"
#include "picture/color_math.h"
#include "platform/cursors.h"
#include "platform/dialogs.h"
#include "platform/files.h"
#include "platform/host.h"
#include "platform/memory.h"
#include "platform/menus.h"
#include "platform/single_instance.h"
#include "script/recording.h"
#include "shell/command_menus.h"
#include "shell/command_table.h"
#include "shell/commands.h"
#include "shell/event_loop.h"
#include "shell/function_keys.h"
#include "shell/menu_bar.h"
#include "shell/menu_commands.h"

#include <cstdio>

namespace canvora {

// The program's own texts by number, in string list 128: item 1 the title, items from 10 on
// what check_machine refused.
static constexpr int16_t program_strings = 128;

static bool open_resources()
{
    resource_byte_order = swap_resource_bytes;
    app_res_file = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
    if (app_res_file == no_res_file)
        std::fprintf(stderr, "Canvora: its resources are missing or damaged: %sCanvora.rsr\n", program_folder().c_str());
    return app_res_file != no_res_file;
}

// In the user's own folder; made at the first start.
static bool open_preferences()
{
    const std::string name = mtb_get_indexed_string(3, 8), path = user_data_folder() + name;
    if (mtb_create_res_file(path))
        prefs_res_file = mtb_open_res_file(path, true);
    mtb_use_res_file(app_res_file);
    if (prefs_res_file == no_res_file)
        show_message_with(251, name);
    return prefs_res_file != no_res_file;
}

static bool machine_can_run_the_program()
{
    Machine machine;
    machine.free_memory = mtb_free_mem();
    const int code = check_machine(machine);
    if (code == 0)
        return true;
    const int item = code >= 100 && code <= 102 ? 10 + code - 100 : 13;
    std::fprintf(stderr, "%s: %s\n", mtb_get_indexed_string(program_strings, 2).c_str(),
                 mtb_get_indexed_string(program_strings, item).c_str());
    return false;
}

static void open_dropped_files(const std::vector<std::string>&) {}

static void close_frame()
{
    if (quit_application())
        quit_requested = true;
}

static bool init_application()
{
    init_noise_tables();
    if (!load_density_tables())
        return false;
    mtb_init_cursor();
    if (!open_preferences())
        return false;
    load_function_keys();
    register_features();
    add_program_menus();
    before_menu_use = [] {
        adjust_menus();             // strokes and others don't tell what they change
        update_menus();
    };
    update_menus();
    return true;
}

bool quit_application()
{
    if (quit_in_progress)
        return true;
    const MenuChoice quit = find_command_item(command_number("Quit"));
    if (quit.menu && !mtb_is_menu_item_enabled(mtb_get_menu_handle(quit.menu), quit.item))
        return false;                   // something runs that must end first
    quit_in_progress = true;
    shut_down_scripts();
    return true;
}

void register_quit_command()
{
    static constexpr Command commands[] = {{"Quit", [](const CommandArgs&) { close_frame(); }}};
    register_commands(commands);
}

int run_program(const std::vector<std::string>& documents)
{
    const Claim claim = claim_program(documents);
    if (claim != Claim::first)
        return claim == Claim::handed_over ? 0 : 1;
    if (!open_resources())
        return 1;
    if (!machine_can_run_the_program())
        return 1;
    if (!host::open(1280, 800, mtb_get_indexed_string(program_strings, 1).c_str()))
        return 1;
    app_callbacks = {suspend_application, resume_application, open_dropped_files, close_frame, nullptr};
    other_events = modal_event_filter;
    const bool ready = init_application();
    if (ready)
        run_event_loop();
    host::close();
    release_program();
    return ready ? 0 : 1;
}

}  // namespace canvora
