/*
 * Chooses and runs the row functions that lay an object over the pixels beneath it. The selectors
 * at the end turn method, masks and opacity into one function pointer, so these choices are
 * settled before any row is drawn; fast_blending alone is read again for each row. A row function
 * cuts its row into runs that fit the weight buffer, has weigh fill in the weights and hands the
 * run to a method or to the mixing loops. Dithered mixing draws on shared noise rings, so the
 * result also depends on how much noise earlier rows took.
 */
#include "picture/pixels/blenders.h"

#include "picture/pixels/blend_methods.h"
#include "picture/pixels/mix_lanes.h"

#include <algorithm>
#include <cstring>

// A blender takes a row in runs: first the weight of every pixel, from the transparency
// of the object, the selection beneath and the opacity, then what the method does with
// it. Nine variants of each method differ only in the weight.

namespace canvora {

// What of a top byte enters the weight.
enum class Factor { none, byte, inverse };

// An unused factor is 1 and so drops out of the product. For a source pixel `inverse` turns top
// byte 0, opaque, into 255, the full share.
template <Factor factor> static uint32_t factor_of(uint32_t pixel)
{
    if constexpr (factor == Factor::none)
        return 1;
    else
        return factor == Factor::byte ? pixel >> 24 : 255 - (pixel >> 24);
}

// weight = ((factors >> before) * multiplier) >> after
struct WeightScale {
    uint32_t multiplier = 1;
    int before = 0, after = 0;
};

// The scale comes as single values: a record would stall short runs while it is read back.
// With `exact_ends` the largest factors get the largest weight, which gives the source itself.
template <Factor floater, Factor background, bool exact_ends = false>
CANVORA_WIDE_LOOPS static void weigh(uint32_t* __restrict weights, const uint32_t* __restrict destination,
                                     const uint32_t* __restrict source, int count, uint32_t multiplier, int before,
                                     int after)
{
    // 1, 255 or 65,025, as none, one or both of the top bytes count.
    constexpr uint32_t largest = (floater == Factor::none ? 1 : 255) * (background == Factor::none ? 1 : 255);
    for (int i = 0; i < count; ++i) {
        uint32_t factors = factor_of<floater>(source[i]) * factor_of<background>(destination[i]);
        // The scaled value here is at most 0x7FFF, so setting all 15 bits gives exactly 32,767.
        // Two full factors would otherwise stop at 65,025 >> 1 = 32,512 and let a little of the
        // color beneath through.
        const uint32_t full = exact_ends && factors == largest ? 0x7FFF : 0;
        // A single factor needs no shift beforehand; scales for fewer than two factors have
        // `before` at 0.
        if constexpr (floater != Factor::none && background != Factor::none)
            factors >>= before;
        weights[i] = both_lanes((factors * multiplier >> after) | full);
    }
}

template <Factor floater, Factor background>
constexpr int factor_count = (floater != Factor::none) + (background != Factor::none);

// 16 bits of weight. One factor reaches 65,535 and two only 65,025.
static WeightScale opacity_scale(int factors, uint16_t opacity)
{
    // The products just fit 32 bits: with one factor 255 * 257 * 65,535 = 4,294,836,225, and >> 16
    // makes 65,534 of it. A larger multiplier would overflow.
    switch (factors) {
    case 0: return {opacity, 0, 0};
    case 1: return {257u * opacity, 0, 16};
    default: return {opacity, 0, 16};
    }
}

template <BlendRun blend, int weight_bits, Factor floater, Factor background>
static void blend_row(uint32_t* destination, const uint32_t* beneath, const uint32_t* source, int count, uint16_t opacity)
{
    WeightScale scale = opacity_scale(factor_count<floater, background>, opacity);
    // Methods that mix colors take 15 bits, so their weights are shifted once more: 4,294,836,225
    // >> 17 = 32,767.
    scale.after += 16 - weight_bits;
    LaneRun weights;
    for (int done = 0; done < count; done += max_noise_run) {
        const int run = std::min(count - done, max_noise_run);
        const uint32_t *b = beneath + done, *s = source + done;
        // The weights are complete before the method writes anything, so the selection is read in
        // time even where the destination is the row beneath.
        weigh<floater, background>(weights.data(), b, s, run, scale.multiplier, scale.before, scale.after);
        blend(destination + done, b, s, weights.data(), run);
    }
}

// The normal method has an arithmetic of its own while fast_blending is on: weights of fewer
// bits, and rounding to nearest in place of noise.
static constexpr LaneRun rounding_lanes(uint32_t half)
{
    LaneRun run{};
    run.fill(both_lanes(half));
    return run;
}
// Half of what one unit of a color counts before the final shift: 32 goes with the step of 6 bits,
// 16 with that of 5.
static constexpr LaneRun half_of_64 = rounding_lanes(32), half_of_32 = rounding_lanes(16);

// Lays the opaque pixels of a run. Returns true if all others are clear: then no arithmetic is needed.
template <Factor floater>
CANVORA_WIDE_LOOPS static bool lay_solid_run(uint32_t* destination, const uint32_t* beneath, const uint32_t* source, int count)
{
    // Stays 0 while every factor is 0 or 255. On false the opaque pixels are already written,
    // perhaps over the row beneath, but the caller then mixes the whole run, and mixing the source
    // into itself leaves it as it is.
    uint32_t partial = 0;
#pragma GCC ivdep
    for (int i = 0; i < count; ++i) {
        // The mask spares the top byte, so the selection beneath survives. A factor of 128 takes
        // nothing and leaves its bits in `partial`.
        const uint32_t factor = factor_of<floater>(source[i]), taken = factor == 255 ? 0xFFFFFF : 0;
        destination[i] = (beneath[i] & ~taken) | (source[i] & taken);
        partial |= factor & ~taken;
    }
    return partial == 0;
}

// A cheap look at one pixel, so that a run that starts half transparent goes straight to mixing.
static bool is_opaque_or_clear(uint32_t pixel) { return pixel >> 24 == 0 || pixel >> 24 == 255; }

// `full` stands for opacity 0xFFFF, settled when the blender was selected; the opacity argument
// then has no effect.
template <bool full, Factor floater, Factor background>
static void blend_normal_row(uint32_t* destination, const uint32_t* beneath, const uint32_t* source, int count,
                             uint16_t opacity)
{
    constexpr int factors = factor_count<floater, background>;
    // With two factors and an opacity the fast weights have one bit less: (65,025 >> 1) * 32,767
    // >> 16 = 16,255. The 5-bit step below makes up for it, so the two must change together.
    constexpr bool coarse = factors == 2 && !full;
    WeightScale scale;
    if (fast_blending) {
        // At full opacity one factor gives 255 * 256 >> 1 = 32,640, which the exact ends lift to
        // 32,767. At opacity 0x8000 the multiplier for one factor is (32,768 * 257 + 0x8000) >> 16
        // = 129, and an opaque pixel weighs 255 * 129 >> 1 = 16,447.
        if constexpr (full)
            scale = {factors == 1 ? 256u : 1u, 0, 1};
        else if constexpr (coarse)
            scale = {uint32_t(opacity >> 1), 1, 16};
        else if constexpr (factors == 1)
            scale = {(opacity * 257u + 0x8000) >> 16, 0, 1};
        else
            scale = {opacity, 0, 1};
    } else {
        scale = full ? WeightScale{factors == 1 ? 257u : 1u, 0, 0} : opacity_scale(factors, opacity);
        // From 16 bits to the 15 that mixing takes: 255 * 257 >> 1 = 32,767.
        ++scale.after;
    }
    LaneRun weights;
    for (int done = 0; done < count; done += max_noise_run) {
        const int run = std::min(count - done, max_noise_run);
        uint32_t* d = destination + done;
        const uint32_t *b = beneath + done, *s = source + done;
        // Only at full opacity and without a selection does the object's transparency alone decide
        // whether a pixel is laid whole or not at all.
        if constexpr (full && floater != Factor::none && background == Factor::none) {
            if (is_opaque_or_clear(s[0]) && lay_solid_run<floater>(d, b, s, run)) {
                if (!fast_blending)
                    scalar_noise.take(run);     // what follows is dithered as if this had been mixed
                continue;
            }
        }
        weigh<floater, background, full>(weights.data(), b, s, run, scale.multiplier, scale.before, scale.after);
        if (!fast_blending)
            mix_dithered<SourceItself>(d, b, s, weights.data(), run);
        else if constexpr (coarse)
            mix_lanes<FourLaneStep<5>, SourceItself>(d, b, s, weights.data(), half_of_32.data(), run);
        else
            mix_lanes<FourLaneStep<6>, SourceItself>(d, b, s, weights.data(), half_of_64.data(), run);
    }
}

void blend_normal(uint32_t* destination, const uint32_t* source, int count, uint16_t opacity)
{
    // Takes the general variant even at opacity 0xFFFF, where an opaque pixel still weighs 32,767.
    // The selection beneath has no influence.
    blend_normal_row<false, Factor::inverse, Factor::none>(destination, destination, source, count, opacity);
}

// For full opacity with no mask on either side: each weight would be the largest, so the colors
// are copied and no noise is taken.
CANVORA_WIDE_LOOPS static void copy_colors(uint32_t* destination, const uint32_t* beneath, const uint32_t* source,
                                           int count, uint16_t)
{
#pragma GCC ivdep
    for (int i = 0; i < count; ++i)
        destination[i] = (beneath[i] & 0xFF000000) | (source[i] & 0x00FFFFFF);
}

static void blend_nothing(uint32_t* destination, const uint32_t* beneath, const uint32_t*, int count, uint16_t)
{
    // A destination apart from the row beneath must still receive its pixels. For one and the same
    // row there is nothing to do, and memcpy doesn't allow overlapping memory.
    if (destination != beneath)
        std::memcpy(destination, beneath, size_t(count) * 4);
}

// 128 becomes 0x808080. The top byte of the result is 0, so it can be joined to one from beneath.
static uint32_t transparency_as_gray(uint32_t pixel) { return (pixel >> 24) * 0x010101; }

CANVORA_WIDE_LOOPS static void blend_mask_only_full(uint32_t* destination, const uint32_t* beneath,
                                                    const uint32_t* source, int count, uint16_t)
{
#pragma GCC ivdep
    for (int i = 0; i < count; ++i)
        destination[i] = (beneath[i] & 0xFF000000) | transparency_as_gray(source[i]);
}

// Puts the grays in place of the source and mixes them as the normal method would.
static void blend_mask_run(uint32_t* destination, const uint32_t* beneath, const uint32_t* source, uint32_t* weights,
                           int count)
{
    LaneRun grays;
    for (int i = 0; i < count; ++i)
        grays[i] = transparency_as_gray(source[i]);
    mix_dithered<SourceItself>(destination, beneath, grays.data(), weights, count);
}

// For each use of the object's transparency the three uses of the selection beneath.
struct Variants {
    // The index is the use of the selection: 0 none, 1 its byte, 2 the inverse. Both tables below
    // must keep this order, since select_composite_method counts on it.
    CompositeRowFn opaque_source[3], clear_source[3], any_source[3];
};

template <BlendRun blend, int weight_bits = 15>
constexpr Variants variants = {
    {blend_row<blend, weight_bits, Factor::inverse, Factor::none>,
     blend_row<blend, weight_bits, Factor::inverse, Factor::byte>,
     blend_row<blend, weight_bits, Factor::inverse, Factor::inverse>},
    {blend_row<blend, weight_bits, Factor::byte, Factor::none>,
     blend_row<blend, weight_bits, Factor::byte, Factor::byte>,
     blend_row<blend, weight_bits, Factor::byte, Factor::inverse>},
    {blend_row<blend, weight_bits, Factor::none, Factor::none>,
     blend_row<blend, weight_bits, Factor::none, Factor::byte>,
     blend_row<blend, weight_bits, Factor::none, Factor::inverse>},
};

template <bool full>
constexpr Variants normal_variants = {
    {blend_normal_row<full, Factor::inverse, Factor::none>, blend_normal_row<full, Factor::inverse, Factor::byte>,
     blend_normal_row<full, Factor::inverse, Factor::inverse>},
    {blend_normal_row<full, Factor::byte, Factor::none>, blend_normal_row<full, Factor::byte, Factor::byte>,
     blend_normal_row<full, Factor::byte, Factor::inverse>},
    {full ? copy_colors : blend_normal_row<full, Factor::none, Factor::none>,
     blend_normal_row<full, Factor::none, Factor::byte>, blend_normal_row<full, Factor::none, Factor::inverse>},
};

static const Variants& variants_of(int method, uint16_t opacity)
{
    switch (method) {
    // Dye, dissolve and difference work with 16-bit weights; given the usual 15 bits, the dye
    // would be added at half strength.
    case composite_dye: return variants<blend_dye, 16>;
    case composite_hls_color: return variants<blend_hls_color>;
    case composite_complement: return variants<blend_complement>;
    case composite_multiply:
    case composite_multiply_again: return variants<blend_multiply>;
    case composite_luma_pick: return variants<blend_luma_pick>;
    case composite_lightness_to_hue: return variants<blend_lightness_to_hue>;
    case composite_dissolve: return variants<blend_dissolve, 16>;
    case composite_screen: return variants<blend_screen>;
    case composite_overlay: return variants<blend_overlay>;
    case composite_soft_light: return variants<blend_soft_light>;
    case composite_hard_light: return variants<blend_hard_light>;
    case composite_darken: return variants<blend_darken>;
    case composite_lighten: return variants<blend_lighten>;
    case composite_difference: return variants<blend_difference, 16>;
    case composite_hue: return variants<blend_hue>;
    case composite_saturation: return variants<blend_saturation>;
    case composite_color: return variants<blend_color>;
    case composite_luminosity: return variants<blend_luminosity>;
    // Also takes composite_normal and composite_normal_again. Only the normal method has separate
    // variants for full opacity.
    default: return opacity == 0xFFFF ? normal_variants<true> : normal_variants<false>;
    }
}

RowBlender select_composite_method(const CompositeLook& look)
{
    // Comes before show_mask, so at opacity 0 the mask isn't shown either.
    if (look.opacity == 0)
        return {blend_nothing, 0};
    // The method and both masks are ignored here: the gray covers the whole row.
    if (look.show_mask) {
        const CompositeRowFn mixed = blend_row<blend_mask_run, 15, Factor::none, Factor::none>;
        return {look.opacity == 0xFFFF ? blend_mask_only_full : mixed, look.opacity};
    }
    const Variants& method = variants_of(look.method, look.opacity);
    const auto& by_source = !look.floater_mask_on         ? method.any_source
                            : look.floater_mask_inverted ? method.clear_source
                                                         : method.opaque_source;
    // With 1 the weight follows the top byte beneath, so a byte of 0 protects its pixel; with 2 a
    // byte of 255 does.
    const int selection = !look.mask_on ? 0 : look.mask_inverted ? 2 : 1;
    return {by_source[selection], look.opacity};
}

RowBlender select_shape_composite(int method, uint16_t opacity)
{
    if (opacity == 0)
        return {blend_nothing, 0};
    // Weighs by the shape's own transparency and never by the selection beneath.
    return {variants_of(method, opacity).opaque_source[0], opacity};
}

}  // namespace canvora
