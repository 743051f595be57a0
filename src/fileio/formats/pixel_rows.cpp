/*
 * Converts rows of file bytes into 32-bit pixels: interleaved triples in either order, separate
 * planes, or packed indexes looked up in a palette. A palette is treated as one more row of
 * pixels, so read_rgb_palette goes through convert_rgb_row. The row functions keep no state and
 * get no input length, so the caller has to make sure that the bytes suffice.
 */
#include "fileio/formats/pixel_rows.h"

#include "platform/base/cpu.h"

#include <algorithm>
#include <cstring>

namespace canvora {

Palette black_palette()
{
    Palette palette;
    palette.fill(gray_pixel(0));
    return palette;
}

Palette gray_palette(int entries)
{
    // Needs 2 to 256 entries. With 4, the first ones become 0, 85, 170 and 255; the rest stay
    // black.
    Palette palette = black_palette();
    for (int i = 0; i < entries; ++i)
        palette[i] = gray_pixel(uint32_t(i * 255 / (entries - 1)));
    return palette;
}

void read_rgb_palette(std::span<const uint8_t> triples, Palette& palette)
{
    // An incomplete triple at the end is dropped, and entries without a triple keep their color.
    convert_rgb_row(triples.data(), 3, std::span(palette).first(std::min(triples.size() / 3, palette.size())));
}

// Eight pixels at once, by one shuffle of 32 bytes: the compiler finds nothing as good by itself.
// Returns how many it converted; the last ones are left, since it reads beyond their bytes.
template <int red, int blue>
[[gnu::always_inline]] static inline size_t convert_triples(const uint8_t* bytes, std::span<uint32_t> row)
{
    using Words = uint32_t __attribute__((vector_size(32)));
    using Bytes = uint8_t __attribute__((vector_size(32)));
    size_t x = 0;
    // Each step uses 24 bytes but loads 32. With 11 pixels left there are 33 bytes, with 10 only
    // 30, so a row of 11 converts 8 here and leaves 3 to the caller's loop.
    for (; x + 11 <= row.size(); x += 8) {
        Bytes in;
        std::memcpy(&in, bytes + 3 * x, sizeof in);
        const Words out = 0xFF000000 | Words(__builtin_shufflevector(in, in,
            blue,      1,  red,      0, 3 + blue,  4,  3 + red,  0, 6 + blue,  7,  6 + red,  0, 9 + blue,  10, 9 + red,  0,
            12 + blue, 13, 12 + red, 0, 15 + blue, 16, 15 + red, 0, 18 + blue, 19, 18 + red, 0, 21 + blue, 22, 21 + red, 0));
        std::memcpy(&row[x], &out, sizeof out);
    }
    return x;
}

CANVORA_WIDE_LOOPS void convert_bgr_row(const uint8_t* bytes, size_t step, std::span<uint32_t> row)
{
    for (size_t x = step == 3 ? convert_triples<2, 0>(bytes, row) : 0; x < row.size(); ++x)
        row[x] = pixel_of(bytes[x * step + 2], bytes[x * step + 1], bytes[x * step]);
}

CANVORA_WIDE_LOOPS void convert_rgb_row(const uint8_t* bytes, size_t step, std::span<uint32_t> row)
{
    for (size_t x = step == 3 ? convert_triples<0, 2>(bytes, row) : 0; x < row.size(); ++x)
        row[x] = pixel_of(bytes[x * step], bytes[x * step + 1], bytes[x * step + 2]);
}

CANVORA_WIDE_LOOPS void convert_planar_row(const uint8_t* red, const uint8_t* green, const uint8_t* blue, std::span<uint32_t> row)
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
    // Fewer than `bits` bits remain before a byte is added, so at most 15 matter and the older
    // ones may be shifted out. With 6 bits, 3 bytes give 4 pixels, and 2, 4 and 0 bits are left
    // over on the way.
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
