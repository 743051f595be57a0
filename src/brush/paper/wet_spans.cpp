#include "brush/dabs/dab.h"
#include "brush/paper/wet_layer.h"

#include <algorithm>

// Painting on the wet layer. Grain changes how much dye the paper takes: 128 as much as there
// is, up to half more or less at its ends. Coverage only tells how wet the paint gets.

namespace canvora {

namespace {

// The lowest bit of coverage is 0 on the soft edge of a dab, and 1 inside, from the rim where
// paint gathers to the thinner middle. Where dabs overlap, the inside of one clears away the
// edge of the other, and its middle the rim: only the outline of the stroke stays dark.
uint32_t wet_code(uint32_t old, uint32_t coverage)
{
    if (old & 1)
        return coverage & 1 ? std::min(old, coverage) : old;
    return coverage & 1 ? coverage : std::max(old, coverage);
}

uint32_t new_wet_code(uint32_t wet, uint32_t coverage, const DabPaintParams& params)
{
    const uint32_t code = wet == 0 ? coverage : wet_code(wet >> 24, coverage);
    return (code & ~(wet_settled >> 24)) | params.wet_flag;
}

// `change(density, channel)` returns the new density of a channel of the pixel.
template <class Change> uint32_t dyed(uint32_t pixel, const DabPaintParams& params, const Change& change)
{
    uint32_t result = 0;
    for (int channel = 0; channel < 3; ++channel) {
        const int density = params.densities[pixel >> 8 * channel & 255];
        result |= uint32_t(params.levels[change(density, channel)]) << 8 * channel;
    }
    return result;
}

// `paint(i, free)` for each pixel that may be painted, with how free the selection leaves it:
// 0 to 255. Where selection doesn't count, that is 0.
template <class Paint> void for_each_free_pixel(const SpanRecord& span, const Paint& paint)
{
    const uint32_t flip = span.selection_mode == SelectionMode::inside ? 255 : 0;
    for (int i = 0; i < span.count; ++i) {
        const uint32_t free = span.selection_mode == SelectionMode::everywhere ? 0 : (span.canvas[i] >> 24) ^ flip;
        if (span.selection_mode == SelectionMode::everywhere || free > 0)
            paint(i, free);
    }
}

bool paints(const SpanRecord& span)
{
    return span.selection_mode >= SelectionMode::everywhere && span.selection_mode <= SelectionMode::inside;
}

struct DyeDensities {
    int channels[3];

    explicit DyeDensities(const DabPaintParams& params)
    {
        for (int i = 0; i < 3; ++i)
            channels[i] = params.densities[params.paint_color >> 8 * i & 255];
    }
};

// Only black paint without any wetness would be 0, and that is dry.
void store(uint32_t& pixel, uint32_t code, uint32_t color) { pixel = std::max(code << 24 | color, 1u); }

}  // namespace

void span_wet_paint(const SpanRecord& span, const DabPaintParams& params)
{
    if (!paints(span))
        return;
    const DyeDensities dye(params);
    const uint32_t opacity = params.opacity.fraction;
    const bool open = span.selection_mode == SelectionMode::everywhere;
    for_each_free_pixel(span, [&](int i, uint32_t free) {
        uint32_t& wet = span.pixels[i];
        const int grain = int((open ? opacity * params.grain.x257 : (opacity >> 8) * params.grain.x258 * free) >> 16);
        const int taken = (grain * (span.grain[i] - 128) + 0x10000) >> 8;
        const int weight = int(open ? opacity >> 1 : free * opacity / 510);
        const uint32_t color = dyed(wet == 0 ? no_wet_paint : wet, params, [&](int density, int channel) {
            return taken * (density + ((weight * (dye.channels[channel] - density) + 0x4000) >> 15)) >> 8;
        });
        store(wet, new_wet_code(wet, span.coverage[i], params), color);
    });
}

void span_wet_buildup(const SpanRecord& span, const DabPaintParams& params)
{
    if (!paints(span))
        return;
    const DyeDensities dye(params);
    const bool open = span.selection_mode == SelectionMode::everywhere;
    for_each_free_pixel(span, [&](int i, uint32_t free) {
        uint32_t& wet = span.pixels[i];
        const uint32_t taken = uint32_t((span.grain[i] - 128) * params.grain.x257 + 0x10000) >> 8;
        const uint32_t opacity = open ? params.opacity.fraction : free * params.opacity.x257;
        const int amount = int(opacity * taken >> 16);
        const uint32_t color = dyed(wet == 0 ? no_wet_paint : wet, params, [&](int density, int channel) {
            return density + (dye.channels[channel] * amount >> 8);
        });
        store(wet, new_wet_code(wet, span.coverage[i], params), color);
    });
}

void span_wet_bleach(const SpanRecord& span, const DabPaintParams& params)
{
    if (!paints(span))
        return;
    const uint32_t opacity = params.opacity.fraction;
    const bool open = span.selection_mode == SelectionMode::everywhere;
    for_each_free_pixel(span, [&](int i, uint32_t free) {
        uint32_t& wet = span.pixels[i];
        if (wet == 0)
            return;
        const uint32_t rest = 0xFFFF - ((open ? 257 : free) * opacity * span.coverage[i] >> 16);
        const uint32_t color =
            dyed(wet, params, [&](int density, int) { return int((rest * uint32_t(density) + 0x8000) >> 16); });
        store(wet, ((wet >> 24) & ~(wet_settled >> 24)) | params.wet_flag, color);
    });
}

}  // namespace canvora
