#pragma once

namespace canvora {

// Hide Palettes takes all floating windows off the screen, so that only pictures remain;
// Show Palettes brings exactly these back. Showing one of them by itself ends that state: the
// others are then closed.
void hide_all_palettes();
void show_all_palettes();
void show_palettes_again();         // call before one of them is shown by itself
void register_hidden_palettes();

}  // namespace canvora
