#pragma once
#include "picture/pixels/color_math.h"
#include "platform/base/cpu.h"

#include <array>
#include <cstdint>

// The loops behind mixing. They read a row as 16-bit lanes, two to a pixel and two
// channels in each, because the compiler then works on 16 lanes at once and every
// product fits. Weights and noise lie in rows of the same shape, equal in both lanes of
// a pixel. A run is at most max_noise_run pixels long.

namespace canvora {

using Lane [[gnu::may_alias]] = uint16_t;
using LaneRun = std::array<uint32_t, max_noise_run>;

constexpr uint32_t both_lanes(uint32_t value) { return value << 16 | value; }

struct NoiseRing {
    int used = 0;
    std::array<uint16_t, noise_ring_size + max_noise_run> values{};     // repeated, so that a run never wraps
    std::array<uint32_t, noise_ring_size + max_noise_run> lanes{};      // as the loops below want them

    int take(int count)                 // where the run starts
    {
        const int start = used;
        used = (used + count) % noise_ring_size;
        return start;
    }
};

extern NoiseRing scalar_noise, four_lane_noise;

// How far one channel moves: (to - from) * weight / 32,768, rounded by n / 32,768.
// Twice the product has the result in its upper 16 bits, and `noise` = 2 n - 1 makes the
// average with the lower 16 carry into bit 15 exactly when the rounding does.
struct ScalarStep {
    static int16_t change(uint16_t from, uint16_t to, uint16_t weight, uint16_t noise)
    {
        const int16_t twice = int16_t((to - from) * 2);
        const int16_t upper = int16_t(int32_t(twice) * int32_t(int16_t(weight)) >> 16);
        const uint16_t lower = uint16_t(uint16_t(twice) * uint32_t(weight));
        const uint16_t carry = uint16_t((uint32_t(lower) + noise + 1) >> 1) >> 15;
        return int16_t(upper + carry);
    }
};

// The same with 6 bits (or 5) below the point.
template <int fraction_bits> struct FourLaneStep {
    static int16_t change(uint16_t from, uint16_t to, uint16_t weight, uint16_t noise)
    {
        const int16_t scaled = int16_t((to - from) * 128);
        const int16_t upper = int16_t(int32_t(scaled) * int32_t(int16_t(weight)) >> 16);
        return int16_t(int16_t(upper + noise) >> fraction_bits);
    }
};

// Keeps the control byte, which is the upper half of every second lane.
struct ColorLanes {
    std::array<uint16_t, 2 * max_noise_run> upper{};
    constexpr ColorLanes()
    {
        for (int i = 0; i < 2 * max_noise_run; i += 2)
            upper[i] = 0xFF00;
    }
};
inline constexpr ColorLanes color_lanes;

struct SourceItself {
    static uint16_t target(uint16_t, uint16_t source) { return source; }
};

// Moves every channel of the row beneath towards Formula::target(channel, source channel).
// `pixels` may be the row beneath itself, but not overlap it otherwise.
template <class Step, class Formula>
CANVORA_WIDE_LOOPS static void mix_lanes(uint32_t* pixels, const uint32_t* beneath, const uint32_t* source,
                                         const uint32_t* weights, const uint32_t* noise, int count)
{
    Lane* p = reinterpret_cast<Lane*>(pixels);
    const Lane* b = reinterpret_cast<const Lane*>(beneath);
    const Lane* __restrict s = reinterpret_cast<const Lane*>(source);
    const Lane* __restrict w = reinterpret_cast<const Lane*>(weights);
    const Lane* __restrict n = reinterpret_cast<const Lane*>(noise);
    const uint16_t* __restrict upper_color = color_lanes.upper.data();
#pragma GCC ivdep
    for (int i = 0; i < 2 * count; ++i) {
        const uint16_t from = b[i], to = s[i];
        const uint16_t low = from & 0xFF, high = from >> 8;
        const uint16_t low_change = Step::change(low, Formula::target(low, to & 0xFF), w[i], n[i]);
        const uint16_t high_change = Step::change(high, Formula::target(high, to >> 8), w[i], n[i]);
        p[i] = uint16_t(from + low_change + (uint16_t(high_change << 8) & upper_color[i]));
    }
}

// In the arithmetic that the preferences choose, with its next noise. Weights are 0 to 32,767.
template <class Formula>
static void mix_dithered(uint32_t* pixels, const uint32_t* beneath, const uint32_t* source, const uint32_t* weights,
                         int count)
{
    if (fast_blending) {
        const uint32_t* noise = &four_lane_noise.lanes[four_lane_noise.take(count)];
        mix_lanes<FourLaneStep<6>, Formula>(pixels, beneath, source, weights, noise, count);
    } else {
        const uint32_t* noise = &scalar_noise.lanes[scalar_noise.take(count)];
        mix_lanes<ScalarStep, Formula>(pixels, beneath, source, weights, noise, count);
    }
}

}  // namespace canvora
