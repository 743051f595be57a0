/*
 * Resizes an image in one pass, pulling old rows from a source callback and pushing new ones into
 * a sink. Equal sizes are copied, a box average goes through shrink_rows, and the rest through
 * enlarge_rows with Cubic or Linear as its method. Both ways bring rows to the new width first and
 * then mix them vertically, so only a few rows are held at once. RowStream carries the buffers and
 * callbacks along, and its write() decides after each new row whether the work goes on. The source
 * only moves forward, so old rows must be taken strictly in order.
 */
#include "picture/pixels/resample.h"

#include "foundation/dialogs/messages.h"
#include "platform/base/cpu.h"
#include "platform/base/fixed.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <type_traits>
#include <utility>
#include <vector>

namespace canvora {

// All work is done on one channel, or on the four of each pixel side by side, which then
// are computed in the lanes of one value.
using Lanes = int32_t __attribute__((vector_size(16)));
// With four channels one operation handles a whole pixel, so the interpolation code is written
// once for both cases.
template <int channels> using Value = std::conditional_t<channels == 4, Lanes, int32_t>;

template <class Value>
static Value load(const int32_t* in)
{
    // Copied, because `in` is only aligned for one int32_t, while Lanes wants 16 bytes.
    Value value;
    std::memcpy(&value, in, sizeof value);
    return value;
}

static void store(int32_t value, int16_t* out) { *out = int16_t(value); }
static void store(Lanes value, int16_t* out)
{
    using Shorts = int16_t __attribute__((vector_size(8)));
    // Each lane keeps its low 16 bits, so the values must already fit an int16_t.
    const Shorts shorts = __builtin_convertvector(value, Shorts);
    std::memcpy(out, &shorts, sizeof shorts);
}

// The old rows one by one, and the new ones.
template <int channels>
struct RowStream {
    const ResampleSize from, to;
    // Only references are held: both callbacks must outlive the stream, also when it is moved from
    // function to function.
    const RowSource& source;
    const RowSink& sink;
    const bool check_cancel;
    // When true, the source fills the margins itself, and its first row is number -1.
    const bool repeats = false;

    // With room for pixels beyond the edges.
    static constexpr int margin = repeat_margin;
    std::vector<uint32_t> in = std::vector<uint32_t>(from.width + 2 * margin);
    std::vector<uint32_t> out = std::vector<uint32_t>(to.width);
    std::vector<int32_t> in_values = std::vector<int32_t>(in.size() * channels);
    std::vector<uint8_t> out_bytes = std::vector<uint8_t>(out.size());

    // The next source row. Unless it repeats, the pixels before the first and after the last equal these.
    const int32_t* read()
    {
        if (repeats) {
            source(in);
        } else {
            uint32_t* row = &in[margin];
            source({row, size_t(from.width)});
            std::fill_n(row - margin, margin, row[0]);
            std::fill_n(row + from.width, margin, row[from.width - 1]);
        }
        constexpr int stride = 4 / channels;
        // For one channel the stride is 4 and the start is byte 3, which on a little-endian
        // machine is the top byte of a pixel. For four channels the bytes are taken one after the
        // other.
        const uint8_t* bytes = reinterpret_cast<const uint8_t*>(in.data()) + stride - 1;
        for (size_t i = 0; i < in_values.size(); ++i)
            in_values[i] = bytes[i * stride];
        // Points at the first real pixel, so that Cubic may read one pixel before the row and two
        // after it.
        return &in_values[margin * channels];
    }

    // Four channels are written straight into `out`. For one channel the bytes go to out_bytes,
    // and write() must still spread them.
    uint8_t* result() { return channels == 4 ? reinterpret_cast<uint8_t*>(out.data()) : out_bytes.data(); }

