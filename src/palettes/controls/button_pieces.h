#pragma once
#include "picture/pixels/pic.h"

// Push buttons of palettes are put together from two ends and a middle column.

namespace canvora {

bool load_button_pieces();              // false when one is missing
bool button_pieces_are_loaded();        // those of a button's face
const Pic* choice_knob_piece();         // null when it is missing

// Both fill the whole picture. A shadow is 8 pixels higher and wider than its button.
void build_standard_button(Pic& picture);
void build_standard_button_shadow(GrayPic& picture);

}  // namespace canvora
