/*
 * Scales each pixel's offset from the center by two factors, and averages samples taken on the
 * line between the two resulting points. zoom_blur_engine works out the factors and the center
 * once; the engine it returns then makes a sampler for each block, tells it the area it will need,
 * and sums along one way per pixel. place_center turns a click into the fractions that the engine
 * reads.
 */
#include "color/effects/effect_list.h"
#include "color/filters/sampler.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"

#include <cmath>

// Zoom Blur averages along the line between each pixel and a center, as if the camera had zoomed.

namespace canvora {

namespace {

enum { amount, zooms_in, center_x, center_y };      // the center in fractions of the target's rectangle
constexpr int16_t crosshair_cursor = 2;
constexpr int fewest_samples = 2, most_samples = 120;

// 64 bits: ten times the width of a large picture leaves 16.16.
int64_t scaled(int64_t length, Fixed scale) { return (length >> 16) * scale + (((length & 0xFFFF) * scale + 0x8000) >> 16); }

// About one sample per pixel of the way, rounded: 3 across and 4 down gives 5. The pixel at the
// center has no way at all and still gets 2.
int count_samples(int64_t dx, int64_t dy)
{
    // Leaving here also keeps what follows small enough for the casts to Fixed.
    if (std::max(std::abs(dx), std::abs(dy)) >= most_samples * fixed_one)
        return most_samples;
    // The slower fixed_hypot decides only where its last bits may matter.
    const int rounded = int(std::sqrt(double(dx * dx + dy * dy))) + 0x8000;
    // Only within 8/65536 of a step between counts, as at a length of 5.5 pixels, can the last
    // bits turn a 5 into a 6.
    const bool close = ((rounded + 8) & 0xFFFF) < 16;
    return std::clamp((close ? fixed_hypot(Fixed(dx), Fixed(dy)) + 0x8000 : rounded) >> 16, fewest_samples, most_samples);
}

Engine zoom_blur_engine(const Values& values, const Target& target)
{
    const double remaining = 1 - values[amount].real;
    // An amount of 0.1 runs from 0.9 to 1 when zooming in, else from 1 to 1.11. Beyond 0.9 the
    // latter ends at 10, which also avoids dividing by 0.
    const Fixed start_scale = values[zooms_in].number ? real_to_fixed(remaining) : fixed_one;
    const Fixed end_scale = values[zooms_in].number ? fixed_one
                                                    : remaining >= 0.1 ? real_to_fixed(1 / remaining) : 10 * fixed_one;
    const int64_t cx = int64_t(target.rect.left) * fixed_one + int64_t(rect_width(target.rect)) * values[center_x].number;
    const int64_t cy = int64_t(target.rect.top) * fixed_one + int64_t(rect_height(target.rect)) * values[center_y].number;
    return [=](const Source& before, const Block& block) {
        // Neither scale is negative, so the block's first and last edges bound the ways of all
        // pixels between them.
        const auto reach = [&](int pixel, int64_t center) {
            const int64_t offset = int64_t(pixel) * fixed_one - center;
            return std::minmax({center + scaled(offset, start_scale), center + scaled(offset, end_scale)});
        };
        Sampler sampler(before);
        sampler.keep_area(reach(block.area.left, cx).first, reach(block.area.top, cy).first, reach(block.area.right, cx).second,
                          reach(block.area.bottom, cy).second);
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            const int64_t down = int64_t(y) * fixed_one - cy;
            const int64_t start_y = scaled(down, start_scale), dy = scaled(down, end_scale) - start_y;
            uint32_t* pixel = block.row(y);
            for (int x = block.area.left; x < block.area.right; ++x, ++pixel) {
                const int64_t across = int64_t(x) * fixed_one - cx;
                const int64_t start_x = scaled(across, start_scale), dx = scaled(across, end_scale) - start_x;
                const int count = count_samples(dx, dy);
                // The last sample lies one step before the end: 10 pixels in 10 samples take
                // offsets 0 to 9.
                const FineSums sums = sampler.sum_along(cx + start_x, cy + start_y, dx / count, dy / count, count);
                *pixel = mean_of_samples(before, sums, count, *pixel);
            }
        }
    };
}

void place_center(Values& values, const Target& target, Point window_point)
{
    const FixedPoint point = window_point_to_picture_fixed(target.document->view, window_point);
    // A click 50 pixels into a rectangle 200 wide gives 0.25; one outside gives less than 0 or
    // more than 1.
    const Rect& rect = target.picture == target.document ? target.rect : target.picture->bounds;
    values[center_x] = mtb_fixed_div(fixed_add(point.x, -int64_t(rect.left) * fixed_one), rect_width(rect) * fixed_one);
    values[center_y] = mtb_fixed_div(fixed_add(point.y, -int64_t(rect.top) * fixed_one), rect_height(rect) * fixed_one);
}

}  // namespace

const Effect zoom_blur_effect = {
    .command = "Zoom Blur",
    .token = {"zoom_blur", needs_document, "amount %8.5f in %d cen_x %1.4f cen_y %1.4f",
              {{FieldType::real, {0, 1}, value_row(381, 0, 1)},
               {FieldType::word, {0, 1}, on_off_row(382)},
               {FieldType::fixed, {}, value_row(383)},
               {FieldType::fixed, {}, value_row(384)}},
              play_effect_token},
    .start = {0.1, 0, 0.5, 0.5},
    .progress_title = {interface_strings, 5},
    .reads_neighbors = true,
    .dialog = 401,
    .knobs = {{Knob::slider, 4, amount}, {Knob::check_box, 5, zooms_in}},
    .decimals = 4,
    .picture_cursor = crosshair_cursor,
    .click_in_picture = place_center,
    .prepare = zoom_blur_engine,
};

}  // namespace canvora
