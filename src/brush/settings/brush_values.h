#pragma once
#include "brush/settings/brush_settings.h"

// The current brush as a whole, and what its sliders edit where that isn't a setting itself.

namespace canvora {

// Makes the variant the current brush, with its colors if it has any, and builds its dabs. Returns
// false after a message if they can't be built; the settings are the variant's all the same.
bool load_brush_variant(const BrushVariant& variant, std::span<const uint8_t> pen_pack = {});     // see pen_pack.h

// Returns the slider values for the sizes. Logarithms are rounded, so the values that the sizes
// were set from are returned as they were: replays then get the very same dabs.
BrushSizeSliders brush_size_sliders(const BrushDabSettings& dab);
void set_brush_sizes(BrushDabSettings& dab, const BrushSizeSliders& sliders);

// The logarithm of the distance after which the brush is dry; 10.0 for one that never is.
constexpr Fixed never_dry = 10 * fixed_one;
Fixed dryout_log(const BrushMethodSettings& method);
void set_dryout(BrushMethodSettings& method, Fixed slider);

}  // namespace canvora