    // Hands the result on; anything but `done` ends the work.
    ResampleResult write()
    {
        if constexpr (channels == 1) {
            for (size_t i = 0; i < out.size(); ++i)
                out[i] = uint32_t(out_bytes[i]) << 24;
        }
        // The sink gets the row before the user is asked, so a cancelled run has still delivered
        // it.
        if (sink(out))
            return ResampleResult::stopped;
        return check_cancel && user_cancelled() ? ResampleResult::cancelled : ResampleResult::done;
    }
};

// From one new pixel to the next, in 32.32 source pixels. The first and last ones keep their places; of a
// pattern, the first ones of all its copies do.
static int64_t step_between(int from, int to, bool repeats)
{
    // 4 pixels to 8 give steps of 0.5, so the last new pixel lies at 3.5, between the last old one
    // and the first of the next copy.
    if (repeats)
        return (int64_t(from) << 32) / to;
    // 3 pixels to 5 give 2 / 4 = 0.5, so the new ones lie at 0, 0.5, 1, 1.5 and 2. A single new
    // pixel takes the first old one, which also avoids dividing by 0.
    return to > 1 ? int64_t(mtb_fixed_ratio(from - 1, to - 1)) << 16 : 0;
}

// Several rows are made narrower at once. Their pixels of one column lie side by side, so that
// one step has enough to do for the processor's widest instructions.
constexpr int band_rows = 16, band_lanes = 4 * band_rows;

// Transposes a band. With rows 3 pixels wide, pixel 2 of row 1 moves from index 5 to 2 * 16 + 1 =
// 33.
CANVORA_WIDE_LOOPS static void rows_to_columns(const uint32_t* __restrict rows, size_t width, uint32_t* __restrict columns)
{
    for (size_t x = 0; x < width; ++x) {
        for (size_t y = 0; y < band_rows; ++y)
            columns[x * band_rows + y] = rows[y * width + x];
    }
}

CANVORA_WIDE_LOOPS static void columns_to_rows(const uint32_t* __restrict columns, size_t width, uint32_t* __restrict rows)
{
#pragma GCC ivdep
    for (size_t x = 0; x < width; ++x) {
        for (size_t y = 0; y < band_rows; ++y)
            rows[y * width + x] = columns[x * band_rows + y];
    }
}

// Each result pixel is the mean of the source pixels under it, the outer ones by their part.
CANVORA_WIDE_LOOPS static void shrink_row_channel(const uint8_t* __restrict in, uint8_t* __restrict out, int from_width,
                                                  int to_width)
{
    if (from_width == to_width) {
        std::copy_n(in, to_width * band_lanes, out);
        return;
    }
    // `step` is the number of old pixels per new one and `scale` its inverse, both in 16.16. From
    // 5 columns to 2 they are 2.5 and about 0.4.
    const int64_t step = mtb_fixed_ratio(from_width, to_width);
    const int32_t scale = mtb_fixed_ratio(to_width, from_width);
    // A right edge at or rounded past the image's end lands on the extra column that repeats the
    // last pixel, so `last` stays readable.
    const auto column_at = [&](int64_t x) { return in + std::min<int64_t>(x >> 16, from_width) * band_lanes; };
    for (int64_t end = step; end <= to_width * step; end += step, out += band_lanes) {
        const uint8_t *first = column_at(end - step), *last = column_at(end);
        const int32_t part = int32_t(end & 0xFFFF);
        // Only the differences from the first pixel are summed, so a flat area keeps its value.
        int32_t sums[band_lanes];
        // With columns 10, 20 and 30 under a first result 2.5 wide, half of 30 - 10 gives 10, and
        // the next loop adds 20 - 10. The sum 20 times 0.4 is 8, so the result is 18, the same as
        // (10 + 20 + 15) / 2.5. The first pixel's own weight never has to be worked out.
        for (int i = 0; i < band_lanes; ++i)
            sums[i] = ((last[i] - first[i]) * part + 0x8000) >> 16;
        for (const uint8_t* between = first + band_lanes; between < last; between += band_lanes) {
            for (int i = 0; i < band_lanes; ++i)
                sums[i] += between[i] - first[i];
        }
        // A larger sum comes with a smaller scale, so the product stays near 255 * 65536 at most
        // and fits 32 bits.
        for (int i = 0; i < band_lanes; ++i)
            out[i] = uint8_t(std::min(std::max(first[i] + ((sums[i] * scale + 0x8000) >> 16), 0), 255));
    }
}

static uint8_t* bytes_of(std::vector<uint32_t>& pixels) { return reinterpret_cast<uint8_t*>(pixels.data()); }

// The source's rows at their new width.
struct NarrowRows {
    const ResampleSize from;
    const size_t width;
    const RowSource& source;

    // Must be declared before the buffers, because members are set up in order and theirs depend
    // on it.
    const size_t wide = size_t(from.width) + 1;     // the last pixel repeats
    std::vector<uint32_t> rows = std::vector<uint32_t>(band_rows * wide), columns = rows;
    std::vector<uint32_t> narrow_columns = std::vector<uint32_t>(band_rows * width), narrow_rows = narrow_columns;
    const uint8_t* row = nullptr;                   // the one taken last
    int rows_taken = 0;

