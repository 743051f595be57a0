/*
 * Ties the palettes' selection controls to their state: a command sets the feather of a path, an
 * area is painted in the mask color, and a click on that area picks another one.
 * announce_selection is registered to run when palettes open.
 */
#include "selection/tools/selection_pages.h"

#include "foundation/dialogs/messages.h"
#include "palettes/kit/control_procs.h"
#include "palettes/register_palettes.h"
#include "picture/pixels/pic.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"
#include "selection/state/selection_changes.h"
#include "selection/state/selection_commands.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"

namespace canvora {

constexpr int16_t mask_color_prompt = 187;

static bool choose_mask_color(PaletteObject&, Event&)
{
    // The color is taken over only when the picker returns true; otherwise the mask color stays.
    if (uint32_t color = 0; mtb_pick_color(mtb_get_indexed_string(general_strings, mask_color_prompt), mask_color, color))
        set_mask_color(color);
    return true;
}

void register_selection_pages()
{
    static constexpr Command commands[] = {{"Set Path Feather", [](const CommandArgs& args) {
        // A command without a value sets nothing and only refreshes the control.
        if (command_arg_has_value(args.control))
            set_path_feather(command_arg_value(args.control));
        show_selected_path_setting();       // the slider goes back if no outline took the value
    }}};
    static constexpr AreaContent areas[] = {
        {"Mask Color", [](PaletteObject&, Pic& picture) { std::ranges::fill(picture.pixels, mask_color); }}};
    static constexpr AreaClick clicks[] = {{"Set Mask Color", choose_mask_color}};
    register_commands(commands);
    register_area_contents(areas);
    register_area_clicks(clicks);
    announce_when_palettes_open(announce_selection);
}

}  // namespace canvora
