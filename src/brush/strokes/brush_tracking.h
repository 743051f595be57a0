#pragma once

namespace canvora {

// The dialog that fits the curves of velocity and pressure to a stroke of the user's hand.
void register_brush_tracking();

}  // namespace canvora