    // Beyond the last row it repeats.
    void take_next()
    {
        // `row` then still points at the last row, for the case that the rounded total in
        // shrink_rows reaches past the image.
        if (rows_taken == from.height)
            return;
        // A new band is read after every 16 rows. The last one may be shorter; the rest of its
        // buffer is narrowed too, but never taken.
        if (rows_taken % band_rows == 0) {
            for (int y = 0; y < std::min(band_rows, from.height - rows_taken); ++y) {
                const std::span<uint32_t> pixels(&rows[y * wide], wide);
                source(pixels.first(wide - 1));
                pixels[wide - 1] = pixels[wide - 2];
            }
            rows_to_columns(rows.data(), wide, columns.data());
            shrink_row_channel(bytes_of(columns), bytes_of(narrow_columns), from.width, int(width));
            columns_to_rows(narrow_columns.data(), width, narrow_rows.data());
        }
        row = bytes_of(narrow_rows) + rows_taken++ % band_rows * 4 * width;
    }
};

CANVORA_WIDE_LOOPS static void add_row(uint32_t* __restrict sums, const uint8_t* __restrict row, int count, uint16_t weight)
{
    // At most 255 * 256 = 65280, so the cast to 16 bits loses nothing.
    for (int i = 0; i < count; ++i)
        sums[i] += uint16_t(row[i] * weight);
}

CANVORA_WIDE_LOOPS static void divide_row(const uint32_t* __restrict sums, uint8_t* __restrict out, int count, uint32_t divisor)
{
    // One division here replaces one per byte. For a divisor of 640 this is 3355443, and a sum of
    // 128000 then comes out as 200.
    const uint32_t reciprocal = uint32_t(((uint64_t(1) << 31) + divisor / 2) / divisor);
    for (int i = 0; i < count; ++i)
        out[i] = uint8_t(std::min(uint32_t((uint64_t(sums[i]) * reciprocal + (1 << 30)) >> 31), 255u));
}

// A source row weighs 256, and is split between two result rows where they meet. Each result is divided by
// the weight that it really got, so a flat area keeps its value.
template <int channels>
static ResampleResult shrink_rows(RowStream<channels> rows)
{
    constexpr int64_t whole_row = 256;
    const int64_t step = mtb_fixed_ratio(rows.from.height, rows.to.height);
    const int count = rows.to.width * 4;
    std::vector<uint32_t> sums(count);
    NarrowRows narrow{rows.from, size_t(rows.to.width), rows.source};
    int64_t done = 0, taken = 0;        // in weights from the top
    for (int row = 0; row < rows.to.height; ++row) {
        // Each edge is computed from the top, so rounding doesn't pile up. From 5 rows to 2 the
        // first result ends at 640 and takes 256, 256 and 128. The second starts with the 128 that
        // are left of the third row, which is still in narrow.row.
        const int64_t start = done, end = ((row + 1) * step + 0x80) >> 8;
        std::fill(sums.begin(), sums.end(), 0);
        while (done < end) {
            if (done == taken) {
                narrow.take_next();
                taken += whole_row;
            }
            const int64_t weight = std::min(end, taken) - done;
            add_row(sums.data(), narrow.row, count, uint16_t(weight));
            done += weight;
        }
        divide_row(sums.data(), bytes_of(rows.out), count, uint32_t(end - start));
        // Shrinking works on all four bytes in either case; here only the top ones go on to
        // write().
        if constexpr (channels == 1)
            std::ranges::transform(rows.out, rows.result(), [](uint32_t pixel) { return uint8_t(pixel >> 24); });
        if (const ResampleResult result = rows.write(); result != ResampleResult::done)
            return result;
    }
    return ResampleResult::done;
}

// For i = 128 the weights are -512, 4608, 4608 and -512, together 8192. The outer ones are
// negative there, so a result can leave the range of a byte.
constexpr std::array<std::array<int16_t, 4>, 256> cubic_weights = [] {
    std::array<std::array<int16_t, 4>, 256> table = {};
    for (int i = 0; i < 256; ++i) {
        table[i] = {int16_t(-i * (i - 256) * (i - 512) / 12288), int16_t((i + 256) * (i - 256) * (i - 512) / 4096),
                    int16_t(-(i + 256) * i * (i - 512) / 4096), int16_t((i + 256) * i * (i - 256) / 12288)};
    }
    return table;
}();

// Both interpolations first bring each source row to the new width, then mix such rows.
template <int channels>
struct Cubic {
    static constexpr int rows_below = 2;

