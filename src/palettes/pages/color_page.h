#pragma once

// The color pages of Art Materials: ring, strip and triangle, swatches, and their sliders.

namespace canvora {

struct PaletteObject;
struct Point;

void register_color_page();
void register_color_pickers();          // a part of it

void refresh_varied_swatches();         // after another brush became current

// After the user chose another layout: shows its page, unless another material is shown.
void show_color_layout();
void show_color_palette_page();         // brings it to the front, in Art Materials or in its own window

bool hits_picker_picture(const PaletteObject& picker, Point where);     // where it isn't transparent

}  // namespace canvora
