#pragma once
#include "palettes/kit/palette.h"

// Draws palettes. A rectangle is composed over the texture in a Pic, first the shadows and then
// the faces of the controls, and copied to the window; texts, sliders and scroll bars follow there.

namespace canvora {

// All that lies in the rectangle, now. The current port stays.
void draw_control(PaletteRecord& palette, const Rect& rect);
void draw_palette_background(PaletteRecord& palette, const Rect& rect);

// Binds a new slider to its control's value, and gives it the boxed read-out and the texture.
void attach_slider(PaletteObject& control);

// Draws what is invalid in the palette's window, or in those of all palettes. Loops that follow
// the mouse call the latter once in each pass.
void repaint_palette(PaletteRecord& palette);
void repaint_palettes();

// Places that both drawing and clicks need.
Rect strip_title_rect(const PaletteObject& strip, int index);       // the title's whole cell
Rect choice_knob_rect(const PaletteObject& choice, int position);

}  // namespace canvora