    CANVORA_WIDE_LOOPS static void widen_row(const int32_t* in, int16_t* out, int width, int64_t step)
    {
        using Value = canvora::Value<channels>;
        for (int column = 0; column < width; ++column) {
            const int64_t x = column * step >> 16;
            const int32_t* pixel = in + (x >> 16) * channels;
            // The whole part of x has chosen the pixel; the top 8 bits of its fraction choose the
            // weights.
            const auto& weights = cubic_weights[x >> 8 & 255];
            const auto sum = load<Value>(pixel - channels) * int32_t(weights[0]) +
                             load<Value>(pixel) * int32_t(weights[1]) +
                             load<Value>(pixel + channels) * int32_t(weights[2]) +
                             load<Value>(pixel + 2 * channels) * int32_t(weights[3]);
            // Kept at 32 times the pixel value, so that the extra bits and any overshoot last
            // until the rows are mixed. 255 becomes 8160, well within an int16_t.
            store(sum >> 8, out + column * channels);
        }
    }

    static void mix_rows(const int16_t* const* rows, uint8_t* out, int count, uint32_t fraction);
};

CANVORA_WIDE_LOOPS static void cubic_blend_rows(const int16_t* __restrict a, const int16_t* __restrict b,
                                         const int16_t* __restrict c, const int16_t* __restrict d,
                                         uint8_t* __restrict out, int count, const std::array<int16_t, 4>& weights)
{
    const int32_t w0 = weights[0], w1 = weights[1], w2 = weights[2], w3 = weights[3];
    for (int i = 0; i < count; ++i) {
        // Weights of 8192 times values of 32 make 2^18, hence the shift; 0x20000 is half of that,
        // for rounding. Halfway between the middle two of 0, 255, 255 and 0 the cubic reaches
        // about 287, so the clamp is needed.
        const int32_t sum = w0 * a[i] + w1 * b[i] + w2 * c[i] + w3 * d[i] + 0x20000;
        out[i] = uint8_t(std::clamp(sum >> 18, 0, 255));
    }
}

template <int channels>
void Cubic<channels>::mix_rows(const int16_t* const* rows, uint8_t* out, int count, uint32_t fraction)
{
    cubic_blend_rows(rows[0], rows[1], rows[2], rows[3], out, count, cubic_weights[fraction >> 8]);
}

template <int channels>
struct Linear {
    static constexpr int rows_below = 1;

    CANVORA_WIDE_LOOPS static void widen_row(const int32_t* in, int16_t* out, int width, int64_t step)
    {
        using Value = canvora::Value<channels>;
        for (int column = 0; column < width; ++column) {
            const int64_t x = column * step >> 16;
            const int32_t* pixel = in + (x >> 16) * channels;
            const auto value = load<Value>(pixel);
            const auto difference = load<Value>(pixel + channels) - value;
            // From 100 to 200 at a fraction of 0.25 this is 100 + 25 = 125. The result stays
            // between the two pixels.
            store(value + (difference * int32_t(x & 0xFFFF) >> 16), out + column * channels);
        }
    }

