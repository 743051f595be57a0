#pragma once
#include "materials/color_sets/color_set.h"

// What the user and scripts do with the current color set. Squares count from 0.

namespace canvora {

void register_color_sets();

void replace_color_set(ColorSet set);   // shows it; asks nothing
void refresh_color_set_palette();       // the page and the window, after any change

bool make_new_color_set();              // false if the user keeps a changed one. Recorded
void add_named_color(uint32_t color, std::string_view name);

void pick_color_set_square(int index);  // its color and variances become the current ones. Recorded
void store_color_set_square(int index); // the other way round
void rename_color_set_square(int index);

}  // namespace canvora
