#pragma once
#include "brush/brush_settings.h"

#include <cstdint>
#include <vector>

// Painting without a window, for the icons of brushes.

[[nodiscard]] bool prepare_to_paint();  // once; tells why not
bool can_paint_with(const canvora::BrushVariant& variant);

struct SampleStroke {
    int side = 0;                       // it is as high as wide
    std::vector<uint32_t> pixels;       // 0x00RRGGBB
};
struct SampleColors {
    uint32_t paint = 0;
    uint32_t ground = 0xFFFFFF;         // of a band that the stroke crosses
};
SampleStroke paint_sample_stroke(const canvora::BrushVariant& variant, const SampleColors& colors);
