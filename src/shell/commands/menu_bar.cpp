#include "shell/commands/menu_bar.h"

#include "shell/commands/command_menus.h"

#include <span>

namespace canvora {

// In the order of the bar.
static constexpr int16_t titles[] = {program_menu, file_menu,  edit_menu,  effects_menu, canvas_menu,
                                     select_menu,  movie_menu, tools_menu, window_menu,  help_menu};

// 133 opens nowhere: its items are there for their keys.
static constexpr int16_t submenus[] = {
    200, 201, 163, 189, 168, 169, 170, 172, 173, 139, 138, 140, 137, 161, 133, 23, 148, 134,
    135, 24,  178, 17,  147, 18,  19,  181, 22,  164, 28,  176, 31,  32,
    clone_source_menu, brushes_menu, variants_menu};

static void add_menus(std::span<const int16_t> ids, int16_t before)
{
    for (const int16_t id : ids) {
        if (Menu* menu = mtb_get_menu(id)) {
            mtb_insert_menu(menu, before);
            add_menu_records(*menu);
        }
    }
}

void add_program_menus()
{
    add_menus(titles, 0);
    add_menus(submenus, -1);
}

}  // namespace canvora
