/*
 * Registers each effect both as a command that runs it and as an effect of its own. register_all
 * does so for a whole list; brightness_contrast_effect is registered by hand, because its command
 * must first leave tracing paper and afterwards record itself as the last effect.
 */
#include "color/effects/effect_list.h"
#include "color/register_colors.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"
#include "shell/commands/last_effect.h"
#include "shell/documents/tracing_paper.h"

namespace canvora {

template <const Effect&... effects> static void register_all()
{
    // The effect is a template argument, so the function for its command needs no capture.
    const Command commands[] = {{effects.command, [](const CommandArgs&) { run_effect(effects); }}...};
    register_commands(commands);
    (register_effect(effects), ...);
}

// It becomes the last effect only if the user has agreed to turn tracing paper off.
static void run_brightness_contrast(const CommandArgs& args)
{
    if (!leave_tracing_paper())
        return;
    run_effect(brightness_contrast_effect);
    record_last_effect(command_number(brightness_contrast_effect.command), args.choice);
}

void register_effects()
{
    register_all<fade_effect, posterize_effect, negative_effect, equalize_effect, correct_colors_effect, adjust_colors_effect,
                 adjust_selected_colors_effect, color_mask_effect, color_select_effect, color_overlay_effect,
                 dye_concentration_effect, express_in_image_effect, video_legal_effect, soften_effect, highpass_effect,
                 sharpen_effect, motion_blur_effect, super_soften_effect, depth_of_field_effect, zoom_blur_effect,
                 camera_motion_blur_effect>();
    // Listing it above as well would give it a second command that skips the tracing paper.
    const Command command = {brightness_contrast_effect.command, run_brightness_contrast};
    register_commands({&command, 1});
    register_effect(brightness_contrast_effect);
}

}  // namespace canvora
