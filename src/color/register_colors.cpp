/*
 * Runs the six registrations for color commands, scripts, the dropper and the effects in a fixed
 * order.
 */
#include "color/register_colors.h"

#include "color/effects/effect_dialog.h"
#include "color/effects/effect_preview.h"

namespace canvora {

void register_colors()
{
    register_color_commands();
    register_color_scripts();
    register_dropper();
    register_effect_preview();
    register_effect_dialogs();
    register_effects();
}

}  // namespace canvora
