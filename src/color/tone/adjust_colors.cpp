/*
 * Builds tables for saturation and lightness from the values once, then runs rows of pixels
 * through them in 12-bit hue, saturation and lightness. Both engines share adjust_pixels, which
 * converts a row, lets adjust_row change it and converts it back. Adjust Colors does this in the
 * block itself; Adjust Selected Colors works on a copy and mixes it in by the weight that the
 * chosen range gives each pixel's old color. A "using" source can weaken the change from pixel to
 * pixel.
 */
#include "color/active_colors.h"
#include "color/effects/effect_list.h"
#include "color/effects/using_sources.h"
#include "color/tone/color_ranges.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/pixels/color_math.h"

// Adjust Colors turns the hue and bends saturation and lightness. Adjust Selected Colors does so
// only for colors near a chosen one.

namespace canvora {

namespace {

// These are places in the values, and must keep the order of the script fields and start values
// below.
enum { hue, saturation, value, first_of_range, selected_color = first_of_range + range_color };     // "using" comes last
constexpr Fixed largest_change = 90832;         // e to this power is 4

using Curve = std::array<int16_t, 4096>;

// Maps 0 to 4095 onto 0 to just under 1: 4095 gives 65534, not 65536, so both curves treat that
// end by itself.
Fixed curve_input(size_t i) { return Fixed(i * 262204 / 16384); }
int16_t rounded(Fixed level) { return int16_t((level + 0x8000) >> 16); }

Curve build_value_curve(Fixed change)
{
    // The largest change gives a power of 1/4, which lifts a level of 0.5 to 0.84; the opposite
    // gives 4 and lowers it to 0.06.
    const Fixed power = fixed_exp(-change);
    Curve curve;
    // The lowest and highest levels stay exactly where they are, and a change of 0 maps each level
    // to itself.
    for (size_t i = 0; i < curve.size(); ++i)
        curve[i] = change == 0 || i == 0 || i == 4095 ? int16_t(i) : rounded(4095 * fixed_pow(curve_input(i), power));
    return curve;
}

// Less saturation is a straight line that ends in gray.
Curve build_saturation_curve(Fixed change)
{
    if (change >= 0)
        return build_value_curve(change);
    // Halfway down the factor is 0.5. Scripts may go to -1.4, past the -1.386 where it reaches 0,
    // and would turn it negative without the limit.
    const Fixed factor = mtb_fixed_ratio(std::max(change + largest_change, 0), largest_change);
    Curve curve;
    for (size_t i = 0; i < curve.size(); ++i)
        curve[i] = rounded(fixed_mul(4095 * (i == 4095 ? fixed_one : curve_input(i)), factor));
    return curve;
}

struct ColorCurves {
    Fixed turn = 0;
    Curve saturation, lightness;
    UsingSource source;
};

ColorCurves build_color_curves(const Values& values, const Target& target)
{
    return {values[hue].number, build_saturation_curve(values[saturation].number), build_value_curve(values[value].number),
            UsingSource(*target.document, values.back().number)};
}

void adjust_row(const ColorCurves& curves, const Block& block, int y, const HlsRow& row, HlsRow& out)
{
    const int count = block.width();
    // The low 16 bits make a turn wrap: -0.25 is -16384, which becomes 49152 and then 3072 of
    // 4096, the same as 1024 back.
    const auto turned = [](int32_t hue, int32_t turn) { return (hue + ((turn & 0xFFFF) >> 4)) & 4095; };
    if (curves.source.uniform()) {
        for (int i = 0; i < count; ++i)
            out.hue[i] = turned(row.hue[i], curves.turn);
        for (int i = 0; i < count; ++i) {
            out.saturation[i] = curves.saturation[size_t(row.saturation[i])];
            out.lightness[i] = curves.lightness[size_t(row.lightness[i])];
        }
        return;
    }
    uint8_t control[tile_side];
    curves.source.read(block, y, control);
    // 257 stretches the control byte to 16 bits: with 128, the way from 1000 to 2000 ends at 1501.
    const auto moved = [&](int32_t from, int32_t to, int i) { return from + ((to - from) * 257 * control[i] >> 16); };
    for (int i = 0; i < count; ++i) {
        // The turn is weakened, not the hue blended, since a blend of two hues could run the wrong
        // way round the circle.
        out.hue[i] = turned(row.hue[i], (control[i] * curves.turn + 127) / 255);
        out.saturation[i] = moved(row.saturation[i], curves.saturation[size_t(row.saturation[i])], i);
        out.lightness[i] = moved(row.lightness[i], curves.lightness[size_t(row.lightness[i])], i);
    }
}

// `pixels` hold the row, and `row` gets what it is in hue, saturation and lightness before.
void adjust_pixels(const ColorCurves& curves, const Block& block, int y, HlsRow& row, uint32_t* pixels)
{
    // Kept apart from `row`, because the way back to pixels takes the values before and after.
    HlsRow changed;
    row_to_hls12(pixels, block.width(), row);
    adjust_row(curves, block, y, row, changed);
    hls12_to_row(row, changed, block.width(), pixels);
}

Engine adjust_colors_engine(const Values& values, const Target& target)
{
    return [curves = build_color_curves(values, target)](const Source&, const Block& block) {
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            HlsRow row;
            adjust_pixels(curves, block, y, row, block.row(y));
        }
    };
}

Engine adjust_selected_colors_engine(const Values& values, const Target& target)
{
    return [curves = build_color_curves(values, target),
            range = build_color_range_weights(std::span(values).subspan(first_of_range))](
                const Source& before, const Block& block) {
        const int count = block.width();
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            HlsRow row;
            uint16_t weights[tile_side];
            uint32_t adjusted[tile_side];
            // The block keeps the old pixels, onto which the mix then lays the adjusted ones.
            std::copy_n(block.row(y), count, adjusted);
            adjust_pixels(curves, block, y, row, adjusted);
            // `row` still holds the old colors, so the range judges a pixel by what it was before.
            for (int i = 0; i < count; ++i)
                weights[i] = uint16_t(std::min(range.weight(row, i), 0xFFFF));
            place_noise(before.target, y, block.area.left);
            mix_run(block.row(y), adjusted, weights, count);
        }
    };
}

