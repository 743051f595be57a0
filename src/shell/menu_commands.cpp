/*
 * Sends menu choices on: menu 1 item 1 opens the about dialog, menu 186 calls close_request if
 * set.
 */
#include "shell/menu_commands.h"

#include "shell/event_loop.h"
#include "shell/program_menu.h"

namespace canvora {

void do_menu_command(MenuChoice choice, uint16_t)
{
    if (choice == MenuChoice{1, 1})
        run_about_dialog();
    else if (choice.menu == 186 && app_callbacks.close_request)
        app_callbacks.close_request();
    mtb_highlight_menu(0);
}

void adjust_menus() {}

}  // namespace canvora
