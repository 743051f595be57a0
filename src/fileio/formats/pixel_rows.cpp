#include "fileio/formats/pixel_rows.h"

#include <algorithm>

namespace canvora {

Palette black_palette()
{
    Palette palette;
    palette.fill(gray_pixel(0));
    return palette;
}

Palette gray_palette(int entries)
{
    Palette palette = black_palette();
    for (int i = 0; i < entries; ++i)
        palette[i] = gray_pixel(uint32_t(i * 255 / (entries - 1)));
    return palette;
}

void read_rgb_palette(std::span<const uint8_t> triples, Palette& palette)
{
    convert_rgb_row(triples.data(), 3, std::span(palette).first(std::min(triples.size() / 3, palette.size())));
}

// Both load four bytes at once, but for the last pixel: its fourth may not exist.

void convert_bgr_row(const uint8_t* bytes, size_t step, std::span<uint32_t> row)
{
    if (row.empty())
        return;
#pragma GCC unroll 4
    for (uint32_t& pixel : row.first(row.size() - 1)) {
        pixel = 0xFF000000 | little_u32(bytes);
        bytes += step;
    }
    row.back() = pixel_of(bytes[2], bytes[1], bytes[0]);
}

void convert_rgb_row(const uint8_t* bytes, size_t step, std::span<uint32_t> row)
{
    if (row.empty())
        return;
#pragma GCC unroll 4
    for (uint32_t& pixel : row.first(row.size() - 1)) {
        pixel = 0xFF000000 | __builtin_bswap32(little_u32(bytes)) >> 8;
        bytes += step;
    }
    row.back() = pixel_of(bytes[0], bytes[1], bytes[2]);
}

void convert_planar_row(const uint8_t* red, const uint8_t* green, const uint8_t* blue, std::span<uint32_t> row)
{
    uint32_t* __restrict pixels = row.data();
    for (size_t x = 0; x < row.size(); ++x)
        pixels[x] = pixel_of(red[x], green[x], blue[x]);
}

void convert_indexed_row(const uint8_t* bytes, int bits, const Palette& palette, std::span<uint32_t> row)
{
    if (bits == 8) {
        for (uint32_t& pixel : row)
            pixel = palette[*bytes++];
        return;
    }
    uint32_t held = 0;
    int held_bits = 0;
    for (uint32_t& pixel : row) {
        if (held_bits < bits) {
            held = held << 8 | *bytes++;
            held_bits += 8;
        }
        held_bits -= bits;
        pixel = palette[held >> held_bits & ((1u << bits) - 1)];
    }
}

}  // namespace canvora
