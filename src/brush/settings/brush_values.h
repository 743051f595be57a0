#pragma once
#include "brush/settings/brush_settings.h"

// The current brush as a whole, and what its sliders edit where that isn't a setting itself.

namespace canvora {

// Makes it the current brush, with its colors if it brings any, and builds its dabs. False,
// after a message, when it has none; the settings are those of the variant all the same.
bool use_brush_variant(const BrushVariant& variant);

// Logarithms are rounded. Those that the sizes were set from come back as they were, so that
// replays get the very same dabs.
BrushSizeSliders brush_size_sliders(const BrushDabSettings& dab);
void set_brush_sizes(BrushDabSettings& dab, const BrushSizeSliders& sliders);

// The logarithm of the distance after which the brush is dry; 10.0 for one that never is.
constexpr Fixed never_dry = 10 * fixed_one;
Fixed dryout_slider(const BrushMethodSettings& method);
void set_dryout(BrushMethodSettings& method, Fixed slider);

}  // namespace canvora
