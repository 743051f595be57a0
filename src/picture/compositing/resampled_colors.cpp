/*
 * Corrects the colors of a picture that has already been resampled without regard to transparency,
 * so that clear pixels don't bleed into visible ones. For each new row, NarrowRows reads the old
 * rows it needs, weights their colors by opacity, narrows or widens them and adds them up;
 * color_of_seen then turns the sums into a pixel. The weights come from parts_under when shrinking
 * and from parts_around otherwise. `to` must hold the plain result beforehand, since its pixels
 * are read and partly kept.
 */
#include "picture/compositing/resampled_colors.h"

#include "picture/compositing/visible_colors.h"
#include "picture/document/picture.h"
#include "picture/pixels/resample.h"
#include "platform/base/cpu.h"
#include "platform/base/fixed.h"

#include <algorithm>
#include <deque>
#include <vector>

namespace canvora {

namespace {

// Blue, green and red times the opacity, and the opacity itself. Bytes would be too coarse: under an opacity of 3 % only
// eight levels of each color would be left.
using SeenColor = float __attribute__((vector_size(16)));

// The old pixels of a row, or the old rows, that make a new one.
struct Parts {
    // Number of the first old pixel or row; the weights belong to it and those that follow.
    int first = 0;
    std::vector<float> weights = {};
};

std::vector<Parts> parts_under(int from, int to)
{
    // Each new pixel covers `step` old ones, in 16.16 fixed point, and weighs them by the share
    // covered. From 5 to 2 the step is 2.5: the first takes pixels 0 to 2 with 0.4, 0.4 and 0.2,
    // the second pixels 2 to 4 with 0.2, 0.4 and 0.4.
    const int64_t step = mtb_fixed_ratio(from, to);
    std::vector<Parts> all(static_cast<size_t>(to));
    for (int64_t start = 0; Parts& parts : all) {
        // With end - 1, a pixel that begins exactly at the end isn't counted. The limit guards
        // against a rounded step that leads past the last pixel.
        const int64_t end = start + step, last = std::min<int64_t>((end - 1) >> 16, from - 1);
        parts.first = int(start >> 16);
        for (int64_t i = parts.first; i <= last; ++i)
            parts.weights.push_back(float(std::min((i + 1) * fixed_one, end) - std::max(i * fixed_one, start)) / float(step));
        start = end;
    }
    return all;
}

// Beyond the edges the image goes on with its last pixels.
std::vector<Parts> parts_around(int from, int to)
{
    // First and last new pixels fall on the first and last old ones. A single new pixel has no
    // distance to divide by, so its step is 0.
    const int64_t step = to > 1 ? mtb_fixed_ratio(from - 1, to - 1) : 0;
    std::vector<Parts> all(static_cast<size_t>(to));
    for (int64_t place = 0; Parts& parts : all) {
        const int before = int(place >> 16) - 1;
        parts.first = std::max(before, 0);
        parts.weights.resize(size_t(std::min(before + 3, from - 1) - parts.first + 1));
        const auto& weights = cubic_weights[size_t(place >> 8 & 255)];
        const int total = weights[0] + weights[1] + weights[2] + weights[3];        // about 8,192
        // Weights that fall outside are added to the edge pixel. At place 0 the four pixels are -1
        // to 2: three weights are kept, and pixel 0 gets the first two. Dividing by the total
        // makes them add up to 1.
        for (int i = 0; i < 4; ++i)
            parts.weights[size_t(std::clamp(before + i, 0, from - 1) - parts.first)] += float(weights[size_t(i)]) / float(total);
        place += step;
    }
    return all;
}

CANVORA_WIDE_LOOPS void add_row(SeenColor* __restrict sums, const SeenColor* __restrict row, size_t width, float weight)
{
    // The two rows must not overlap, as __restrict promises.
    for (size_t x = 0; x < width; ++x)
        sums[x] += row[x] * weight;
}

// The old rows at their new width, as far as the current new row needs them.
struct NarrowRows {
    const Picture& from;
    const std::vector<Parts>& columns;
    const uint32_t clear = clear_top_byte(from);
    std::vector<uint32_t> pixels = std::vector<uint32_t>(size_t(from.width));
    std::vector<SeenColor> seen = std::vector<SeenColor>(pixels.size());
    std::deque<std::vector<SeenColor>> rows = {};
    int first = 0;                      // number of the first of these

