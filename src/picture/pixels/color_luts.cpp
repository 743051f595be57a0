/*
 * Keeps the lookup tables for the three colors and the top byte, and maps rows of pixels through
 * them. The row functions always look up and don't ask luts_identity, so it is for callers to skip
 * them.
 */
#include "picture/pixels/color_luts.h"

namespace canvora {

static constexpr ColorLut identity = [] {
    ColorLut lut{};
    for (int i = 0; i < 256; ++i)
        lut[i] = uint8_t(i);
    return lut;
}();

ColorLut red_lut = identity, green_lut = identity, blue_lut = identity, mask_lut = identity;
bool luts_identity = true;

void reset_color_lookup_tables()
{
    red_lut = green_lut = blue_lut = mask_lut = identity;
    luts_identity = true;
}

void apply_color_luts_to_row(const uint32_t* source, uint32_t* destination, int count)
{
    for (int i = 0; i < count; ++i) {
        // Read whole before the destination is written, so both may be one row.
        const uint32_t p = source[i];
        destination[i] = (destination[i] & 0xFF000000) | red_lut[p >> 16 & 0xFF] << 16 | green_lut[p >> 8 & 0xFF] << 8
                         | blue_lut[p & 0xFF];
    }
}

void apply_mask_lut_to_row(const uint32_t* source, uint32_t* destination, int count)
{
    for (int i = 0; i < count; ++i)
        destination[i] = uint32_t(mask_lut[source[i] >> 24]) << 24 | (destination[i] & 0x00FFFFFF);
}

}  // namespace canvora
