#pragma once
#include "palettes/kit/palette.h"
#include "palettes/kit/palette_pictures.h"

// Turns definitions into live palettes and controls.

namespace canvora {

struct LayoutEntry;
struct PaletteLayout;

// Builds every palette of the file and places it by the layout. Those of the program's own file
// are the standard palettes, all others custom ones. A damaged palette is left out after a
// message. False when the file holds none.
bool build_all_palettes(ResFile file, const PaletteLayout& layout);

// The steps of that, for one palette. The first reads the index-th of the file, from 1. The second
// builds it, still hidden; a custom palette keeps its slot if that is free. Both fail after a message.
std::optional<PaletteDefinition> load_palette_definition(ResFile file, int index);
PaletteRecord* build_palette(const PaletteDefinition& definition, ResFile file, const PaletteLayout& layout);
void place_palette(PaletteRecord& palette, const PaletteLayout& layout);        // and shows it, if the layout does

void show_layout_page(PaletteRecord& palette, const LayoutEntry& entry);        // page 0 for one that it lacks
void tear_off_stored_pages(const PaletteLayout& layout);
bool only_keeps_pages(const PaletteRecord& palette);    // which open in windows of their own; it is never shown

// Adds a control to the page, or with null to the palette itself, which has its window: loads its
// pictures from the palette's file, makes its slider, menu, scroll bar, text edit or button face,
// finds its groups and binds it. Null after a message.
PaletteObject* build_palette_object(const ControlDefinition& definition, PaletteRecord& palette, PaletteState* state);

// After the control got another palette: its slider, text edit and scroll bar follow into that window.
void move_control_to_its_window(PaletteObject& control);

// A popup takes its items anew from its menu resource and its fill procedure.
void refill_popup(PaletteObject& popup);

}  // namespace canvora
