#pragma once
#include <cstdint>

// Why the brush can't paint: the tool says so, and so does every command that paints with it.

namespace canvora {

constexpr int16_t brush_is_stale = 3, no_nozzle = 136;      // alerts whose first button is the cure
constexpr int16_t no_clone_source = 30, no_wet_layer = 51, wet_brush_on_floater = 130, wet_brush_in_mask = 218;    // alerts
constexpr int brush_cannot_paint = 611;                     // message

}  // namespace canvora
