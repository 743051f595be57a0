#pragma once

// Palettes that grow make room for themselves, and give it back when they shrink. An open drawer
// pushes down the palettes that hang below it, and a palette that would reach below the screen rises.

namespace canvora {

struct PaletteRecord;

// Call after the height of a shown palette changed.
void make_room_for_palette(PaletteRecord& resized);

}  // namespace canvora
