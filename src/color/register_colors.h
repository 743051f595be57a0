#pragma once

namespace canvora {

// Commands and script words of the colors, and the dropper.
void register_colors();

void register_color_commands();
void register_color_scripts();
void register_dropper();
void register_effects();

}  // namespace canvora
