#pragma once
#include "color/effects/effect.h"

// All effects, for registering them and for tests and benchmarks.

namespace canvora {

extern const Effect fade_effect;

// color/tone/
extern const Effect brightness_contrast_effect, posterize_effect, negative_effect, equalize_effect, correct_colors_effect;
extern const Effect adjust_colors_effect, adjust_selected_colors_effect, color_mask_effect, color_select_effect;
extern const Effect color_overlay_effect, dye_concentration_effect, express_in_image_effect, video_legal_effect;

// color/filters/
extern const Effect soften_effect, highpass_effect, sharpen_effect, motion_blur_effect, super_soften_effect;
extern const Effect depth_of_field_effect, zoom_blur_effect, camera_motion_blur_effect;

}  // namespace canvora
