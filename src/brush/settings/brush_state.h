#pragma once
#include <cstdint>
#include <span>
#include <vector>

namespace canvora {

struct Recording;

// Writes the brush in use as tokens: its variant, the user's changes to it, the
// paper, and the tool. A replay that begins with them has the same brush.
void put_brush_state(Recording& recording);
void put_variant(Recording& recording);         // its names, and the settings that differ from it
void record_brush_state();              // into all active recordings

// What the next stroke goes on with and no token tells: the nozzle's sequence, and a clone source that waits for it.
std::vector<uint8_t> store_brush_progress();
void resume_brush_progress(std::span<const uint8_t> stored);        // after the tokens were played

void register_brush_state();

}  // namespace canvora
