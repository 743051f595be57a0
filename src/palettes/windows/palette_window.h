#pragma once
#include "palettes/kit/palette.h"

// The windows of palettes: pages, titles, folding, and snapping to one another.

namespace canvora {

// The window class of palettes, their tips, and what the event loop asks of them.
void register_palette_windows();
void register_general_palette_commands();       // called by the former: those that controls run
// Call after the palettes are built: only those palettes and pages that exist get their commands.
void register_palette_commands();

// Shows page n, or with 0 only the palette's own controls. An open drawer is closed first; a page
// that is torn off is brought to the front instead.
void switch_palette_state(PaletteRecord& palette, int state_number, bool bring_to_front);
void set_palette_title(PaletteRecord& palette);
// Sizes the window for the page that it shows, folded or not, and turns the triangle of its title bar.
void size_palette_window(PaletteRecord& palette);
void toggle_palette_collapsed(PaletteRecord& palette);
void snap_palette_window(PaletteRecord& palette);
void set_palette_visible(PaletteRecord& palette, bool show);
bool palette_visible(const PaletteRecord* palette_or_null);
void toggle_palette(PaletteRecord* palette_or_null);    // shows a hidden one and hides a shown one

// On Art Materials page 1 stands for the color page that the user prefers. Other numbers stay.
int page_for_number(const PaletteRecord& palette, int state_number);

}  // namespace canvora
