#pragma once
#include "palettes/kit/palette.h"

// Buttons of a custom palette stand in square cells; a push button takes two of them. Points are
// local to the palette's window.

namespace canvora {

constexpr int smallest_custom_side = 53;        // of a palette with one icon
constexpr int largest_custom_side = 4000;       // a palette file can't hold much more

// Gives a button that isn't on the palette yet its place there: an icon the cell under `drop` if that
// is free, else the next free one. Returns true if the window must grow to show it.
bool place_custom_palette_control(ControlDefinition& button, const PaletteRecord& palette, std::optional<Point> drop);

// Moves it to a free cell, or exchanges it with a button of its kind. Returns false if nothing changed.
bool move_custom_palette_control(PaletteObject& button, Point to);

Rect custom_palette_extent(const PaletteRecord& palette);       // what its buttons need, with a margin
void fit_custom_palette_window(PaletteRecord& palette);

bool point_in_grow_box(const PaletteRecord& palette, Point local);
bool grow_custom_palette(PaletteRecord& palette, Point press);  // follows the mouse; false if the size stays

}  // namespace canvora
