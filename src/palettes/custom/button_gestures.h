#pragma once
#include "palettes/kit/palette.h"

// The gestures that make, move and delete the buttons of custom palettes. Each saves the palettes.

namespace canvora {

struct Drawer;
struct DrawerItem;

// An icon was dragged out of a drawer on `source`: chooses its item, and makes a button of it on the
// custom palette at that point, or on a new one.
void drop_drawer_item(Drawer& drawer, DrawerItem& item, const PaletteRecord& source, Point global);

// A press in a custom palette, which is the current port. Takes the grow box, and buttons while
// Command and Shift are held: those are moved, or with Option deleted. False for any other press.
bool edit_custom_palette(PaletteRecord& palette, const Event& event);

}  // namespace canvora
