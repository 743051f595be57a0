#pragma once
#include "palettes/controls/offscreen.h"

// What each kind of control draws in the three passes of draw_control.

namespace canvora {

struct PaletteObject;

void draw_control_shadow(PaletteObject& control, Offscreen& to);    // and outlines: what lies under all faces
void draw_control_face(PaletteObject& control, Offscreen& to);
void draw_control_text(PaletteObject& control);                     // in the current port, at full resolution

}  // namespace canvora
