/*
 * Gives tests the real menu bar, built on the first call and kept afterwards, and a way to bring
 * its items up to date at once.
 */
#pragma once
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/files/program_files.h"
#include "platform/files/files.h"
#include "platform/files/resources.h"
#include "shell/commands/menu_bar.h"
#include "shell/commands/menu_commands.h"

namespace canvora {

// The program's menu bar, once for all tests.
inline void open_menus()
{
    // The open resource file marks that the menus exist already.
    if (app_res_file != no_res_file)
        return;
    app_res_file = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
    add_program_menus();
}

inline void update_now()
{
    adjust_menus();
    update_menus();
}

}  // namespace canvora
