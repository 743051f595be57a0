#include "picture/undo/blend_by_alpha.h"

#include "picture/pixels/color_math.h"
#include "platform/base/cpu.h"

#include <algorithm>

namespace canvora {

constexpr uint32_t color_bits = 0x00FFFFFF;

// The four-lane arithmetic, here with the same rounding for every pixel.
CANVORA_WIDE_LOOPS static void blend_run(uint32_t* __restrict pixels, const uint32_t* __restrict changed,
                                         const uint16_t* __restrict weights, int count)
{
    for (int i = 0; i < count; ++i) {
        const int32_t weight = weights[i] == 0xFFFF ? 0x7FFF : weights[i] >> 8 << 7;     // full gives `changed` itself
        uint32_t result = 0;
        for (const int shift : {0, 8, 16}) {
            const int32_t from = pixels[i] >> shift & 255, to = changed[i] >> shift & 255;
            result |= uint32_t(from + ((((to - from) * 128 * weight >> 16) + 32) >> 6)) << shift;
        }
        pixels[i] = (pixels[i] & ~color_bits) | result;
    }
}

void blend_row_by_alpha(uint32_t* destination, const uint32_t* source, int count, AlphaOf alpha)
{
    constexpr int run = 256;
    uint16_t weights[run];
    for (; count > 0; count -= run, destination += run, source += run) {
        const int length = std::min(count, run);
        const uint32_t* alphas = alpha == AlphaOf::source ? source : destination;
        for (int i = 0; i < length; ++i)
            weights[i] = uint16_t(65535 - 257 * (alphas[i] >> 24));
        (fast_blending ? blend_run : mix_run)(destination, source, weights, length);
        if (alpha == AlphaOf::source) {
            for (int i = 0; i < length; ++i)
                destination[i] = (destination[i] & color_bits) | (source[i] & ~color_bits);
        }
    }
}

void blend_row_by_low_byte(uint32_t* destination, const uint32_t* source, int count, AlphaOf alpha)
{
    for (int i = 0; i < count; ++i) {
        const uint32_t low = (alpha == AlphaOf::source ? source[i] : destination[i]) & 255;
        destination[i] = (mix_pixels_with_alpha(destination[i], source[i], uint16_t(65535 - 257 * low)) & ~255u) | low;
    }
}

}  // namespace canvora
