#include "fileio/movies/frame_pixels.h"

#include <array>
#include <bit>
#include <cstring>

namespace canvora {

static_assert(std::endian::native == std::endian::little);

// The cube has six levels of each channel and counts from white. Black is stored out of turn.
constexpr uint32_t cube_black = 215, stored_black = 255;

constexpr auto cube_levels = [] {
    std::array<uint8_t, 256> levels = {};
    for (size_t value = 0; value < levels.size(); ++value)
        levels[value] = uint8_t(5 - (5 * value + 127) / 255);
    return levels;
}();

constexpr auto cube_colors = [] {
    std::array<uint32_t, 256> colors = {};
    colors.fill(0xFF000000);
    for (uint32_t i = 0; i < cube_black; ++i)
        colors[i] |= ((5 - i / 36) << 16 | (5 - i / 6 % 6) << 8 | (5 - i % 6)) * 51;
    return colors;
}();

static void copy_words(const void* from, int count, bool swapped, void* to)
{
    if (!swapped) {
        std::memcpy(to, from, size_t(count) * 4);
        return;
    }
    for (int i = 0; i < 4 * count; ++i)
        static_cast<uint8_t*>(to)[i] = static_cast<const uint8_t*>(from)[i ^ 3];
}

void encode_frame_pixels(FrameDepth depth, bool big_endian, const uint32_t* __restrict pixels, int count,
                         uint8_t* __restrict stored)
{
    const int first_shift = big_endian ? 8 : 0;
    switch (depth) {
    case FrameDepth::full_color:
        return copy_words(pixels, count, big_endian, stored);
    case FrameDepth::high_color:
        for (int i = 0; i < count; ++i) {
            const uint32_t p = pixels[i], word = (p >> 16 & 0x8000) | (p >> 9 & 0x7C00) | (p >> 6 & 0x3E0) | (p >> 3 & 0x1F);
            stored[2 * i] = uint8_t(word >> first_shift);
            stored[2 * i + 1] = uint8_t(word >> (8 - first_shift));
        }
        return;
    case FrameDepth::color_cube:
        for (int i = 0; i < count; ++i) {
            const uint32_t p = pixels[i];
            const uint32_t index = 36 * cube_levels[p >> 16 & 255] + 6 * cube_levels[p >> 8 & 255] + cube_levels[p & 255];
            stored[i] = uint8_t(index == cube_black ? stored_black : index);
        }
        return;
    case FrameDepth::gray:
        for (int i = 0; i < count; ++i)
            stored[i] = uint8_t(((pixels[i] >> 16 & 255) + (pixels[i] >> 8 & 255) + (pixels[i] & 255) + 1) / 3);
        return;
    }
}

void decode_frame_pixels(FrameDepth depth, bool big_endian, const uint8_t* __restrict stored, int count,
                         uint32_t* __restrict pixels)
{
    const int first_shift = big_endian ? 8 : 0;
    switch (depth) {
    case FrameDepth::full_color:
        return copy_words(stored, count, big_endian, pixels);
    case FrameDepth::high_color:
        for (int i = 0; i < count; ++i) {
            const uint32_t word = uint32_t(stored[2 * i] << first_shift | stored[2 * i + 1] << (8 - first_shift));
            const auto channel = [word](int shift) { return (word >> shift & 31) * 33 >> 2; };
            pixels[i] = (word >> 15) * 0xFF000000 | channel(10) << 16 | channel(5) << 8 | channel(0);
        }
        return;
    case FrameDepth::color_cube:
        for (int i = 0; i < count; ++i)
            pixels[i] = cube_colors[stored[i]];
        return;
    case FrameDepth::gray:
        for (int i = 0; i < count; ++i)
            pixels[i] = stored[i] * 0x010101u;
        return;
    }
}

}  // namespace canvora
