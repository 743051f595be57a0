#pragma once

// Palettes that grow make room for themselves, and give it back when they shrink or go. An open drawer
// pushes down the palettes that hang below it, and a palette that would reach below the screen rises,
// or stands beside those that it would cover.

namespace canvora {

struct PaletteRecord;

// Call after a palette changed its height, was shown or hidden; without one after the screen did.
void make_room_for_palettes(const PaletteRecord* changed_or_null);

}  // namespace canvora