    std::vector<SeenColor> read(int row)
    {
        read_tiled_row(from.image, row, 0, pixels);
        std::ranges::transform(pixels, seen.begin(), [&](uint32_t pixel) {
            const SeenColor color = {float(pixel & 255), float(pixel >> 8 & 255), float(pixel >> 16 & 255), 1};
            // The exclusive or makes a clear pixel 0 whichever way the top byte counts: if clear
            // is 0xFF, a top byte of 0xF0 gives 15. The fourth lane, 1 until now, becomes the
            // opacity itself.
            return color * float((pixel ^ clear) >> 24);
        });
        std::vector<SeenColor> narrow(columns.size());
        for (size_t x = 0; x < narrow.size(); ++x) {
            const SeenColor* part = &seen[size_t(columns[x].first)];
            for (const float weight : columns[x].weights)
                narrow[x] += *part++ * weight;
        }
        return narrow;
    }

    void sum_up(const Parts& parts, std::vector<SeenColor>& sums)
    {
        // Rows that are dropped can't come back, so new rows must be asked for from top to bottom.
        // One shared by two new rows, like row 2 when 5 become 2, is read once.
        for (; !rows.empty() && first < parts.first; ++first)
            rows.pop_front();
        first = parts.first;
        while (rows.size() < parts.weights.size())
            rows.push_back(read(first + int(rows.size())));
        std::ranges::fill(sums, SeenColor{});
        for (size_t i = 0; i < parts.weights.size(); ++i)
            add_row(sums.data(), rows[i].data(), sums.size(), parts.weights[i]);
    }
};

// Where all that was mixed is opaque, `mixed` is exact.
uint32_t color_of_seen(SeenColor sum, uint32_t mixed)
{
    constexpr float rounding = 0.01f;
    const float opacity = sum[3];
    // Float weights seldom add up to exactly 1, so full opacity is recognized with a small
    // tolerance.
    if (std::abs(opacity - 255) < rounding)
        return mixed;
    return color_of_sums(std::max(sum[2], 0.0f), std::max(sum[1], 0.0f), std::max(sum[0], 0.0f), opacity, mixed);
}

}  // namespace

bool resample_seen_colors(const Picture& from, Picture& to)
{
    if (is_opaque(from))
        return true;
    // Reading a row reports no failure here. A change in the counter by the end shows that a tile
    // was missing.
    const uint32_t failures = tile_failure_count, clear = clear_top_byte(from);
    const auto parts = shrinks({from.height, from.width}, {to.height, to.width}) ? parts_under : parts_around;
    const std::vector<Parts> rows = parts(from.height, to.height), columns = parts(from.width, to.width);
    // Keeps references to `from` and `columns`, and reads old rows while new ones are written, so
    // `to` must be a different picture.
    NarrowRows narrow{from, columns};
    std::vector<SeenColor> sums(size_t(to.width));
    std::vector<uint32_t> row(sums.size());
    for (int y = 0; y < to.height; ++y) {
        narrow.sum_up(rows[size_t(y)], sums);
        read_tiled_row(to.image, y, 0, row);
        // A fully clear pixel keeps its plain color, as there is nothing of it to see.
        for (size_t x = 0; x < row.size(); ++x)
            row[x] = (row[x] & 0xFF000000) == clear ? row[x] : color_of_seen(sums[x], row[x]);
        if (!write_tiled_row(to.image, y, 0, row))
            return false;
    }
    return failures == tile_failure_count;
}

}  // namespace canvora
