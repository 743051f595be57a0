#pragma once
#include "platform/base/fixed.h"

// What both the color commands and the controls of the color pages do.

namespace canvora {

// How much the brush changes its color from dab to dab, from 0 to 1.0.
enum class Variability { hue, saturation, value };
Fixed color_variability(Variability which);
void set_color_variability(Variability which, Fixed amount);    // recorded
bool colors_vary();

void set_active_color_channel(int channel, Fixed level);        // 0 red, 1 green, 2 blue; recorded
void toggle_hsv_rgb_square();

}  // namespace canvora
