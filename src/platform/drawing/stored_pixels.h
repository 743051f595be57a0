#pragma once
#include "platform/base/bytes.h"
#include "platform/base/geometry.h"

// Blocks of pixels in stored pictures, read row by row as 0xAARRGGBB; the top byte is 0
// where the picture has no opacity.

namespace canvora {

struct StoredPixels {
    Rect bounds;
    int row_bytes = 0;              // of an unpacked row
    int depth = 1;                  // bits a pixel: 1 to 8 are indexes of `colors`, 16 and 32 are colors
    int components = 1;             // of 32-bit pixels: 4 with opacity
    enum class Packing { none, bytes, words, planes, no_top_byte } packing = Packing::none;
    std::vector<uint32_t> colors = {0xFFFFFF, 0x000000};    // these two stay for maps of single bits
};

// Reads what comes before the pixels. `direct`: pixels hold colors. False when it is
// damaged or of an unknown kind.
bool read_pixels_header(ByteReader& in, bool direct, bool packed, StoredPixels& out);

// Reads the next row, as wide as the bounds.
bool read_pixel_row(ByteReader& in, const StoredPixels& pixels, std::span<uint32_t> row);

uint32_t read_rgb(ByteReader& in);      // a color of three 16-bit channels

inline Rect read_rect(ByteReader& in)
{
    const int16_t top = read_i16(in), left = read_i16(in), bottom = read_i16(in), right = read_i16(in);
    return {top, left, bottom, right};
}

}  // namespace canvora
