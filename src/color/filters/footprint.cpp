#include "color/filters/footprint.h"

#include "picture/compositing/visible_colors.h"
#include "picture/pixels/color_models.h"
#include "platform/base/cpu.h"

#include <cmath>

namespace canvora {

// Scripts depend on where this rounds to float: the sums are computed in doubles.
Footprint build_footprint(float radius, float angle, float thinness)
{
    const auto single = [](double value) { return double(float(value)); };
    const double t = thinness, c = single(std::cos(double(angle))), s = single(std::sin(double(angle)));
    const double s_by_t = single(s / t), c_by_t = single(c / t);
    const double den = single(c * c + s_by_t * s_by_t);
    const double slope = single((c * s - s_by_t * c_by_t) / den);
    const double q = single(1 / (t * t * den * den));
    const double h_squared = single(double(radius) * radius / den);

    Footprint footprint;
    for (int y = -int(radius); y <= int(radius); ++y) {
        const double v = single(h_squared - q * y * y);
        if (v < 0)
            continue;
        const KernelSpan span = {y, int(std::floor(y * slope - std::sqrt(v))), int(std::floor(single(y * slope + std::sqrt(v))))};
        footprint.spans.push_back(span);
        footprint.first_column = std::min(footprint.first_column, span.first);
        footprint.last_column = std::max(footprint.last_column, span.last);
        footprint.pixel_count += span.last - span.first + 1;
    }
    return footprint;
}

// Each row of the block and its margin is summed up from the left, so that a span costs one
// subtraction. The three channels lie in one word, which holds the sums of this many pixels.
constexpr int lane_bits = 21, lane_mask = (1 << lane_bits) - 1;
constexpr int pixels_in_one_sum = lane_mask / 255;

CANVORA_WIDE_LOOPS static void sum_up_row(const uint32_t* __restrict pixels, int count, bool of_lightness,
                                          uint64_t* __restrict sums)
{
    sums[0] = 0;
    if (of_lightness) {
        for (int i = 0; i < count; ++i) {
            const ChannelRange range = channel_range(pixels[i]);
            sums[i + 1] = uint32_t(2 * range.largest - range.spread + 1) >> 1;
        }
    } else {
        for (int i = 0; i < count; ++i) {
            const uint64_t pixel = pixels[i];
            sums[i + 1] = (pixel & 0xFF) | (pixel & 0xFF00) << (lane_bits - 8) | (pixel & 0xFF0000) << (2 * lane_bits - 16);
        }
    }
    uint64_t sum = 0;
    for (int i = 1; i <= count; ++i)
        sums[i] = sum += sums[i];
}

constexpr int run = 16;     // pixels whose totals stay in registers

struct Totals {
    alignas(64) int32_t red[run] = {}, green[run] = {}, blue[run] = {};
};

// `sums` points at the center of the footprint for the first pixel.
CANVORA_WIDE_LOOPS static void sum_up_run(const Footprint& footprint, const uint64_t* __restrict sums, int row_width, Totals& out)
{
    // Left to itself the compiler vectorises across the spans, which is several times slower.
    using Words = uint64_t __attribute__((vector_size(32), aligned(8), may_alias));
    Totals sum;
    const KernelSpan *span = footprint.spans.data(), *const end = span + footprint.spans.size();
    while (span != end) {
        Words total[run / 4] = {};
        for (int pixels = 0; span != end && (pixels += span->last - span->first + 1) <= pixels_in_one_sum; ++span) {
            const uint64_t* row = sums + span->row * row_width;
            const auto* left = reinterpret_cast<const Words*>(row + span->first);
            const auto* right = reinterpret_cast<const Words*>(row + span->last + 1);
            for (int i = 0; i < run / 4; ++i)
                total[i] += right[i] - left[i];
        }
        alignas(64) uint64_t totals[run];
        for (int i = 0; i < run / 4; ++i)
            reinterpret_cast<Words*>(totals)[i] = total[i];
        for (int i = 0; i < run; ++i) {
            sum.blue[i] += int32_t(totals[i] & lane_mask);
            sum.green[i] += int32_t(totals[i] >> lane_bits & lane_mask);
            sum.red[i] += int32_t(totals[i] >> 2 * lane_bits);
        }
    }
    out = sum;
}

CANVORA_WIDE_LOOPS static void take_means(const Footprint& footprint, const Totals& sum, int count, uint32_t* __restrict out)
{
    const double half = footprint.pixel_count / 2 + 0.5, reciprocal = 1.0 / footprint.pixel_count;
    const auto mean = [&](int32_t sum) { return uint32_t(int32_t((sum + half) * reciprocal)); };
    for (int i = 0; i < count; ++i)
        out[i] = pack_bytes(out[i] >> 24, mean(sum.red[i]), mean(sum.green[i]), mean(sum.blue[i]));
}

// The sums are those of colors that were multiplied by their opacity, and of the opacity.
static void take_seen_means(const Totals& sum, const Totals& opacity, int count, uint32_t* out)
{
    for (int i = 0; i < count; ++i) {
        out[i] = color_of_sums(float(sum.red[i]), float(sum.green[i]), float(sum.blue[i]), float(opacity.blue[i]) / 255, out[i]);
    }
}

void average_under_footprint(const Footprint& footprint, const Source& source, bool of_lightness, const Block& out)
{
    static std::vector<uint32_t> pixels;
    static std::vector<uint64_t> sums, opacity_sums;
    const int top = out.area.top + footprint.spans.front().row, bottom = out.area.bottom + footprint.spans.back().row;
    const int margin = footprint.last_column - footprint.first_column;
    const int count = out.width() + margin, row_width = count + run;    // the last run is read whole
    pixels.resize(size_t(count));
    sums.resize(size_t(row_width * (bottom - top)));
    opacity_sums.resize(source.seen ? sums.size() : 0);
    for (int y = top; y < bottom; ++y) {
        source.read_row(y, out.area.left + footprint.first_column, pixels);
        sum_up_row(pixels.data(), count, of_lightness, &sums[size_t((y - top) * row_width)]);
        if (source.seen) {
            for (uint32_t& pixel : pixels)
                pixel >>= 24;
            sum_up_row(pixels.data(), count, false, &opacity_sums[size_t((y - top) * row_width)]);
        }
    }
    // Downwards first: the run below reads almost the same sums, which are still in the cache.
    for (int x = 0; x < out.width(); x += run) {
        for (int y = out.area.top; y < out.area.bottom; ++y) {
            const size_t center = size_t((y - top) * row_width + x - footprint.first_column);
            const int pixels_left = std::min(run, out.width() - x);
            Totals total, opacity;
            sum_up_run(footprint, &sums[center], row_width, total);
            if (source.seen) {
                sum_up_run(footprint, &opacity_sums[center], row_width, opacity);
                take_seen_means(total, opacity, pixels_left, out.row(y) + x);
            } else {
                take_means(footprint, total, pixels_left, out.row(y) + x);
            }
        }
    }
}

}  // namespace canvora
