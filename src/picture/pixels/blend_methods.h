#pragma once
#include <cstdint>

// What the composite methods make of a run of at most max_noise_run pixels beneath, once
// each pixel's weight is known. Weights lie in both lanes of a pixel (mix_lanes.h): 0 to
// 32,767 where colors are mixed, 0 to 65,535 where said. The destination may be the row
// beneath itself: loops that read both say `ivdep`, since the two are that row or apart.

namespace canvora {

using Row = const uint32_t*;
using BlendRun = void(uint32_t* destination, Row beneath, Row source, uint32_t* weights, int count);

// Channel by channel.
BlendRun blend_complement, blend_multiply, blend_luma_pick, blend_screen, blend_overlay, blend_soft_light,
    blend_hard_light, blend_darken, blend_lighten;
BlendRun blend_dye, blend_dissolve, blend_difference;       // whole weights

// Hue, saturation, and lightness or value from one or the other.
BlendRun blend_hls_color, blend_lightness_to_hue, blend_hue, blend_saturation, blend_color, blend_luminosity;

// For methods that change only some pixels. `picked` holds 1 for those and 0 for the
// rest, which take no noise.
void mix_picked(uint32_t* destination, Row beneath, Row source, uint32_t* weights, Row picked, int count);

}  // namespace canvora
