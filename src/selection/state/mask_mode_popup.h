#pragma once
#include "selection/state/selection_changes.h"

namespace canvora {

// Shows the three mask modes at the bottom left corner of the current document's window while the
// button is held. Returns the one under the pointer at the release.
MaskMode run_draw_mode_popup();

}  // namespace canvora
