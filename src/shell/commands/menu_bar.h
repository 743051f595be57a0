#pragma once
#include <cstdint>

namespace canvora {

enum MenuId : int16_t {
    program_menu = 1, tools_menu = 15, effects_menu = 167, canvas_menu = 174, select_menu = 175, movie_menu = 184,
    window_menu = 185, file_menu = 186, edit_menu = 187, help_menu = 230,

    // Submenus.
    preferences_menu = 163, clone_source_menu = 192, paste_menu = 161,
    transform_menu = 168, tone_menu = 169, surface_menu = 170, focus_menu = 189,
    rulers_menu = 137, grid_menu = 138,
    brushes_menu = 202, variants_menu = 110, brush_menu = 17, brush_controls_menu = 147, variant_menu = 18,
    stroke_menu = 19, nozzle_menu = 181, color_menu = 23, color_set_size_menu = 148, paper_menu = 134,
    gradation_menu = 135, pattern_menu = 24, weave_menu = 178, path_menu = 22, shape_menu = 139, floater_menu = 28,
    mask_menu = 176, script_menu = 31, script_steps_menu = 32,
    palettes_menu = 200, palette_layouts_menu = 201,
    keys_only_menu = 133,       // opens nowhere: its items are there for their keys
};

void add_program_menus();       // the menu bar with all its submenus

}  // namespace canvora
