#pragma once
#include <cstdint>

namespace canvora {

enum MenuId : int16_t {
    program_menu = 1, tools_menu = 15, effects_menu = 167, canvas_menu = 174, select_menu = 175, movie_menu = 184,
    window_menu = 185, file_menu = 186, edit_menu = 187, help_menu = 230,
    variants_menu = 110, clone_source_menu = 192, brushes_menu = 202,
};

void add_program_menus();       // the menu bar with all its submenus

}  // namespace canvora
