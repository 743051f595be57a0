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
#if defined(__SSE2__)
    // The compiler's own widening takes several instructions more.
    return Lanes(_mm_unpacklo_epi8(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixels.data())), _mm_setzero_si128()));
#else
    using Bytes = uint8_t __attribute__((vector_size(8)));
    Bytes bytes;
    std::memcpy(&bytes, pixels.data(), sizeof bytes);
    return __builtin_convertvector(bytes, Lanes);
#endif
}

// The upper half of each product.
inline Lanes multiply_high(Lanes a, Lanes b)
{
#if defined(__SSE2__)
    return Lanes(_mm_mulhi_epi16(__m128i(a), __m128i(b)));
#else
    for (int i = 0; i < 8; ++i)
        a[i] = int16_t(a[i] * b[i] >> 16);
    return a;
#endif
}

// Both arithmetics first mix up and down, with `scale` times the value, then left and right.
// The four-lane one goes on with half of it. The first four lanes are the result.
inline Lanes blend_lanes(Lanes upper, Lanes lower, Lanes x_fraction, Lanes y_fraction, int16_t scale, bool four_lane)
{
    const Lanes left = upper * scale + multiply_high((lower - upper) * int16_t(2 * scale), y_fraction);
    const Lanes right = __builtin_shuffle(left, Lanes{4, 5, 6, 7, 4, 5, 6, 7});
    return four_lane ? (left >> 1) + multiply_high(right - left, x_fraction)
                     : left + multiply_high((right - left) * 2, x_fraction);
}

inline Lanes blend_lanes(const BilinearNeighbours& pixels, int16_t scale, bool four_lane)
{
    return blend_lanes(to_lanes(pixels.upper), to_lanes(pixels.lower), Lanes{} + int16_t(pixels.x_fraction),
                       Lanes{} + int16_t(pixels.y_fraction), scale, four_lane);
}

// The channels times 16, as in a FinePixel.
inline Lanes blend_fine_lanes(const BilinearNeighbours& pixels, bool four_lane)
{
    return four_lane ? blend_lanes(pixels, 32, true) : blend_lanes(pixels, 16, false);
}

}  // namespace canvora
