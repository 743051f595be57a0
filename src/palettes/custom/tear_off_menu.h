#pragma once
#include "platform/controls/menus.h"

namespace canvora {

// Asks for a command of the menus and for a custom palette, and makes a push button of it there.
// `choice` is the command to begin with; {0, 0} for none.
void run_tear_off_menu(MenuChoice choice);

}  // namespace canvora
