#pragma once
#include "picture/compositing/sampling.h"

#include <cstring>

#if defined(__SSE2__)
#include <emmintrin.h>
#endif

// The arithmetic of bilinear samples, for inner loops that find the four pixels themselves.

namespace canvora {

// The four channels of the left column, then those of the right one.
using Lanes = int16_t __attribute__((vector_size(16)));

inline Lanes to_lanes(const std::array<uint32_t, 2>& pixels)
{
    using Bytes = uint8_t __attribute__((vector_size(8)));
    Bytes bytes;
    std::memcpy(&bytes, pixels.data(), sizeof bytes);
    return __builtin_convertvector(bytes, Lanes);
}

// The upper half of each product.
inline Lanes multiply_high(Lanes a, int b)
{
#if defined(__SSE2__)
    return Lanes(_mm_mulhi_epi16(__m128i(a), _mm_set1_epi16(int16_t(b))));
#else
    for (int i = 0; i < 8; ++i)
        a[i] = int16_t(a[i] * b >> 16);
    return a;
#endif
}

// Both arithmetics first mix up and down, with `scale` times the value, then left and right.
// The four-lane one goes on with half of it. The first four lanes are the result.
inline Lanes blend_lanes(const BilinearNeighbours& pixels, int16_t scale, bool four_lane)
{
    const Lanes upper = to_lanes(pixels.upper), lower = to_lanes(pixels.lower);
    const Lanes left = upper * scale + multiply_high((lower - upper) * int16_t(2 * scale), pixels.y_fraction);
    const Lanes right = __builtin_shuffle(left, Lanes{4, 5, 6, 7, 4, 5, 6, 7});
    return four_lane ? (left >> 1) + multiply_high(right - left, pixels.x_fraction)
                     : left + multiply_high((right - left) * 2, pixels.x_fraction);
}

// The channels times 16, as in a FinePixel.
inline Lanes blend_fine_lanes(const BilinearNeighbours& pixels, bool four_lane)
{
    return four_lane ? blend_lanes(pixels, 32, true) : blend_lanes(pixels, 16, false);
}

}  // namespace canvora
