#include "shell/commands/menu_bar.h"

#include "shell/commands/command_menus.h"

#include <span>

namespace canvora {

// In the order of the bar.
static constexpr int16_t titles[] = {program_menu, file_menu,  edit_menu,  effects_menu, canvas_menu,
                                     select_menu,  movie_menu, tools_menu, window_menu,  help_menu};

static constexpr int16_t submenus[] = {
    palettes_menu, palette_layouts_menu, preferences_menu, focus_menu, transform_menu, tone_menu, surface_menu,
    texture_menu, objects_menu, shape_menu, grid_menu, output_preview_menu, rulers_menu, paste_menu, keys_only_menu,
    color_menu, color_set_size_menu, paper_menu, gradation_menu, pattern_menu, weave_menu, brush_menu,
    brush_controls_menu, variant_menu, stroke_menu, nozzle_menu, path_menu, net_menu, floater_menu, mask_menu,
    script_menu, script_steps_menu, clone_source_menu, brushes_menu, variants_menu};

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
