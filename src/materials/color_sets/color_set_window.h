#pragma once

// The floating window that shows the current color set as a grid of squares. It is made when it is
// first shown, and takes its size from the set.

namespace canvora {

struct PaletteLayout;

void register_color_set_window();

void show_color_set_palette();
void toggle_color_set_palette();
bool color_set_palette_is_shown();
void layout_color_set_palette();        // after the set has changed

int selected_color_set_square();        // -1: none
void select_color_set_square(int index);    // and scrolls to it

void note_color_set_place(PaletteLayout& layout);   // where the window stands, and whether it is shown
void apply_color_set_place(const PaletteLayout& layout);    // moves it there, and shows it if the layout does

}  // namespace canvora
