#pragma once

// The color pages of Art Materials: ring, strip and triangle, swatches, and their sliders.

namespace canvora {

void register_color_page();
void register_color_pickers();          // a part of it

void refresh_varied_swatches();         // after another brush became current

// After the user chose another layout: shows its page, unless another material is shown.
void show_color_layout();

}  // namespace canvora
