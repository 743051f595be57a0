#pragma once

namespace canvora {

struct Recording;

// The brush in use, as tokens: its variant, what the user has changed since he chose it, the
// paper, and the tool. A replay that begins with them has the same brush.
void put_brush_state(Recording& recording);
void record_brush_state();              // into all active recordings

void register_brush_state();

}  // namespace canvora