// About 1.386; the script fields below allow a little more.
constexpr double slider_end = fixed_to_real(largest_change);
constexpr ScriptField hue_field = {FieldType::fixed, {-0.5, 0.5}, value_row(222, -0.5, 0.5)};
constexpr ScriptField saturation_field = {FieldType::fixed, {-1.4, 1.4}, value_row(223, -slider_end, slider_end)};
constexpr ScriptField value_field = {FieldType::fixed, {-1.4, 1.4}, value_row(224, -slider_end, slider_end)};
constexpr ScriptField using_field = {FieldType::word, {0, 255}, menu_choice_row(using_menu)};
constexpr Knob hue_slider(int item) { return {Knob::slider, item, hue, -0.5, 0.5, 1.0 / 256}; }
constexpr Knob curve_slider(int item, int field) { return {Knob::slider, item, field, -slider_end, slider_end, 0.02}; }

}  // namespace

const Effect adjust_colors_effect = {
    .command = "Adjust Colors",
    .token = {"adjust_colors", needs_document, "using %4$d h %1$10.5f s %10.5f v %10.5f",
              {hue_field, saturation_field, value_field, using_field}, play_effect_token},
    .start = {0, 0, 0, using_uniform},
    .progress_title = {general_strings, 252},
    .dialog = 137,
    .knobs = {hue_slider(4), using_knob(6, value + 1, using_uniform, using_uniform), curve_slider(7, saturation),
              curve_slider(8, value), {Knob::reset_button, 9}},
    .prepare = adjust_colors_engine,
};

// The script text begins with "using" although its value comes last, so %11$d fetches the eleventh
// and %1$5.3f goes back to the first.
const Effect adjust_selected_colors_effect = {
    .command = "Adjust Selected Colors",
    .token = {"adjust_selected_colors", needs_document,
              "using %11$d h %1$5.3f s %5.3f v %5.3f hf %5.3f he %5.3f sf %5.3f se %5.3f vf %5.3f ve %5.3f "
              "red %d green %d blue %d",
              {hue_field, saturation_field, value_field, range_field(0), range_field(1), range_field(2), range_field(3),
               range_field(4), range_field(5), range_color_field, using_field},
              play_effect_token},
    .start = {0, 0, 0, 0.2, 0.1, 1, 0.5, 1, 0.5, 0, using_uniform},
    .progress_title = {general_strings, 252},
    .dialog = 138,
    .preview_item = 4,
    .knobs = {{Knob::reset_button, 3}, using_knob(6, selected_color + 1, using_uniform, using_uniform),
              range_slider(7, first_of_range, 0), range_slider(7, first_of_range, 1), range_slider(7, first_of_range, 2),
              range_slider(7, first_of_range, 3), range_slider(7, first_of_range, 4), range_slider(7, first_of_range, 5),
              hue_slider(13), curve_slider(14, saturation), curve_slider(15, value)},
    .decimals = 3,
    .open_dialog = [](Values& values) { values[selected_color] = current_color(); },
    .picture_cursor = dropper_cursor,
    .click_in_picture = [](Values& values, const Target& target, Point point) {
        values[selected_color] = pick_range_color(target, point);
    },
    .prepare = adjust_selected_colors_engine,
};

}  // namespace canvora
