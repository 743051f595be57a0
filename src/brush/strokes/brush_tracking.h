#pragma once

namespace canvora {

// The dialog that fits the curves of velocity and pressure to a stroke of the user's hand.
void load_brush_tracking();             // as it was last set, in this run or an earlier one
void register_brush_tracking();

}  // namespace canvora
