#pragma once
#include "palettes/kit/palette.h"

// A page may stand in a window of its own. It then belongs to a record of its own in the
// palette ring, and its tab is disabled.

namespace canvora {

// The window opens at the top left of `rect`, which is global. Null when there is no such page.
// `snap`: to a palette nearby.
PaletteRecord* tear_off_palette_state(PaletteRecord& palette, int state_number, const Rect& rect, bool snap = true);
void redock_palette_state(PaletteRecord& torn_off);     // frees the record

// Opens the page in a window of its own, at the free place nearest to `placing`, or brings that window
// to the front.
void show_palette_page(const PaletteRecord& placing, PaletteRecord& palette, int state_number);

}  // namespace canvora
