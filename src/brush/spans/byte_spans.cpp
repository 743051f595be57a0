#include "brush/dabs/dab.h"
#include "brush/spans/spans.h"

#include <algorithm>

// The spans of masks. Their formulas are those of span_kernels.h for one channel, where the
// selection doesn't count. The paint is the low byte of the paint color.

namespace canvora {

// `change(value, coverage, grain)` returns the new value.
template <class Change> static void change_bytes(const SpanRecord& span, const DabPaintParams& params, Change change)
{
    const uint8_t *coverage = span.coverage, *grain = span.grain ? span.grain : span.coverage;
    uint8_t* const bytes = span.bytes;
    const int count = span.count, step = params.channel_step;
    for (int i = 0; i < count; ++i)
        bytes[i * step] = uint8_t(change(bytes[i * step], uint32_t(coverage[i]), uint32_t(grain[i])));
}

// `weight(coverage, grain)` is a fraction of 32,768.
template <class Weight> static void cover(const SpanRecord& span, const DabPaintParams& params, Weight weight)
{
    const int paint = params.paint_color & 255;
    change_bytes(span, params, [=](int value, uint32_t coverage, uint32_t grain) {
        return value + (((paint - value) * int(weight(coverage, grain)) + 0x4000) >> 15);
    });
}

// `amount(coverage, grain)` is a fraction of 65,536.
template <class Amount> static void build_up(const SpanRecord& span, const DabPaintParams& params, Amount amount)
{
    const uint32_t dye = uint32_t(params.densities[params.paint_color & 255]);
    change_bytes(span, params, [&](int value, uint32_t coverage, uint32_t grain) {
        return params.levels[uint32_t(params.densities[value]) + (dye * amount(coverage, grain) >> 16)];
    });
}

static uint32_t soaked(const ScaledLevel& level, uint32_t grain) { return 255 - ((255 - grain) * uint32_t(level.level) >> 16); }

// How far coverage rises above the grain, 0 to 255.
static uint32_t rise(const ScaledLevel& level, uint32_t coverage, uint32_t grain)
{
    return uint32_t(std::clamp(8 * (int(level.fraction * coverage >> 16) - int(grain / 8)), 0, 255));
}

static bool reaches(const ScaledLevel& level, uint32_t coverage, uint32_t grain)
{
    return level.fraction * coverage >> 13 >= grain;
}

void span8_cover_soft(const SpanRecord& span, const DabPaintParams& params)
{
    cover(span, params, [opacity = params.opacity](uint32_t coverage, uint32_t) {
        return (opacity.x16447 * coverage + 64) >> 7;
    });
}

void span8_cover_flat(const SpanRecord& span, const DabPaintParams& params)
{
    cover(span, params, [opacity = params.opacity](uint32_t, uint32_t) { return opacity.fraction / 2; });
}

void span8_cover_soaked(const SpanRecord& span, const DabPaintParams& params)
{
    cover(span, params, [opacity = params.opacity, level = params.grain](uint32_t coverage, uint32_t grain) {
        return (coverage * opacity.x516 * soaked(level, grain) + 512) >> 10;
    });
}

void span8_cover_grainy(const SpanRecord& span, const DabPaintParams& params)
{
    cover(span, params, [opacity = params.opacity, level = params.grain](uint32_t coverage, uint32_t grain) {
        return rise(level, coverage, grain) * opacity.x257 >> 1;
    });
}

void span8_threshold(const SpanRecord& span, const DabPaintParams& params)
{
    cover(span, params, [level = params.grain](uint32_t coverage, uint32_t grain) {
        return reaches(level, coverage, grain) ? 0x8000 : 0;
    });
}

void span8_max(const SpanRecord& span, const DabPaintParams& params)
{
    change_bytes(span, params, [opacity = uint32_t(params.opacity.level)](uint32_t value, uint32_t coverage, uint32_t) {
        return std::max(value, coverage * opacity >> 16);
    });
}

void span8_buildup_soft(const SpanRecord& span, const DabPaintParams& params)
{
    build_up(span, params, [&](uint32_t coverage, uint32_t) { return params.opacity.fraction * coverage * 257 >> 16; });
}

void span8_buildup_soaked(const SpanRecord& span, const DabPaintParams& params)
{
    build_up(span, params, [&](uint32_t coverage, uint32_t grain) {
        return params.opacity.x258 * coverage * soaked(params.grain, grain) >> 8;
    });
}

void span8_buildup_grainy(const SpanRecord& span, const DabPaintParams& params)
{
    build_up(span, params, [&](uint32_t coverage, uint32_t grain) {
        return rise(params.grain, coverage, grain) * params.opacity.x257;
    });
}

void span8_buildup_steep(const SpanRecord& span, const DabPaintParams& params)
{
    build_up(span, params, [&](uint32_t coverage, uint32_t) { return rise(params.grain, coverage, 0) * params.opacity.x257; });
}

void span8_buildup_threshold(const SpanRecord& span, const DabPaintParams& params)
{
    build_up(span, params, [&](uint32_t coverage, uint32_t grain) {
        return reaches(params.grain, coverage, grain) ? params.opacity.fraction : 0u;
    });
}

}  // namespace canvora
