#pragma once
#include "platform/host/host.h"

// Where the frame stands on the desktop, kept for each size of the display.

namespace canvora {

host::Area load_frame_place();          // empty: it fills the display
void store_frame_place();               // into the preferences, which are still to be written

// The id under which arrangements for this display are kept.
int16_t palette_layout_id();

}  // namespace canvora
