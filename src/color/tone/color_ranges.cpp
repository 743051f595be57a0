#include "color/tone/color_ranges.h"

#include "color/active_colors.h"
#include "foundation/basics/fixed_math.h"
#include "picture/compositing/sampling.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_models.h"
#include "platform/base/cpu.h"

#include <cstdlib>

namespace canvora {

CANVORA_WIDE_LOOPS void row_to_hls12(const uint32_t* __restrict pixels, int count, HlsRow& __restrict out)
{
    for (int i = 0; i < count; ++i)
        pixel_to_hls12(pixels[i], out.hue[i], out.saturation[i], out.lightness[i]);
}

CANVORA_WIDE_LOOPS void hls12_to_row(const HlsRow& __restrict before, const HlsRow& __restrict after, int count,
                                     uint32_t* __restrict pixels)
{
    for (int i = 0; i < count; ++i) {
        const uint32_t adjusted = hls12_to_pixel(after.hue[i], after.saturation[i], after.lightness[i]);
        const int32_t change = (before.hue[i] ^ after.hue[i]) | (before.saturation[i] ^ after.saturation[i]) |
                               (before.lightness[i] ^ after.lightness[i]);
        pixels[i] = change ? (pixels[i] & 0xFF000000) | adjusted : pixels[i];
    }
}

Fixed ColorRangeWeights::weight(const HlsRow& row, int i) const
{
    return fixed_mul(fixed_mul(hue[size_t(row.hue[i])], saturation[size_t(row.saturation[i])]),
                     lightness[size_t(row.lightness[i])]);
}

// The feather is a fraction of the extent, and lies on both sides of its rim.
static void fill_weights(std::array<Fixed, 4096>& weights, int center, bool circle, Fixed extent, Fixed feather)
{
    const int rim = extent * 4095 >> 16, band = fixed_mul(feather, extent) * 4095 >> 16;
    for (int i = 0; i < 4096; ++i) {
        const int distance = std::abs(circle ? ((i - center + 2047) & 4095) - 2047 : i - center);
        Fixed weight = distance > rim + band ? 0 : fixed_one;
        if (band > 0 && std::abs(distance - rim) <= band) {
            const Fixed t = mtb_fixed_ratio(distance - (rim - band), 2 * band), squared = fixed_mul(t, t);
            weight = std::clamp(2 * fixed_mul(t, squared) - 3 * squared + fixed_one, 0, fixed_one);
        }
        weights[size_t(i)] = weight;
    }
}

ColorRangeWeights build_color_range_weights(std::span<const FieldValue> range)
{
    int32_t hue, saturation, lightness;
    pixel_to_hls12(uint32_t(range[range_color].number), hue, saturation, lightness);
    ColorRangeWeights weights;
    fill_weights(weights.hue, hue, true, range[0].number, range[1].number);
    fill_weights(weights.saturation, saturation, false, range[2].number, range[3].number);
    fill_weights(weights.lightness, lightness, false, range[4].number, range[5].number);
    return weights;
}

uint32_t pick_range_color(const Target& target, Point window_point)
{
    const Point point = window_point_to_picture_point(target.document->view, window_point);
    const uint32_t color = get_composite_pixel(*target.document, point.h, point.v) & 0xFFFFFF;
    set_active_color(color);
    return color;
}

}  // namespace canvora
