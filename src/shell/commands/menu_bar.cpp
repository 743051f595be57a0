#include "shell/commands/menu_bar.h"

#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"

#include <algorithm>
#include <span>

namespace canvora {

// In the order of the bar.
static constexpr int16_t titles[] = {program_menu, file_menu,  edit_menu,  effects_menu, canvas_menu,
                                     select_menu,  movie_menu, tools_menu, window_menu,  help_menu};

static constexpr int16_t submenus[] = {
    palettes_menu, palette_layouts_menu, preferences_menu, focus_menu, transform_menu, tone_menu, surface_menu,
    shape_menu, grid_menu, rulers_menu, paste_menu, keys_only_menu,
    color_menu, color_set_size_menu, paper_menu, gradation_menu, pattern_menu, weave_menu, brush_menu,
    brush_controls_menu, variant_menu, stroke_menu, nozzle_menu, path_menu, floater_menu, mask_menu,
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

// A page on the web is offered only if the program knows its address.
static void remove_items_if_unregistered(std::string_view name)
{
    const int command = command_number(name);
    if (command_is_registered(command))
        return;
    const auto both_lines = [](const MenuItem& a, const MenuItem& b) { return a.text == "-" && b.text == "-"; };
    for (Menu* menu : menu_bar_menus()) {
        std::vector<MenuItem>& items = menu->items;
        if (std::erase_if(items, [&](const MenuItem& item) { return item.command == command; }))
            items.erase(std::unique(items.begin(), items.end(), both_lines), items.end());
    }
}

void add_program_menus()
{
    add_menus(titles, 0);
    add_menus(submenus, -1);
    remove_items_if_unregistered("Canvora Online");
    remove_items_if_unregistered("Online Support");
}

}  // namespace canvora
