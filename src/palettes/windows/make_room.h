#pragma once

// Palettes that grow make room for themselves, and give it back when they shrink or go. An open drawer
// pushes down the palettes that hang below it, and a palette that would reach below the screen rises,
// or stands beside those that it would cover.

namespace canvora {

struct PaletteRecord;

void make_room_for_palettes(const PaletteRecord& changed);      // after it changed its height, was shown or hidden
void fit_palettes_to_screen();                                  // after the screen changed its size

}  // namespace canvora
