/*
 * Times effects on a document of the running program, as megapixels a second for whole passes and
 * as milliseconds for the slowest of four previews. Each pass goes through rate_of, which applies
 * the effect to the picture itself and then undoes it. The previews render into a small buffer
 * instead.
 */
#include "bench.h"

#include "color/effects/effect_dialog.h"
#include "color/effects/effect_list.h"
#include "palettes/rulers/grid_paper.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "shell/documents/documents.h"

// The wait after OK, with undo, on a picture of 4000 x 4000, and one step of a preview.

namespace canvora::bench {

static constexpr int side = 4000;

// The luminance rises from left to right.
static bool open_picture()
{
    if (!start_whole_program() || !new_untitled_document({.width = side, .height = side}))
        return false;
    std::vector<uint32_t> row(side);
    for (int y = 0; y < side; ++y) {
        // The grey goes from 0 to 255 across the width; x = 2000 gives 128, or 0x808080. The noise
        // flips only the low 4 bits of the outer channels and the low 3 of the middle one, so the
        // ramp stays intact.
        for (int x = 0; x < side; ++x)
            row[size_t(x)] = uint32_t(x * 256 / side) * 0x010101 ^ (uint32_t(x + y) * 2654435761u >> 8 & 0x0F070F);
        write_tiled_row(current_picture->image, y, 0, row);
    }
    return true;
}

// Slow effects take only the first rows.
static double rate_of(const Effect& effect, const Values& values, int rows = side)
{
    const Target target{current_picture, current_picture, make_rect(0, 0, rows, side)};
    const double seconds = seconds_of([&] {
        // An effect with a pass of its own is run through that; the others go through
        // apply_effect.
        effect.own_pass ? effect.own_pass(values, target) : apply_effect(effect, values, target);
    });
    // Outside the clock. It puts the pixels back, so the next run starts from the same picture and
    // not from an already changed one.
    perform_undo(true);
    return double(rows) * side / seconds / 1e6;
}

// In the corner, where Zoom Blur has most to do.
static double slowest_preview()
{
    const Target target{current_picture, current_picture, whole_picture(*current_picture)};
    std::vector<uint32_t> pixels(280 * 210);
    double slowest = 0;
    for (const Effect* effect : {&zoom_blur_effect, &depth_of_field_effect, &adjust_selected_colors_effect,
                                 &motion_blur_effect}) {
        // The preparation is an argument of the call and so is timed with it. The rectangle is 210
        // high and 280 wide, which matches the buffer and its row length of 280.
        slowest = std::max(slowest, seconds_of([&] {
            render_effect(*effect, effect->prepare(start_values(*effect), target), target,
                          {make_rect(300, 300, 510, 580), pixels.data(), 280});
        }));
    }
    return slowest * 1e3;
}

std::span<const Workload> effect_workloads()
{
    // The box rows double their rate, so that each of the two pairs of passes counts as a picture
    // of its own.
    constexpr auto row = [](const char* name, double (*run)(), const char* unit = "Mpx/s") {
        return Workload{name, unit, run, open_picture, end_whole_program};
    };
    // Radii of 8 and 71 give boxes of 11 and 101, in two pairs of passes.
    static constexpr Workload rows[] = {
        row("effect.tone", [] { return rate_of(brightness_contrast_effect, {20000, 20000}); }),
        row("effect.adjust", [] { return rate_of(adjust_colors_effect, {9000, 20000, -20000, 1}); }),
        row("effect.preview", slowest_preview, "ms"),
        row("grid_paper", [] { return rate_of(grid_paper_effect, start_values(grid_paper_effect)); }),
        row("blur.disc.r5", [] { return rate_of(soften_effect, {5.0}); }),
        row("blur.disc.r50", [] { return rate_of(soften_effect, {50.0}, 1200); }),
        row("blur.box.r5", [] { return 2 * rate_of(super_soften_effect, {0, 8 * fixed_one}); }),
        row("blur.box.r50", [] { return 2 * rate_of(super_soften_effect, {0, 71 * fixed_one}); }),
        row("blur.depth", [] { return rate_of(depth_of_field_effect, start_values(depth_of_field_effect), 240); }),
    };
    return rows;
}

}  // namespace canvora::bench
