/*
 * Turns the settings of three effects into a single table that serves red, green, blue and masks
 * alike. Each effect hands its table to table_engine, which does the work on the pixels.
 * Brightness/Contrast also shows its tables on the document while its dialog is open, from the
 * same builder as the final pass.
 */
#include "color/effects/effect_dialog.h"
#include "color/effects/effect_list.h"
#include "color/tone/tone_tables.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"

// Brightness/Contrast, Posterize and Negative: one table for all channels.

namespace canvora {

namespace {

enum { brightness, contrast };
constexpr double largest_change = 90832.0 / fixed_one;      // e to this power is 4

// Brightness is a power law, contrast an S about the middle.
ColorLookupTables build_brightness_contrast_luts(const Values& values)
{
    ColorLut table = identity_table();
    if (values[brightness].number == 0 && values[contrast].number == 0)
        return same_tables(table);
    // The largest change either way gives factors of 4 and 1/4. More brightness means a smaller
    // gamma: at 1/4 an input of 1/16 rises to 1/2. A steepness of 4 takes 1/4 down to (1/2)^4 / 2
    // = 1/32, and 3/4 up to 31/32 by symmetry.
    const Fixed steepness = fixed_exp(values[contrast].number),
                gamma = fixed_exp(fixed_add(0, -int64_t(values[brightness].number)));
    // Levels 0 and 255 keep their identity entries, so black and white never move. The factor 257
    // spreads a level over 0 to 65535, just short of 1.0.
    for (int i = 1; i < 255; ++i) {
        const Fixed x = 257 * i, bright = fixed_pow(x, gamma);
        Fixed y = 0;
        // Here (2 * x^gamma)^steepness / 2 is written as 2^(steepness - 1) * x^(gamma *
        // steepness), which does not go through the small value of `bright`.
        if (bright < 2000 && gamma > fixed_one)     // the same as the next case, without the loss in a tiny number
            y = mtb_fixed_mul(fixed_pow(2 * fixed_one, steepness - fixed_one), fixed_pow(x, mtb_fixed_mul(gamma, steepness)));
        else if (bright < fixed_one / 2)
            y = fixed_pow(2 * bright, steepness) / 2;
        else
            y = fixed_one - fixed_pow(2 * (fixed_one - bright), steepness) / 2;
        table[size_t(i)] = uint8_t(fixed_mul(255, std::clamp(y, 0, fixed_one)));
    }
    return same_tables(table);
}

bool run_brightness_contrast_dialog(Values& values, const Target& target)
{
    // Each opening starts from no change, whatever `values` held before.
    values = start_values(brightness_contrast_effect);
    TablePreview preview(target);
    return run_effect_dialog(brightness_contrast_effect, values, target, [&] {
        preview.show(build_brightness_contrast_luts(values));
    });
}

// The first division picks one of `levels` steps, the second spreads the steps from 0 to 255. With
// 4 levels, input 100 falls in step 400 / 256 = 1 and gives 255 / 3 = 85. At least 2 levels are
// needed for the last divisor.
ColorLut build_posterize_table(int levels)
{
    ColorLut table;
    for (int i = 0; i < 256; ++i)
        table[size_t(i)] = uint8_t(i * levels / 256 * 255 / (levels - 1));
    return table;
}

Engine negative_engine(const Values&, const Target& target)
{
    ColorLut table = identity_table();
    std::ranges::reverse(table);
    return table_engine(same_tables(table), target);
}

}  // namespace

const Effect brightness_contrast_effect = {
    .command = "Brightness/Contrast",
    .token = {"brightness_contrast", needs_document, "brightness %7.5f contrast %7.5f",
              {{FieldType::fixed, {}, value_row(71, -largest_change, largest_change, 2)},
               {FieldType::fixed, {}, value_row(72, -largest_change, largest_change, 2)}},
              play_effect_token},
    .start = {0, 0},
    .progress_title = {general_strings, 10},
    .acts_on_masks = true,
    .dialog = 2,
    .preview_item = 0,
    .knobs = {{Knob::slider, 3, contrast, -largest_change, largest_change, 0.02, nullptr},
              {Knob::slider, 4, brightness, -largest_change, largest_change, 0.02, nullptr},
              {Knob::reset_button, 5}},
    .prepare = [](const Values& values, const Target& target) {
        return table_engine(build_brightness_contrast_luts(values), target);
    },
    .own_dialog = run_brightness_contrast_dialog,
};

// A script may ask for up to 255 levels, while the number field ends at 128.
const Effect posterize_effect = {
    .command = "Posterize",
    .token = {"posterize", needs_document, "levels %d", {{FieldType::word, {2, 255}, value_row(232, 2, 128)}}, play_effect_token},
    .start = {8},
    .progress_title = {general_strings, 168},
    .acts_on_masks = true,
    .dialog = 68,
    .knobs = {{Knob::number_field, 4, 0, 2, 128}},
    .prepare = [](const Values& values, const Target& target) {
        return table_engine(same_tables(build_posterize_table(values[0].number)), target);
    },
};

const Effect negative_effect = {
    .command = "Negative",
    .token = {"negative", needs_document, "", {}, play_effect_token},
    .progress_title = {general_strings, 172},
    .acts_on_masks = true,
    .always_asks = true,
    .prepare = negative_engine,
};

}  // namespace canvora
