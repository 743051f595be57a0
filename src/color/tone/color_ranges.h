#pragma once
#include "color/effects/effect.h"

#include <array>

// How close colors lie to a chosen one in hue, saturation and lightness: for Adjust Selected
// Colors, Color Mask and Color Select. Their values hold seven in a row: an extent and a feather
// for each of the three, then the color.

namespace canvora {

constexpr int range_color = 6;          // the place of the color among the seven

// A row of a block in 12-bit hue, saturation and lightness.
struct HlsRow {
    int32_t hue[tile_side], saturation[tile_side], lightness[tile_side];
};
void row_to_hls12(const uint32_t* pixels, int count, HlsRow& out);
// Keeps the top bytes. That way loses a little, so pixels that are the same in `before` and `after` stay as they are.
void hls12_to_row(const HlsRow& before, const HlsRow& after, int count, uint32_t* pixels);

struct ColorRangeWeights {
    std::array<Fixed, 4096> hue, saturation, lightness;     // 0 to 1.0

    Fixed weight(const HlsRow& row, int i) const;
};
ColorRangeWeights build_color_range_weights(std::span<const FieldValue> range);

// Makes the color under the point the active one, and returns it.
uint32_t pick_range_color(const Target& target, Point window_point);
constexpr int16_t dropper_cursor = 204;

// `index` counts the six from 0.
constexpr ScriptField range_field(int index)
{
    return {FieldType::fixed, {0, index % 2 ? 1.0 : 2.0}, value_row(int16_t(214 + index), 0, index % 2 ? 1 : 2)};
}
constexpr ScriptField range_color_field = {FieldType::color, {}, value_row(220)};
constexpr Knob range_slider(int first_item, int first_field, int index)
{
    return {Knob::slider, first_item + index, first_field + index, 0, range_field(index).range.max, 1.0 / 256};
}

}  // namespace canvora
