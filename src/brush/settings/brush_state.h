#pragma once

namespace canvora {

struct Recording;

// Writes the brush in use as tokens: its variant, the user's changes to it, the
// paper, and the tool. A replay that begins with them has the same brush.
void put_brush_state(Recording& recording);
void put_variant(Recording& recording);         // its names, and the settings that differ from it
void record_brush_state();              // into all active recordings

void register_brush_state();

}  // namespace canvora
