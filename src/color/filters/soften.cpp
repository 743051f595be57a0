/*
 * Turns a radius, and for Motion Blur an angle and a thinness, into a footprint and averages the
 * picture under it. The prepare functions build the footprint once and hand back an engine that is
 * called for block after block, with the unchanged picture as source and the block as the place to
 * write. The averaging engine writes the averages straight into the block. The contrast engine
 * puts them aside, works out old and new lightness row by row, and adds only the resulting
 * difference in color to the pixels the block already holds.
 */
#include "color/effects/effect_list.h"
#include "color/filters/footprint.h"
#include "foundation/dialogs/messages.h"
#include "picture/pixels/color_models.h"
#include "picture/undo/blend_by_alpha.h"
#include "platform/base/cpu.h"

#include <numbers>

// Soften and Motion Blur write the average around each pixel. Sharpen and Highpass compare the
// pixel's lightness with it.

namespace canvora {

namespace {

Engine averaging_engine(double radius, double angle, double thinness)
{
    // From 101 on the radius drops to 100, while 100.5 passes as it is. Soften's script field
    // admits up to 200, so a script with 150 is worked as 100.
    const Footprint footprint = build_footprint(radius >= 101 ? 100 : float(radius), float(angle), float(thinness));
    return [footprint](const Source& before, const Block& block) { average_under_footprint(footprint, before, false, block); };
}

// How the difference from the average lightness is added, in 256ths.
struct Contrast {
    bool from_middle_gray = false;      // else from the pixel's own lightness
    // 256 adds the whole difference, 0 none of it. `highlight` serves pixels lighter than their
    // average, `shadow` the darker ones.
    int highlight = 256, shadow = 256;
};

CANVORA_WIDE_LOOPS void raise_contrast(const uint32_t* __restrict pixels, const uint32_t* __restrict averages, int count,
                                       Contrast contrast, uint32_t* __restrict old_hls, uint32_t* __restrict new_hls)
{
    for (int i = 0; i < count; ++i) {
        const uint32_t hls = pixel_to_hls(pixels[i]);
        const int32_t lightness = hls >> 8 & 255, difference = lightness - int32_t(averages[i] & 255);
        // With lightness 100, average 80 and a weight of 256, the difference 20 becomes 5120 and
        // rounds back to 20: 120 from the pixel's own lightness, 148 from middle gray.
        const int32_t weighed = difference * choose(difference > 0, contrast.highlight, contrast.shadow);
        const int32_t changed = std::min(std::max(choose(contrast.from_middle_gray, 128, lightness) + ((weighed + 128) >> 8), 0), 255);
        old_hls[i] = hls;
        new_hls[i] = (hls & 0xFFFF00FF) | uint32_t(changed) << 8;
    }
}

// Adds what the change of lightness does to the color. The way through hue, saturation and lightness loses a
// little, which would tint the sky; it loses the same before and after the change.
CANVORA_WIDE_LOOPS void add_change(uint32_t* __restrict pixels, const uint32_t* __restrict old_hls,
                                   const uint32_t* __restrict new_hls, int count)
{
    for (int i = 0; i < count; ++i) {
        const uint32_t before = hls_to_pixel(old_hls[i]), after = hls_to_pixel(new_hls[i]), pixel = pixels[i];
        const auto channel = [&](int shift) {
            // A channel of 200 that converts to 198 before and 210 after becomes 212. The limits
            // keep a sum below 0 or above 255 out of the neighboring channels.
            const int32_t level = int32_t(pixel >> shift & 255) + int32_t(after >> shift & 255) - int32_t(before >> shift & 255);
            return uint32_t(std::min(std::max(level, 0), 255)) << shift;
        };
        pixels[i] = (pixel & 0xFF000000) | channel(0) | channel(8) | channel(16);
    }
}

Engine contrast_engine(double radius, Contrast contrast)
{
    return [footprint = build_footprint(float(radius), 0, 1), contrast](const Source& before, const Block& block) {
        // One buffer for all calls, so blocks must be worked one after another. It is filled
        // before any row of the block changes, and has the block's area so that the rows match.
        static uint32_t average_pixels[tile_pixels];
        const Block averages{block.area, average_pixels, tile_side};
        average_under_footprint(footprint, before, true, averages);
        const int count = block.width();
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            uint32_t old_hls[tile_side], new_hls[tile_side], mixed[tile_side];
            raise_contrast(block.row(y), averages.row(y), count, contrast, old_hls, new_hls);
            // Old and new differ only in the lightness byte. Where the blend keeps the old value,
            // add_change finds no difference and leaves the pixel exactly as it was.
            if (before.target.limited) {
                std::copy_n(old_hls, count, mixed);
                place_noise(before.target, y, block.area.left);
                blend_row_by_low_byte(mixed, new_hls, count, AlphaOf::destination);
            }
            add_change(block.row(y), old_hls, before.target.limited ? mixed : new_hls, count);
        }
    };
}

constexpr ScriptField radius_field = {FieldType::float32, {1, 100}, value_row(183, 1, 100, 3)};
constexpr Knob radius_slider = {Knob::slider, 4, 0, 1, 100, 0.5, fixed2_readout};
// The slider ends at 3.14160, a trifle above pi, which is why the script field for the angle goes
// up to 3.14161.
constexpr double half_turn = 205888.0 / fixed_one, one_degree = 1143.0 / fixed_one;

}  // namespace

