#pragma once

// The pen builds a path anchor by anchor. It goes on with the open path whose end is the only selected
// point, or whose end it is pressed on, so it remembers nothing from one press to the next.

namespace canvora {

void register_pen_tool();       // also the cursor of the quick curve tool

}  // namespace canvora
