#pragma once
#include "platform/menus.h"

#include <cstdint>

namespace canvora {

// Runs the command of a chosen menu item. A choice of {0, 0} only takes the highlight off.
void do_menu_command(MenuChoice choice, uint16_t modifiers);

// Enables and disables menu items and buttons by what is possible now.
void adjust_menus();

}  // namespace canvora
