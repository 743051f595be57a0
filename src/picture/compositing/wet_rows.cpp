/*
 * Turns rows of pixels into what the redraw shows. One part dyes a canvas row with wet paint:
 * levels become densities, which are added and turned back into levels, and a table kept for the
 * current fringe sets how strongly each concentration dyes. The other part is a family of tile
 * combiners. They share one loop that picks and places pixels, and differ in the small function
 * that makes an output pixel from the same index in one to five tiles.
 */
#include "picture/compositing/wet_rows.h"

#include "picture/pixels/color_luts.h"
#include "picture/pixels/color_math.h"

#include <algorithm>
#include <cmath>

namespace canvora {

Fixed wet_fringe_value = fixed_one;

std::array<uint16_t, 64> build_density_table(Fixed fringe)
{
    // A slider's end stands for 1.0. The exponent and the order of these products are
    // part of the result: documents dry as they looked.
    const double exponent = (fringe == 0xFFFF ? fixed_one : fringe) / 65536.0;
    const double scale = std::pow(3.764705882352941, exponent) * 256.0;     // 64 / 17
    std::array<uint16_t, 64> factors;
    // Entry i comes to ((i + 1) / 17) ^ exponent * 256, so entry 16 stays near 256 at whatever
    // fringe, and a larger fringe weakens the entries below it and strengthens those above. At
    // fringe 1.0 the last one is 64 / 17 * 256 = 963. The cap keeps steep fringes within 16 bits.
    for (int i = 0; i < 64; ++i)
        factors[i] = uint16_t(std::min(std::pow((i + 1) * 0.015625, exponent) * scale, 65535.0));
    return factors;
}

void composite_wet_layer_row(uint32_t* destination, const uint32_t* wet, int count, int step)
{
    // The table outlives the call, so rows that share a fringe don't compute the powers again.
    static Fixed built_for = wet_fringe_value;
    static std::array<uint16_t, 64> concentrations = build_density_table(built_for);
    if (built_for != wet_fringe_value) {
        built_for = wet_fringe_value;
        concentrations = build_density_table(built_for);
    }
    for (int i = 0; i < count; ++i, destination += step, wet += step) {
        const uint32_t w = *wet, d = *destination;
        if (w == 0)
            continue;
        // Concentration 0x80 picks entry 32, which at fringe 1.0 is 33 / 17 * 256 = 496: the dye
        // counts almost twice.
        const uint32_t factor = concentrations[w >> 26];
        // Masks its arguments itself, so a channel can be passed as a shifted pixel with the
        // higher channels still in it.
        const auto dyed = [&](uint32_t below, uint32_t dye) -> uint32_t {
            return level_table[(density_table[dye & 0xFF] * factor >> 8) + density_table[below & 0xFF]];
        };
        *destination = (d & 0xFF000000) | dyed(d >> 16, w >> 16) << 16 | dyed(d >> 8, w >> 8) << 8 | dyed(d, w);
    }
}

// Writes combine(index of a tile's pixel) for every pixel that the step selects.
template <class Combine>
static void combine_rows(uint32_t* output, int output_width, int step, const Rect& source, Combine combine)
{
    constexpr int tile_width = 120;
    // Rows and columns that don't fill a whole step are dropped: a width of 50 at step 4 gives 12
    // columns.
    const int rows = rect_height(source) / step, columns = rect_width(source) / step;
    // With step 4, top 8 and left 40, writing starts at row 2, column 10 of the output.
    output += source.top / step * output_width + source.left / step;
    for (int row = 0; row < rows; ++row, output += output_width) {
        int from = (source.top + row * step) * tile_width + source.left;
        for (int column = 0; column < columns; ++column, from += step)
            output[column] = combine(from);
    }
}

static uint32_t through_color_luts(uint32_t pixel)
{
    return red_lut[pixel >> 16 & 0xFF] << 16 | green_lut[pixel >> 8 & 0xFF] << 8 | blue_lut[pixel & 0xFF];
}

// The mask removes the bit that each channel's shift pushes into the channel below. 255 becomes
// 127.
static uint32_t half(uint32_t pixel) { return pixel >> 1 & 0x7F7F7F7F; }

void combine_tile_rows_lut(const uint32_t* const* tiles, uint32_t* output, int output_width, int step,
                           const Rect& source)
{
    combine_rows(output, output_width, step, source, [&](int at) { return through_color_luts(tiles[0][at]); });
}

void combine_tile_rows_lut_blend(const uint32_t* const* tiles, uint32_t* output, int output_width, int step,
                                 const Rect& source)
{
    combine_rows(output, output_width, step, source, [&](int at) {
        const uint32_t pixel = tiles[0][at], selection = pixel >> 24;
        // A top byte of 255 keeps the pixel as it is and 0 takes the table color. Between them,
        // times 257 stretches the byte to 16 bits: 128 becomes 32896.
        if (selection == 255)
            return pixel;
        const uint32_t shown = through_color_luts(pixel);
        return selection == 0 ? shown : mix_pixels(shown, pixel, uint16_t(selection * 257));
    });
}

void combine_tile_rows_alpha_gray(const uint32_t* const* tiles, uint32_t* output, int output_width, int step,
                                  const Rect& source)
{
    // The product repeats the byte in three channels, 0x80 giving 0x808080.
    combine_rows(output, output_width, step, source, [&](int at) { return (tiles[0][at] >> 24) * 0x010101; });
}

void combine_tile_rows_alpha_lut(const uint32_t* const* tiles, uint32_t* output, int output_width, int step,
                                 const Rect& source)
{
    combine_rows(output, output_width, step, source,
                 [&](int at) { return uint32_t(mask_lut[tiles[0][at] >> 24]) * 0x010101; });
}

void combine_tile_rows_average2(const uint32_t* const* tiles, uint32_t* output, int output_width, int step,
                                const Rect& source)
{
    combine_rows(output, output_width, step, source, [&](int at) { return half(tiles[0][at]) + half(tiles[1][at]); });
}

void combine_tile_rows_sum3(const uint32_t* const* tiles, uint32_t* output, int output_width, int step,
                            const Rect& source)
{
    // Plain additions carry from one channel into the next. The halved tile brings up to 127, so
    // the others together may bring at most 128 per channel, here and in the longer sums.
    combine_rows(output, output_width, step, source,
                 [&](int at) { return half(tiles[0][at]) + tiles[1][at] + tiles[2][at]; });
}

void combine_tile_rows_sum4(const uint32_t* const* tiles, uint32_t* output, int output_width, int step,
                            const Rect& source)
{
    combine_rows(output, output_width, step, source,
                 [&](int at) { return half(tiles[0][at]) + tiles[1][at] + tiles[2][at] + tiles[3][at]; });
}

void combine_tile_rows_sum5(const uint32_t* const* tiles, uint32_t* output, int output_width, int step,
                            const Rect& source)
{
    combine_rows(output, output_width, step, source, [&](int at) {
        return half(tiles[0][at]) + tiles[1][at] + tiles[2][at] + tiles[3][at] + tiles[4][at];
    });
}

}  // namespace canvora