const Effect soften_effect = {
    .command = "Soften",
    .token = {"soften", needs_document, "radius %10.5f", {{FieldType::float32, {0.0999, 200}, radius_field.row}},
              play_effect_token},
    .start = {3},
    .progress_title = {general_strings, 169},
    .acts_on_masks = true,
    .reads_neighbors = true,
    .dialog = 70,
    .knobs = {radius_slider},
    .prepare = [](const Values& values, const Target&) { return averaging_engine(values[0].real, 0, 1); },
};

const Effect motion_blur_effect = {
    .command = "Motion Blur",
    .token = {"motion_blur", needs_document, "radius %10.5f angle %10.5f thinness %10.5f",
              {radius_field,
               {FieldType::float32, {0, 3.14161}, value_row(186, 0, std::numbers::pi, 5)},
               {FieldType::float32, {0.0099, 1}, value_row(187, 0.01, 1)}},
              play_effect_token},
    .start = {10, 0, 0.1},
    .progress_title = {general_strings, 188},
    .acts_on_masks = true,
    .reads_neighbors = true,
    .dialog = 103,
    .knobs = {radius_slider, {Knob::slider, 5, 1, 0, half_turn, one_degree, format_angle_degrees}, {Knob::slider, 6, 2, 0.01, 1}},
    .prepare = [](const Values& values, const Target&) {
        return averaging_engine(values[0].real, values[1].real, values[2].real);
    },
};

// The default weights of 256 apply, so a pixel as light as its average gets lightness 128.
const Effect highpass_effect = {
    .command = "Highpass",
    .token = {"highpass", needs_document, "radius %10.5f", {radius_field}, play_effect_token},
    .start = {3},
    .progress_title = {general_strings, 171},
    .acts_on_masks = true,
    .reads_neighbors = true,
    .mixes_itself = true,
    .dialog = 73,
    .knobs = {radius_slider},
    .prepare = [](const Values& values, const Target&) { return contrast_engine(values[0].real, {.from_middle_gray = true}); },
};

const Effect sharpen_effect = {
    .command = "Sharpen",
    .token = {"sharpen", needs_document, "radius %10.5f highlight %10.5f shadow %10.5f",
              {radius_field, {FieldType::float32, {0, 1}, value_row(184, 0, 1)},
               {FieldType::float32, {0, 1}, value_row(185, 0, 1)}},
              play_effect_token},
    .start = {3, 1, 1},
    .progress_title = {general_strings, 170},
    .acts_on_masks = true,
    .reads_neighbors = true,
    .mixes_itself = true,
    .dialog = 72,
    .knobs = {radius_slider, {Knob::slider, 5, 1}, {Knob::slider, 6, 2}},
    .prepare = [](const Values& values, const Target&) {
        // Fractions become 256ths, cut off: 0.3 gives 76, and 1 gives 256, which adds the whole
        // difference.
        return contrast_engine(values[0].real, {.highlight = int(values[1].real * 256), .shadow = int(values[2].real * 256)});
    },
};

}  // namespace canvora
