/*
 * Works out what the methods that treat each color channel by itself, and luma pick, make of a run
 * of weighted pixels. A struct's `target` gives the channel at full weight, and mix_dithered goes
 * toward it as far as the weight says. Luma pick instead clears the weights of the pixels it
 * leaves alone. Dye, dissolve and difference compute their result directly from 16-bit weights,
 * without noise. The noise rings and the random sequence are shared, so what one run takes changes
 * what later runs get.
 */
#include "foundation/basics/random.h"
#include "picture/pixels/blend_methods.h"
#include "picture/pixels/luminance.h"
#include "picture/pixels/mix_lanes.h"

#include <algorithm>

// Targets of the methods that look at one channel at a time. `d` is the channel beneath,
// `s` that of the object. All intermediate values fit 16 bits.

namespace canvora {

// Exact for all 16-bit values, rounding down: 65,025 * 0x8081 >> 16 is 32,640, and >> 7 gives 255,
// while 254 gives 0.
static uint16_t divide_by_255(uint16_t x) { return uint16_t(uint32_t(x) * 0x8081 >> 16) >> 7; }

// Twice the darker product, or the inverse of the inverses' product, as `chooser` is dark or light.
static uint16_t multiply_or_screen(uint16_t chooser, uint16_t other)
{
    // Flipping bits subtracts from 255, or from 511. So in the light half white over
    // black ends at 254.
    const uint16_t light = chooser < 128 ? 0 : 0xFFFF;
    // For chooser 200 and other 100 this is (511 - 400) * (255 - 100) = 17,205; divided by 255
    // that is 67, and flipped back 188. The largest product is 255 * 255, which still fits 16
    // bits.
    const uint16_t product = uint16_t((2 * chooser ^ (light & 511)) * (other ^ (light & 255)));
    return divide_by_255(product) ^ (light & 255);
}

struct Complement {
    static uint16_t target(uint16_t d, uint16_t) { return 255 - d; }
};
struct Multiply {
    // Divides by 256, not 255, so white over white gives 65,025 >> 8 = 254.
    static uint16_t target(uint16_t d, uint16_t s) { return uint16_t(s * d) >> 8; }
};
struct Screen {
    static uint16_t target(uint16_t d, uint16_t s) { return 255 - divide_by_255(uint16_t((255 - s) * (255 - d))); }
};
struct Overlay {
    // Here the color beneath chooses between darkening and lightening; in HardLight the source
    // does.
    static uint16_t target(uint16_t d, uint16_t s) { return multiply_or_screen(d, s); }
};
struct HardLight {
    static uint16_t target(uint16_t d, uint16_t s) { return multiply_or_screen(s, d); }
};
struct SoftLight {
    static uint16_t target(uint16_t d, uint16_t s)
    {
        // Moves by half the product at most: black over 255 gives 255 - (128 >> 1) = 191, and
        // white over 0 gives 127 >> 1 = 63. A source of 128 changes nothing.
        return s < 128 ? d - (divide_by_255(uint16_t((128 - s) * d)) >> 1)
                       : d + (divide_by_255(uint16_t((s - 128) * (255 - d))) >> 1);
    }
};
struct Darken {
    static uint16_t target(uint16_t d, uint16_t s) { return std::min(s, d); }
};
struct Lighten {
    static uint16_t target(uint16_t d, uint16_t s) { return std::max(s, d); }
};

void blend_complement(uint32_t* d, Row b, Row s, uint32_t* w, int n) { mix_dithered<Complement>(d, b, s, w, n); }
void blend_multiply(uint32_t* d, Row b, Row s, uint32_t* w, int n) { mix_dithered<Multiply>(d, b, s, w, n); }
void blend_screen(uint32_t* d, Row b, Row s, uint32_t* w, int n) { mix_dithered<Screen>(d, b, s, w, n); }
void blend_overlay(uint32_t* d, Row b, Row s, uint32_t* w, int n) { mix_dithered<Overlay>(d, b, s, w, n); }
void blend_soft_light(uint32_t* d, Row b, Row s, uint32_t* w, int n) { mix_dithered<SoftLight>(d, b, s, w, n); }
void blend_hard_light(uint32_t* d, Row b, Row s, uint32_t* w, int n) { mix_dithered<HardLight>(d, b, s, w, n); }
void blend_darken(uint32_t* d, Row b, Row s, uint32_t* w, int n) { mix_dithered<Darken>(d, b, s, w, n); }
void blend_lighten(uint32_t* d, Row b, Row s, uint32_t* w, int n) { mix_dithered<Lighten>(d, b, s, w, n); }

void mix_picked(uint32_t* destination, Row beneath, Row source, uint32_t* weights, Row picked, int count)
{
    NoiseRing& ring = fast_blending ? four_lane_noise : scalar_noise;
    // Up to `count` values are read from here on, perhaps past the end of the ring, where its
    // beginning is repeated for this purpose.
    const uint32_t* next = &ring.lanes[ring.used];
    LaneRun noise;
    int used = 0;
    for (int i = 0; i < count; ++i) {
        // A skipped pixel gets the value that the next picked one will use as well, which doesn't
        // matter at weight 0. Picked 1, 0, 1 reads values 0, 1, 1 and uses up two.
        noise[i] = next[used];
        used += picked[i];
        // 0 - 1 has all bits set and keeps the weight, 0 - 0 clears it. So `picked` must hold
        // nothing but 0 and 1.
        weights[i] &= 0 - picked[i];
    }
    ring.take(used);
    if (fast_blending)
        mix_lanes<FourLaneStep<6>, SourceItself>(destination, beneath, source, weights, noise.data(), count);
    else
        mix_lanes<ScalarStep, SourceItself>(destination, beneath, source, weights, noise.data(), count);
}

CANVORA_WIDE_LOOPS static void pick_lighter(uint32_t* __restrict picked, const uint32_t* __restrict beneath,
                                            const uint32_t* __restrict source, int count)
{
    // Equal luminance isn't picked, so the color beneath stays.
    for (int i = 0; i < count; ++i)
        picked[i] = luminance_hundredths(source[i]) > luminance_hundredths(beneath[i]);
}

void blend_luma_pick(uint32_t* destination, Row beneath, Row source, uint32_t* weights, int count)
{
    LaneRun picked;
    pick_lighter(picked.data(), beneath, source, count);
    mix_picked(destination, beneath, source, weights, picked.data(), count);
}

void blend_dye(uint32_t* destination, Row beneath, Row source, uint32_t* weights, int count)
{
    const auto dyed = [](uint32_t d, uint32_t s, uint32_t weight) -> uint32_t {
        // Densities add up, and the sum is looked up as a level. The shift rounds down, so even at
        // weight 65,535 a density of 1,000 adds only 999.
        return level_table[(density_table[s & 0xFF] * weight >> 16) + density_table[d & 0xFF]];
    };
    for (int i = 0; i < count; ++i) {
        // Both lanes hold the same weight, so the lower one is enough.
        const uint32_t d = beneath[i], s = source[i], weight = weights[i] & 0xFFFF;
        destination[i] = (d & 0xFF000000) | dyed(d >> 16, s >> 16, weight) << 16 | dyed(d >> 8, s >> 8, weight) << 8
                         | dyed(d, s, weight);
    }
}

CANVORA_WIDE_LOOPS static void replace_drawn(uint32_t* destination, Row beneath, Row source, Row weights,
                                             const int32_t* draws, int count)
{
#pragma GCC ivdep
    for (int i = 0; i < count; ++i) {
        const uint32_t draw = uint32_t(draws[i]) >> 12 & 0xFFFF;
        // The weight is the chance of being replaced whole: at 0x8000 about half of the draws
        // pass, at 0xFFFF all of them.
        const uint32_t replaced = draw <= (weights[i] & 0xFFFF) ? 0x00FFFFFF : 0;
        destination[i] = (beneath[i] & ~replaced) | (source[i] & replaced);
    }
}

void blend_dissolve(uint32_t* destination, Row beneath, Row source, uint32_t* weights, int count)
{
    // Every pixel draws, so that the random sequence doesn't depend on what is beneath.
    std::array<int32_t, max_noise_run> draws;
    random_run(draws.data(), count);
    replace_drawn(destination, beneath, source, weights, draws.data(), count);
}

// The weight scales the source before the subtraction, not the result: at 0x8000 a source of 200
// counts as 100, which over 100 leaves 0.
static uint16_t difference(uint16_t d, uint16_t s, uint16_t weight)
{
    const uint16_t weighted = uint16_t(uint32_t(s) * weight >> 16);
    return std::max(weighted, d) - std::min(weighted, d);
}

CANVORA_WIDE_LOOPS static void subtract_lanes(uint32_t* destination, Row beneath, Row source, Row weights, int count)
{
    Lane* d = reinterpret_cast<Lane*>(destination);
    const Lane* b = reinterpret_cast<const Lane*>(beneath);
    const Lane* __restrict s = reinterpret_cast<const Lane*>(source);
    const Lane* __restrict w = reinterpret_cast<const Lane*>(weights);
    const uint16_t* __restrict upper_color = color_lanes.upper.data();
#pragma GCC ivdep
    // Each pixel is two lanes of two bytes. One of the upper bytes is the pixel's top byte, which
    // `upper_color` leaves out so that it comes from beneath unchanged.
    for (int i = 0; i < 2 * count; ++i) {
        const uint16_t low = difference(b[i] & 0xFF, s[i] & 0xFF, w[i]);
        const uint16_t high = difference(b[i] >> 8, s[i] >> 8, w[i]);
        d[i] = uint16_t(low | (high << 8 & upper_color[i]) | (b[i] & 0xFF00 & ~upper_color[i]));
    }
}

void blend_difference(uint32_t* destination, Row beneath, Row source, uint32_t* weights, int count)
{
    subtract_lanes(destination, beneath, source, weights, count);
}

}  // namespace canvora
