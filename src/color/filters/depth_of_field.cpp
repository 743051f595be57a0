/*
 * Averages each pixel under a round kernel whose radius follows the "Using" source at that pixel.
 * The engine copies a block and its margin into separate channel rows of 16-bit values, then reads
 * the source and picks one of 256 levels per pixel. Kernels are built when their level first
 * occurs, and are kept with the patch from block to block. Because the averages read the patch and
 * not the block, pixels already written do not affect their neighbors.
 */
#include "color/effects/effect_list.h"
#include "color/effects/using_sources.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/visible_colors.h"
#include "picture/document/picture.h"

#include <cmath>
#include <utility>

#if defined(__SSE2__)
#include <emmintrin.h>
#endif

// Depth Of Field blurs each pixel with one of 256 round kernels: the largest where the "Using"
// source is dark, the smallest where it is light.

namespace canvora {

namespace {

// Indexes into the values of the effect, so the order must match the token fields and the start
// values below.
enum { maximum, minimum, source_field };
constexpr int mask_is_missing = 725;
// Also keeps the sum of the unscaled weights in 32 bits: at radius 100 it is about 9,400 * 65,536,
// or 618 million.
constexpr Fixed largest_radius = 100 * fixed_one;
constexpr int lanes = 8;                // weights are multiplied this many at a time

int kernel_reach(Fixed radius) { return (radius + 0x7FFF) >> 16; }

struct BlurKernel {
    struct Row {
        int row = 0, column = 0;        // of its first weight, from the center
        int count = 0;                  // padded with zeros to whole lanes
    };
    std::vector<Row> rows;
    std::vector<int16_t> weights;       // 16.16, row after row; 0 at the center
    int32_t center = 0;                 // the only weight that may need more than 15 bits
    int32_t total = 0;                  // 1.0 but for rounding; 0 until the kernel is built
};

BlurKernel build_blur_kernel(Fixed radius)
{
    const int reach = kernel_reach(radius), side = 2 * reach + 1;
    const double g = fixed_to_real(radius);
    std::vector<Fixed> square;
    Fixed sum = 0;
    for (int y = -reach; y <= reach; ++y) {
        for (int x = -reach; x <= reach; ++x) {
            // A reach of 0 can come with a radius of 0, so the division is avoided and the center
            // gets the whole weight.
            const double d = reach == 0 ? 0 : std::sqrt((y / g) * (y / g) + (x / g) * (x / g));
            // The weight 1 - 3d² + 2d³ falls smoothly from 1 at the center to 0 at the radius. At
            // half the radius it is 0.5, or 32768.
            square.push_back(d >= 1 ? 0 : Fixed(0.5 + (1 + (2 * d - 3) * d * d) * fixed_one));
            sum += square.back();
        }
    }
    BlurKernel kernel;
    // Scales the weights to a sum of 1.0. Each is rounded on its own, so the real sum is kept as
    // the divisor for the means.
    for (Fixed& weight : square)
        kernel.total += weight = mtb_fixed_div(weight, sum);
    // The center can be 1.0, or 65536, too large for 16 bits. Any other weight shares the sum with
    // its mirror images and a larger center, so it fits.
    kernel.center = std::exchange(square[square.size() / 2], 0);
    for (int y = 0; y < side; ++y) {
        const Fixed* row = &square[size_t(y * side)];
        // The kernel is symmetric, so as many zeros end the row as begin it.
        const int zeros = int(std::find_if(row, row + side, [](Fixed weight) { return weight != 0; }) - row);
        if (zeros == side)
            continue;
        // Five weights become eight, for example. The added zeros do not change a sum, but the
        // values beside them are still loaded, which is why read_kernel_patch leaves room at the
        // end of a row.
        const int count = side - 2 * zeros, padded = (count + lanes - 1) / lanes * lanes;
        kernel.rows.push_back({y - reach, zeros - reach, padded});
        kernel.weights.insert(kernel.weights.end(), row + zeros, row + zeros + count);
        kernel.weights.resize(kernel.weights.size() + size_t(padded - count));
    }
    return kernel;
}

// A block with its margin. Each row holds its blues, then its greens, its reds, and for a floater its opacity.
struct Patch {
    std::vector<int16_t> values;
    int channels = 3;
    int width = 0;                      // of one channel of a row
};

// `at` is the blue of the center, `pixel` what is there now.
template <int channels> uint32_t kernel_average(const int16_t* at, int width, const BlurKernel& kernel, uint32_t pixel)
{
    using Sums = int32_t __attribute__((vector_size(16)));
    const auto products = [](const int16_t* a, const int16_t* b) {
#if defined(__SSE2__)
        const auto load = [](const int16_t* from) { return _mm_loadu_si128(reinterpret_cast<const __m128i*>(from)); };
        // Multiplies eight pairs and adds neighboring products, leaving four 32-bit sums, just as
        // the loop below does.
        return Sums(_mm_madd_epi16(load(a), load(b)));
#else
        Sums sums = {};
        for (int i = 0; i < lanes; ++i)
            sums[i / 2] += a[i] * b[i];
        return sums;
#endif
    };
    Sums blue = {}, green = {}, red = {}, opacity = {};
    const int16_t* weights = kernel.weights.data();
    for (const BlurKernel::Row& row : kernel.rows) {
        // One picture row spans `channels` rows of the patch, so a step down is channels * width
        // values.
        const int16_t* values = at + row.row * channels * width + row.column;
        for (const int16_t* end = weights + row.count; weights != end; weights += lanes, values += lanes) {
            blue += products(weights, values);
            green += products(weights, values + width);
            red += products(weights, values + 2 * width);
            if (channels == 4)
                opacity += products(weights, values + 3 * width);
        }
    }
    const auto total = [&](Sums sums, int channel) {
        return sums[0] + sums[1] + sums[2] + sums[3] + at[channel * width] * kernel.center;
    };
    if (channels == 4)
        return color_of_sums(float(total(red, 2)), float(total(green, 1)), float(total(blue, 0)), float(total(opacity, 3)) / 255,
                             pixel);
    // Dividing by the real total keeps flat areas unchanged: for a value of 200, (200 * total +
    // total / 2) / total is 200 again, even if the total is not exactly 65536.
    const auto mean = [&](Sums sums, int channel) { return uint32_t(total(sums, channel) + kernel.total / 2) / uint32_t(kernel.total); };
    return (pixel & 0xFF000000) | mean(red, 2) << 16 | mean(green, 1) << 8 | mean(blue, 0);
}

void read_kernel_patch(const Source& before, const Rect& area, int reach, Patch& patch)
{
    const int count = rect_width(area) + 2 * reach, rows = rect_height(area) + 2 * reach;
    // The spare lanes take the loads of padded kernel rows, which may run up to seven values past
    // the margin.
    patch.width = count + lanes;
    patch.channels = before.seen ? 4 : 3;
    patch.values.resize(size_t(patch.channels * patch.width * rows));
    std::vector<uint32_t> pixels(size_t(count), 0);
    for (int y = 0; y < rows; ++y) {
        before.read_row(area.top - reach + y, area.left - reach, pixels, before.target.picture->tiling.on);
        for (int channel = 0; channel < patch.channels; ++channel) {
            int16_t* out = &patch.values[size_t((patch.channels * y + channel) * patch.width)];
            for (int i = 0; i < count; ++i)
                out[i] = int16_t(pixels[size_t(i)] >> 8 * channel & 255);
        }
    }
}

Engine depth_of_field_engine(const Values& values, const Target& target)
{
    if (!names_a_source(*target.document, values[source_field].number)) {
        show_message(mask_is_missing);
        return {};
    }
    // Maximum may be smaller than minimum; the radius then shrinks where the source is dark.
    const Fixed high = std::clamp(values[maximum].number, 0, largest_radius);
    const Fixed low = std::clamp(values[minimum].number, 0, largest_radius);
    const UsingSource source(*target.document, values[source_field].number);
    return [=, kernels = std::vector<BlurKernel>(256), patch = Patch()](const Source& before, const Block& block) mutable {
        // The margin fits the larger radius, so one patch serves the kernels of all levels.
        const int reach = kernel_reach(std::max(low, high));
        read_kernel_patch(before, block.area, reach, patch);
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            uint8_t control[tile_side];
            source.read(block, y, control);
            uint32_t* pixels = block.row(y);
            // Skips the margin above and to the left, to the blue of the first pixel in the row.
            const int16_t* centers = &patch.values[size_t((y - block.area.top + reach) * patch.channels * patch.width + reach)];
            for (int i = 0; i < block.width(); ++i) {
                const int level = source.uniform() ? 255 : 255 - control[i];
                BlurKernel& kernel = kernels[size_t(level)];
                // A total of 0 marks a level not built yet. The radii are fixed for the life of
                // the engine, so a kernel stays valid.
                if (kernel.total == 0)
                    kernel = build_blur_kernel(low + ((level * (high - low) + 128) >> 8));
                pixels[i] = patch.channels == 4 ? kernel_average<4>(centers + i, patch.width, kernel, pixels[i])
                                                : kernel_average<3>(centers + i, patch.width, kernel, pixels[i]);
            }
        }
    };
}

}  // namespace

const Effect depth_of_field_effect = {
    .command = "Depth Of Field",
    .token = {"variable_blur_concentration", needs_document, "maximum %8.3f minimum %8.3f using %d",
              {{FieldType::fixed, {}, value_row(385, 1, 100, 2)},
               {FieldType::fixed, {}, value_row(386, 1, 100, 2)},
               {FieldType::word, {1, 255}, menu_choice_row(amount_using_menu)}},
              play_effect_token},
    .start = {20, 1, using_luminance},
    .progress_title = {interface_strings, 3},
    .reads_neighbors = true,
    .dialog = 400,
    .knobs = {{Knob::slider, 4, maximum, 1, 100, 0.1, fixed1_readout},
              {Knob::slider, 5, minimum, 1, 100, 0.1, fixed1_readout},
              using_knob(7, source_field, using_luminance, using_luminance)},
    .decimals = 3,
    .prepare = depth_of_field_engine,
};

}  // namespace canvora
