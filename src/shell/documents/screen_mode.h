#pragma once

// In screen mode the frame fills the display, and the current document all of it below the menu
// bar, without a frame. Palettes stay.

namespace canvora {

void run_toggle_screen_mode();
void leave_screen_mode();               // before documents are opened, closed or change places
bool in_screen_mode();
void follow_screen_size();              // call after the screen has changed its size

}  // namespace canvora
