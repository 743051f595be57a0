#pragma once
#include "platform/base/fixed.h"

#include <cstdint>

// A span function blends one run of a dab into the pixels beneath it. They work in blocks of
// 16 pixels: beyond the end of the run they may read run_slack of coverage, grain and source,
// and write back as many pixels as they were. All of these have room for that.

namespace canvora {

constexpr int run_slack = 15;

struct DabPaintParams;

// Where the selection lets paint through.
enum class SelectionMode {
    everywhere = 1,
    outside,            // weighted by the top bytes of the pixels
    inside,             // weighted by 255 less the top bytes
};

struct SpanRecord {
    uint32_t* pixels = nullptr;         // in the image or in the wet layer
    uint8_t* bytes = nullptr;           // in a mask, instead of pixels; see channel_step
    int count = 0;                      // at most 120 pixels, or 480 bytes
    SelectionMode selection_mode = SelectionMode::everywhere;       // any other value paints nothing
    const uint8_t* coverage = nullptr;
    const uint8_t* grain = nullptr;     // the paper's grain; only for methods that read it
    const uint32_t* source = nullptr;   // only for cloning
    const uint32_t* canvas = nullptr;   // the image under the wet layer; only for wet paint
    int x = 0, y = 0;                   // position of the first pixel in the picture
};

// A level from 0 to 1.0 and what weights are computed from, each rounded.
struct ScaledLevel {
    Fixed level = fixed_one;
    uint16_t x16447 = 16447, x516 = 516, x258 = 258, x257 = 257;
    uint16_t fraction = 0xFFFF;         // 65,536 is 1.0
};
inline ScaledLevel scaled_level(Fixed level)
{
    const auto scaled = [level](int factor) { return uint16_t((int64_t(level) * factor + 0x8000) >> 16); };
    const int fraction = level < 0 ? 0 : level < 0xFFFF ? level : 0xFFFF;
    return {level, scaled(16447), scaled(516), scaled(258), scaled(257), uint16_t(fraction)};
}

using SpanFunction = void(const SpanRecord& span, const DabPaintParams& params);

// These mix towards the paint color, by the opacity and ...
SpanFunction span_cover_flat;           // nothing else: hard shapes
SpanFunction span_cover_soft;           // coverage
SpanFunction span_cover_grain_weighted; // grain instead of coverage
SpanFunction span_cover_soaked;         // coverage, thinned where the grain is low
SpanFunction span_cover_grainy;         // only where coverage rises above the grain
SpanFunction span_cover_threshold;      // the same, as flat ink
// These mix towards another color.
SpanFunction span_cover_paper;
SpanFunction span_cover_ramp_top, span_cover_ramp_grain;    // the ramp's color for the top byte or the grain

// Adds the paint color as dye, which lets shine through what lies beneath.
SpanFunction span_buildup_soft, span_buildup_soaked, span_buildup_grainy, span_buildup_threshold;
SpanFunction span_buildup_steep;        // soon reaches full strength

SpanFunction span_bleach, span_darken;  // less and more of the dye that is there

// These mix towards the pixels of the source, and mind the brush's clone options.
SpanFunction span_clone_soft, span_clone_soaked, span_clone_flat, span_clone_grainy;

// The same for the bytes of a mask; they don't work in blocks.
SpanFunction span8_cover_flat, span8_cover_soft, span8_cover_soaked, span8_cover_grainy, span8_threshold;
SpanFunction span8_buildup_soft, span8_buildup_soaked, span8_buildup_grainy, span8_buildup_steep, span8_buildup_threshold;
SpanFunction span8_max;                 // raises values to the coverage

// On the wet layer, where high grain takes more dye.
SpanFunction span_wet_paint, span_wet_buildup, span_wet_bleach;

}  // namespace canvora
