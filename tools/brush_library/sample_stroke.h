#pragma once
#include "brush/settings/brush_settings.h"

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
    static constexpr uint32_t paper = 0xF0F0F0;
    uint32_t paint = 0x222222;
    uint32_t ground = paper;
    bool striped = false;               // the ground leaves stripes of paper free
};
SampleStroke paint_sample_stroke(const canvora::BrushVariant& variant, const SampleColors& colors);
