/*
 * Recolors pixels in place with the current color, with a change of dye density, or with the
 * colors of a gradation. Each engine function works out its constants once and returns a callable
 * that walks the rows of a block. The first two effects also read a control value for each pixel
 * from a UsingSource, which sets how strongly that pixel changes. The callables hold copies of
 * their settings, so `values` need not outlive them.
 */
#include "color/active_colors.h"
#include "color/effects/effect_list.h"
#include "color/effects/using_sources.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "materials/gradations/gradation_library.h"
#include "picture/pixels/color_math.h"
#include "picture/pixels/luminance.h"

#include <cstdlib>

// Color Overlay, Dye Concentration and Express In Image.

namespace canvora {

namespace {

// Keeps the top byte of the pixel and ignores that of the color.
void set_color_of(uint32_t& pixel, uint32_t color) { pixel = (pixel & 0xFF000000) | (color & 0xFFFFFF); }

// These index `values`, so they must follow the field order in the token and the start values of
// the effect.
enum { opacity, overlay_using, overlay_model };
enum { dye_model, covering_model };

// With a negative opacity covering pushes the pixels away from the color; dye ignores the sign.
Engine color_overlay_engine(const Values& values, const Target& target)
{
    const Fixed signed_amount = real_to_fixed(values[opacity].real);
    // An opacity of 1 is 65536 in fixed point and would wrap to 0 in a 16-bit weight, hence the
    // cap at 65535.
    const int amount = std::min(std::abs(signed_amount), 0xFFFF);
    const bool dyes = values[overlay_model].number == dye_model;
    const UsingSource source(*target.document, values[overlay_using].number);
    // mix_run takes a run of colors, so the one color fills a whole row. The color is fixed when
    // the engine is made, and the other branch needs only the first entry.
    std::array<uint32_t, tile_side> color;
    color.fill(current_color());
    return [=](const Source& before, const Block& block) {
        const int count = block.width();
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            uint8_t control[tile_side];
            uint16_t weights[tile_side];
            source.read(block, y, control);
            for (int i = 0; i < count; ++i)
                weights[i] = uint16_t((control[i] * amount + 127) / 255);
            uint32_t* pixels = block.row(y);
            // The weights have lost the sign, so it is tested again here. Dye comes first in the
            // choice and therefore works the same for both signs.
            if (dyes || signed_amount < 0) {
                for (int i = 0; i < count; ++i)
                    set_color_of(pixels[i], (dyes ? mix_pixels_dye : extrapolate_pixel)(pixels[i], color[0], weights[i]));
            } else {
                place_noise(before.target, y, block.area.left);
                mix_run(pixels, color.data(), weights, count);
            }
        }
    };
}

enum { dye_maximum, dye_minimum, dye_using };
constexpr double largest_dye_factor = 8;

// Each color counts as dye on white paper, and its density is multiplied.
Engine dye_concentration_engine(const Values& values, const Target& target)
{
    const auto level_of = [&](size_t field) {
        // Maps a factor of 0 to 8 onto 0 to 65535, the range of the 16-bit argument below. A
        // factor of 1 becomes 8192 and 0.5 becomes 4096.
        return int(std::clamp(values[field].real, 0.0, largest_dye_factor) * 8191.875 + 0.5);
    };
    const int high = level_of(dye_maximum), low = level_of(dye_minimum);
    const UsingSource source(*target.document, values[dye_using].number);
    return [=](const Source&, const Block& block) {
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            uint8_t control[tile_side];
            source.read(block, y, control);
            uint32_t* pixels = block.row(y);
            for (int i = 0; i < block.width(); ++i) {
                // Uniform control uses the maximum alone and ignores the minimum. Otherwise
                // control 0 gives the minimum and higher values move toward the maximum: with
                // levels 8192 and 4096, control 128 gives 2056 + 4096 = 6152, a factor of about
                // 0.75.
                const int level = source.uniform() ? high : (control[i] * (high - low) + 127) / 255 + low;
                set_color_of(pixels[i], dye_pixel(0xFFFFFF, pixels[i], uint16_t(level)));
            }
        }
    };
}

// The luminance picks a color of the gradation. A bias shifts it, and wraps around.
Engine express_in_image_engine(const Values& values, const Target&)
{
    // The callable captures only the bias and reads grad_ramp as it runs, so the ramp must not be
    // rebuilt before the pass has ended.
    build_ramp_for_step();
    return [bias = uint32_t(real_to_fixed(values[0].real))](const Source&, const Block& block) {
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            for (uint32_t& pixel : std::span(block.row(y), size_t(block.width()))) {
                // A luminance of 25500 hundredths becomes 65536, and the product still fits 32
                // bits.
                const uint32_t luminance = luminance_hundredths(pixel) * 65536 / 25500;
                // Without a bias nothing is masked, so 65536 reaches entry 4096 instead of
                // wrapping to entry 0. With a bias of 0.75, a middle luminance of 32768 becomes
                // 81920, wraps to 16384 and picks entry 1024.
                set_color_of(pixel, grad_ramp[(bias == 0 ? luminance : (luminance + bias) & 0xFFFF) / 16]);
            }
        }
    };
}

}  // namespace

const Effect color_overlay_effect = {
    .command = "Color Overlay",
    .token = {"color_overlay", needs_document, "opacity %8.5f using %d model %d",
              {{FieldType::real, {-1, 1}, value_row(62, -1, 1)},
               {FieldType::word, {1, 255}, menu_choice_row(using_menu)},
               {FieldType::word, {0, 1}, label_choice_row(63, 2)}},
              play_effect_token},
    .start = {1, using_paper, dye_model},
    .progress_title = {general_strings, 46},
    .dialog = 17,
    .knobs = {{Knob::slider, 4, opacity, -1, 1}, using_knob(6, overlay_using, using_paper, using_paper),
              {Knob::radio_pair, 7, overlay_model}},
    .prepare = color_overlay_engine,
};

// The start values change nothing as such: control is uniform, so the maximum of 1 applies and the
// minimum of 0.5 waits for another source.
const Effect dye_concentration_effect = {
    .command = "Dye Concentration",
    .token = {"adjust_dye_concentration", needs_document, "maximum %8.5f minimum %8.5f using %d",
              {{FieldType::real, {}, value_row(32, 0, largest_dye_factor)},
               {FieldType::real, {}, value_row(33, 0, largest_dye_factor)},
               {FieldType::word, {1, 255}, menu_choice_row(amount_using_menu)}},
              play_effect_token},
    .start = {1, 0.5, using_uniform},
    .progress_title = {general_strings, 45},
    .dialog = 18,
    .knobs = {{Knob::slider, 4, dye_maximum, 0, largest_dye_factor}, {Knob::slider, 5, dye_minimum, 0, largest_dye_factor},
              using_knob(7, dye_using, using_paper, using_uniform)},
    .prepare = dye_concentration_engine,
};

// One step of the slider is 1/256, which shifts the choice by 16 entries of the ramp.
const Effect express_in_image_effect = {
    .command = "Express In Image",
    .token = {"new_express_in_image", needs_document, "bias %8.5f", {{FieldType::real, {0, 1}, value_row(134, 0, 1)}},
              play_effect_token},
    .start = {0},
    .progress_title = {general_strings, 112},
    .dialog = 38,
    .knobs = {{Knob::slider, 4, 0, 0, 1, 1.0 / 256}},
    .prepare = express_in_image_engine,
};

}  // namespace canvora
