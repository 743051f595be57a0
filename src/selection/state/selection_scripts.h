#pragma once
#include "selection/state/frisket_rendering.h"

// The script commands that carry outlines, and those of the marquee and the mask mode.

namespace canvora {

// All active or selected friskets of the current document. With `create_undo` a replay makes an undo step of it.
void record_frisket_selection(bool create_undo);
void record_frisket(const Frisket& frisket, CombineMode mode, bool create_undo);

void register_selection_scripts();

}  // namespace canvora
