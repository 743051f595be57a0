#pragma once
#include <array>
#include <cstdint>
#include <span>

// Turns the rows of files into pixels. `bytes` hold at least as much as `row` needs. Top bytes
// become 255 unless they come from a palette.

namespace canvora {

using Palette = std::array<uint32_t, 256>;

constexpr uint32_t pixel_of(uint32_t red, uint32_t green, uint32_t blue) { return 0xFF000000 | red << 16 | green << 8 | blue; }
constexpr uint32_t gray_pixel(uint32_t gray) { return pixel_of(gray, gray, gray); }

inline uint32_t little_u16(const uint8_t* bytes) { return uint32_t(bytes[0] | bytes[1] << 8); }
inline uint32_t little_u32(const uint8_t* bytes) { return little_u16(bytes) | little_u16(bytes + 2) << 16; }

Palette black_palette();
Palette gray_palette(int entries = 256);        // from black to white
void read_rgb_palette(std::span<const uint8_t> triples, Palette& palette);      // sets as many entries as there are

// `step` is the number of bytes from one pixel to the next, at least 3.
void convert_bgr_row(const uint8_t* bytes, size_t step, std::span<uint32_t> row);
void convert_rgb_row(const uint8_t* bytes, size_t step, std::span<uint32_t> row);
void convert_planar_row(const uint8_t* red, const uint8_t* green, const uint8_t* blue, std::span<uint32_t> row);
// Indexes of 1 to 8 bits without gaps, the first in the highest bits.
void convert_indexed_row(const uint8_t* bytes, int bits, const Palette& palette, std::span<uint32_t> row);

}  // namespace canvora
