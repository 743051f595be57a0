#pragma once

// Where a floating window goes when the user didn't say where.

namespace canvora {

struct Window;
struct Rect;

// Moves it no further than needed to lie wholly on the desktop.
void move_onto_desktop(Window& window);

// The frame at the nearest place on the desktop where it covers no other floating window. Where
// there is no such place, it is only moved onto the desktop.
Rect place_clear_of_palettes(const Window& window);
void move_clear_of_palettes(Window& window);

}  // namespace canvora
