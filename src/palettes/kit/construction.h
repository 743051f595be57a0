#pragma once
#include "palettes/kit/palette.h"
#include "palettes/kit/palette_pictures.h"

// Turns definitions into live palettes and controls.

namespace canvora {

struct PaletteLayout;

// Builds every palette of the file and places it by the layout. Those of the program's own file
// are the standard palettes, all others custom ones. A damaged palette is left out after a
// message. False when the file holds none.
bool build_all_palettes(ResFile file, const PaletteLayout& layout);

// The index-th palette of the file, from 1, still hidden. A custom palette keeps its slot if
// that is free. Null after a message.
PaletteRecord* build_palette(ResFile file, int index, const PaletteLayout& layout);

// Adds a control to the page, or with null to the palette itself, which has its window: loads its
// pictures from the palette's file, makes its slider, menu, scroll bar, text edit or button face,
// finds its groups and binds it. Null after a message.
PaletteObject* build_palette_object(const ControlDefinition& definition, PaletteRecord& palette, PaletteState* state);

// After the control got another palette: its slider, text edit and scroll bar follow into that window.
void move_control_to_its_window(PaletteObject& control);

// A popup takes its items anew from its menu resource and its fill procedure.
void refill_popup(PaletteObject& popup);

}  // namespace canvora