    static void mix_rows(const int16_t* const* rows, uint8_t* out, int count, uint32_t fraction);
};

CANVORA_WIDE_LOOPS static void linear_blend_rows(const int16_t* __restrict upper, const int16_t* __restrict lower,
                                          uint8_t* __restrict out, int count, int32_t fraction)
{
    // These rows have the plain scale of 0 to 255, unlike those of Cubic, and a mix of two can't
    // leave it, so there is no clamp.
    for (int i = 0; i < count; ++i)
        out[i] = uint8_t(upper[i] + (fraction * (lower[i] - upper[i]) >> 16));
}

template <int channels>
void Linear<channels>::mix_rows(const int16_t* const* rows, uint8_t* out, int count, uint32_t fraction)
{
    // The row after the lower one may not have been read yet, since rows_below is 1, so only the
    // middle two are used.
    linear_blend_rows(rows[1], rows[2], out, count, int32_t(fraction));
}

template <class Method, int channels>
static ResampleResult enlarge_rows(RowStream<channels> rows)
{
    const int64_t x_step = step_between(rows.from.width, rows.to.width, rows.repeats);
    const int64_t y_step = step_between(rows.from.height, rows.to.height, rows.repeats);
    const int first_row = rows.repeats ? -1 : 0, last_row = rows.from.height + (rows.repeats ? 1 : -1);
    const int count = rows.to.width * channels;

    // The last four source rows, each in the place of its number. Beyond the first and the
    // last row these go on.
    std::array<std::vector<int16_t>, 4> widened;
    widened.fill(std::vector<int16_t>(count));
    // Four neighbouring numbers differ in their low two bits, so they never share a place: rows 4
    // to 7 use 0 to 3, and row 8 then replaces row 4. Row -1 of a pattern goes to place 3; without
    // repeats it is clamped, and row 0 stands in for it.
    const auto widened_row = [&](int row) { return widened[size_t(std::clamp(row, first_row, last_row) & 3)].data(); };

    int taken = first_row;
    for (int row = 0; row < rows.to.height; ++row) {
        const int64_t y = row * y_step >> 16;
        const int above = int(y >> 16);
        // The height may shrink while the width grows, and then `above` can jump by more than one.
        // The rows between are read all the same, to keep the source in step.
        for (; taken <= std::min(above + Method::rows_below, last_row); ++taken)
            Method::widen_row(rows.read(), widened_row(taken), rows.to.width, x_step);

        const int16_t* four_rows[] = {widened_row(above - 1), widened_row(above), widened_row(above + 1),
                                      widened_row(above + 2)};
        Method::mix_rows(four_rows, rows.result(), count, y & 0xFFFF);
        if (const ResampleResult result = rows.write(); result != ResampleResult::done)
            return result;
    }
    return ResampleResult::done;
}

bool shrinks(ResampleSize from, ResampleSize to) { return to.height < from.height && to.width <= from.width; }

template <int channels>
static ResampleResult resample(bool smooth, RowStream<channels> rows)
{
    const ResampleSize from = rows.from, to = rows.to;
    // An empty image is finished at once, without a call to the source or the sink.
    if (std::min({from.height, from.width, to.height, to.width}) <= 0)
        return ResampleResult::done;
    if (shrinks(from, to))
        return shrink_rows<channels>(std::move(rows));
    return smooth ? enlarge_rows<Cubic<channels>, channels>(std::move(rows))
                  : enlarge_rows<Linear<channels>, channels>(std::move(rows));
}

static ResampleResult copy_rows(RowStream<4> rows)
{
    ResampleResult result = ResampleResult::done;
    for (int row = 0; row < rows.to.height && result == ResampleResult::done; ++row) {
        rows.source(rows.out);
        result = rows.write();
    }
    return result;
}

// The rows of an image that repeats, without what lies beyond its edges.
static RowSource inner_rows(const RowSource& source, int width)
{
    const size_t margin = repeat_margin;
    // The source starts at row -1, which the first call reads and drops. It is captured by
    // reference and must outlive the lambda.
    return [&source, margin, row = std::vector<uint32_t>(size_t(width) + 2 * margin), is_first = true](std::span<uint32_t> out) mutable {
        if (std::exchange(is_first, false))
            source(row);
        source(row);
        std::copy_n(row.begin() + ptrdiff_t(margin), out.size(), out.begin());
    };
}

// Only interpolation looks beyond the edges.
static bool looks_beyond(ResampleSize from, ResampleSize to, ImageEdges edges)
{
    return edges == ImageEdges::repeat && from != to && !shrinks(from, to);
}

ResampleResult resample_rows(bool smooth, ResampleSize from, ResampleSize to, const RowSource& source,
                             const RowSink& sink, bool check_cancel, ImageEdges edges)
{
    const bool beyond = looks_beyond(from, to, edges);
    // The inner call uses the default ImageEdges::end, so it can't come back here.
    if (edges == ImageEdges::repeat && !beyond)
        return resample_rows(smooth, from, to, inner_rows(source, from.width), sink, check_cancel);
    RowStream<4> rows{from, to, source, sink, check_cancel, beyond};
    return from == to ? copy_rows(std::move(rows)) : resample<4>(smooth, std::move(rows));
}

ResampleResult resample_top_bytes(bool smooth, ResampleSize from, ResampleSize to, const RowSource& source,
                                  const RowSink& sink, bool check_cancel, ImageEdges edges)
{
    const bool beyond = looks_beyond(from, to, edges);
    if (edges == ImageEdges::repeat && !beyond)
        return resample_top_bytes(smooth, from, to, inner_rows(source, from.width), sink, check_cancel);
    if (from == to)
        return copy_rows({from, to, source, sink, check_cancel});
    return resample<1>(smooth, {from, to, source, sink, check_cancel, beyond});
}

}  // namespace canvora
