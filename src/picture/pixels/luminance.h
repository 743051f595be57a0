#pragma once
#include <cstdint>
#include <cstdlib>

namespace canvora {

// How bright a pixel's color looks: 0 to 25,500, and rounded to 0 to 255.
constexpr uint32_t luminance_hundredths(uint32_t pixel)
{
    return 30 * (pixel >> 16 & 255) + 59 * (pixel >> 8 & 255) + 11 * (pixel & 255);
}
constexpr uint32_t luminance_of(uint32_t pixel) { return (luminance_hundredths(pixel) + 50) / 100; }

// The differences of two colors in red, green and blue, added up.
inline int color_distance(uint32_t a, uint32_t b)
{
    const auto distance = [&](int shift) { return std::abs(int(a >> shift & 255) - int(b >> shift & 255)); };
    return distance(0) + distance(8) + distance(16);
}

}  // namespace canvora
