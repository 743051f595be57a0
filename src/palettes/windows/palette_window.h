#pragma once
#include "palettes/kit/palette.h"

// The windows of palettes: pages, titles, folding, and snapping to one another.

namespace canvora {

// The window class of palettes, their commands, tips, and what the event loop asks of them.
void register_palette_windows();

// Shows page n, or with 0 only the palette's own controls. An open drawer is closed first; a page
// that is torn off is brought to the front instead.
void switch_palette_state(PaletteRecord& palette, int state_number, bool bring_to_front);
void set_palette_title(PaletteRecord& palette);
void toggle_palette_collapsed(PaletteRecord& palette);
void snap_palette_window(PaletteRecord& palette);
void set_palette_visible(PaletteRecord& palette, bool show);

}  // namespace canvora
