/*
 * Checks the row-by-row resampler against formulas that compute each result pixel on its own. The
 * helper resized feeds an image in through a source callback and collects the result through a
 * sink, while Channel works out one byte of one pixel with the same fixed-point steps, where 65536
 * stands for one pixel. Images that get lower and no wider are averaged over boxes; other shapes
 * are interpolated, linearly or with a cubic over four pixels. Further tests cover flat images,
 * early stops and seamless repetition.
 */
#include "foundation/dialogs/messages.h"
#include "picture/pixels/resample.h"
#include "platform/base/fixed.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <random>
#include <vector>

using namespace canvora;

namespace {

struct Image {
    int height, width;
    // The default size is computed from height and width, so both must stay declared before this
    // field.
    std::vector<uint32_t> pixels = std::vector<uint32_t>(size_t(height) * width);
    bool operator==(const Image&) const = default;
};

Image random_image(int height, int width)
{
    // The generator lives on between calls, so each image differs, and its pixels depend on how
    // many images were made before it in the same run.
    static std::mt19937 random(3);
    Image image{height, width};
    for (uint32_t& pixel : image.pixels)
        pixel = random();
    return image;
}

Image resized(const Image& image, int height, int width, bool smooth, bool top_bytes = false)
{
    Image result{height, width};
    int rows_in = 0, rows_out = 0;
    // Rows are handed out strictly from top to bottom, and asking for one too many fails the test.
    // With ImageEdges::end a row is exactly as wide as the image, without a margin.
    const RowSource source = [&](std::span<uint32_t> row) {
        EXPECT_EQ(int(row.size()), image.width);
        ASSERT_LT(rows_in, image.height);
        std::copy_n(&image.pixels[size_t(rows_in++) * image.width], row.size(), row.data());
    };
    const RowSink sink = [&](std::span<const uint32_t> row) {
        std::copy(row.begin(), row.end(), &result.pixels[size_t(rows_out++) * width]);
        // Returning true would stop the resampler, so false asks for the next row.
        return false;
    };
    const auto resample = top_bytes ? resample_top_bytes : resample_rows;
    EXPECT_EQ(resample(smooth, {image.height, image.width}, {height, width}, source, sink, false, ImageEdges::end),
              ResampleResult::done);
    EXPECT_EQ(rows_out, height);
    return result;
}

// One channel by the plain formulas, pixel after pixel.
struct Channel {
    const Image& image;
    int shift;

    int at(int y, int x) const
    {
        // Positions outside the image repeat its edge pixels, which the interpolation relies on
        // when it reaches past a border.
        y = std::clamp(y, 0, image.height - 1);
        x = std::clamp(x, 0, image.width - 1);
        return image.pixels[size_t(y) * image.width + x] >> shift & 255;
    }

    int64_t reduced(int y, int column, int width) const
    {
        if (width == image.width)
            return at(y, column);
        // Expects width to be below image.width, so that step exceeds one pixel and the first and
        // last pixels of the box differ. From 100 to 50, column 3 covers 6.0 to 8.0: pixel 6 with
        // weight 65535, pixel 7 with 65536 and pixel 8 with 0. Scale, here one half, turns the sum
        // into an average.
        const int64_t step = mtb_fixed_ratio(image.width, width), scale = mtb_fixed_ratio(width, image.width);
        const int64_t start = column * step, end = start + step;
        int64_t sum = at(y, start >> 16) * (65535 - (start & 65535)) + at(y, end >> 16) * (end & 65535);
        for (int64_t x = (start >> 16) + 1; x < end >> 16; ++x)
            sum += at(y, x) * 65536;
        return (scale * ((sum + 32768) >> 16) + 32768) >> 16;
    }

    int shrunk(int row, int column, int height, int width) const
    {
        const int64_t step = mtb_fixed_ratio(image.height, height), scale = mtb_fixed_ratio(height, image.height);
        const int64_t start = row * step, end = start + step;
        int64_t sum = 0;
        // The second condition leaves out a row that the box merely touches. From 3 rows to 2, row
        // 1 covers 1.5 to 3.0, so row 3 is not read.
        for (int64_t y = start >> 16; y < image.height && y << 16 < end; ++y) {
            const int64_t value = reduced(y, column, width);
            const int64_t before = y == start >> 16 ? (start & 65535) * value >> 16 : 0;
            // The first row loses the share before the box and the last counts just up to its end.
            // In the 3 to 2 example with all values 90, the sum is 90 - 45 + 90 = 135, and two
            // thirds of it is 90 again.
            sum += (y == end >> 16 ? (end & 65535) * value >> 16 : value) - before;
        }
        return int(std::min<int64_t>((scale * sum + 32768) >> 16, 255));
    }

    int enlarged(bool smooth, int row, int column, int height, int width) const
    {
        // Dividing the lengths less one puts the first and last pixels of both images on each
        // other. A result one pixel high or wide would divide by zero, so it takes position 0.
        const int64_t y = height > 1 ? row * int64_t(mtb_fixed_ratio(image.height - 1, height - 1)) : 0;
        const int64_t x = width > 1 ? column * int64_t(mtb_fixed_ratio(image.width - 1, width - 1)) : 0;
        if (!smooth) {
            // From 2 pixels to 3 the middle one lies at 32768, so between 0 and 255 it becomes
            // 32768 * 255 >> 16 = 127.
            const auto mix = [](int64_t a, int64_t b, int64_t f) { return a + ((f & 65535) * (b - a) >> 16); };
            const auto across = [&](int64_t v) { return mix(at(v, x >> 16), at(v, (x >> 16) + 1), x); };
            return int(mix(across(y >> 16), across((y >> 16) + 1), y));
        }
        // Cubic weights for the pixels at -1, 0, 1 and 2, in units of 1/8192, with the position
        // cut to 256 steps. Halfway they are -512, 4608, 4608 and -512; the negative ones can push
        // a sum outside a byte, hence the clamp at the end.
        const auto weight = [](int k, int64_t position) {
            const double t = (position >> 8 & 255) / 256.0;
            const double weights[] = {-t * (t - 1) * (t - 2) / 6, (t + 1) * (t - 1) * (t - 2) / 2,
                                      -(t + 1) * t * (t - 2) / 2, (t + 1) * t * (t - 1) / 6};
            return int(weights[k] * 8192);
        };
        // Half of 1 << 18, for rounding. On a source pixel the weights are 0, 8192, 0 and 0, so a
        // value p becomes p * 8192 >> 8, then p << 18, and comes back exactly.
        int sum = 131072;
        for (int j = 0; j < 4; ++j) {
            int across = 0;
            for (int i = 0; i < 4; ++i)
                across += at((y >> 16) + j - 1, (x >> 16) + i - 1) * weight(i, x);
            sum += (across >> 8) * weight(j, y);
        }
        return std::clamp(sum >> 18, 0, 255);
    }
};

TEST(Resample, FollowsItsFormulas)
{
    const struct { int from_height, from_width, height, width; } cases[] = {
        {100, 100, 50, 50}, {61, 43, 17, 29}, {40, 30, 39, 30},  {300, 200, 1, 1},   // box average
        {20, 30, 47, 91},   {30, 20, 30, 21}, {10, 40, 25, 13},  {50, 10, 20, 33},   // interpolation
        {1, 1, 5, 4},       {2, 2, 9, 1},     {1, 30, 3, 77},    {7, 5, 7, 5},
    };
    for (const auto& c : cases) {
        for (const bool smooth : {false, true}) {
            SCOPED_TRACE(testing::Message() << c.from_height << " x " << c.from_width << " to " << c.height << " x "
                                            << c.width << (smooth ? " smooth" : ""));
            const Image image = random_image(c.from_height, c.from_width);
            Image expected{c.height, c.width}, top = expected;
            // Both directions count: 50 x 10 to 20 x 33 gets lower but wider, so it is
            // interpolated, as is an unchanged size.
            const bool shrinks = c.height < c.from_height && c.width <= c.from_width;
            const bool same = c.height == c.from_height && c.width == c.from_width;
            for (int i = 0; i < c.height * c.width; ++i) {
                for (const int shift : {0, 8, 16, 24}) {
                    const Channel channel{image, shift};
                    const int y = i / c.width, x = i % c.width;
                    expected.pixels[i] |= uint32_t(shrinks ? channel.shrunk(y, x, c.height, c.width)
                                                           : channel.enlarged(smooth, y, x, c.height, c.width)) << shift;
                }
            }
            const Image result = resized(image, c.height, c.width, smooth);
            for (size_t i = 0; i < result.pixels.size(); ++i) {
                for (const int shift : {0, 8, 16, 24})      // shrinking rounds more finely than these formulas
                    ASSERT_NEAR(result.pixels[i] >> shift & 255, expected.pixels[i] >> shift & 255, shrinks ? 2 : 0) << i;
                // resample_top_bytes is compared with the real result, not with the formulas, so
                // both functions must round alike. At an unchanged size it passes whole pixels
                // through.
                top.pixels[i] = same ? result.pixels[i] : result.pixels[i] & 0xFF000000;
            }
            EXPECT_EQ(resized(image, c.height, c.width, smooth, true), top);
        }
    }
}

TEST(Resample, KeepsWhatMustStay)
{
    // More than 128 rows fall into one.
    EXPECT_EQ(resized({1000, 2, std::vector<uint32_t>(2000, 0xFFFFFFFF)}, 1, 1, true).pixels[0], 0xFFFFFFFF);
    // Ratios such as 4/3 have no exact fixed-point value, yet a flat image must keep each byte
    // exactly, without the tolerance of 2 allowed above.
    const struct {
        int from_height, from_width, height, width;
    } flat[] = {{100, 200, 75, 150}, {4000, 3, 3600, 2}, {3, 30000, 2, 7}};
    for (const auto& c : flat) {
        const Image plain = {c.from_height, c.from_width,
                             std::vector<uint32_t>(size_t(c.from_height) * c.from_width, 0xFF8001FE)};
        EXPECT_EQ(resized(plain, c.height, c.width, true).pixels, std::vector<uint32_t>(size_t(c.height) * c.width, 0xFF8001FE));
    }
    EXPECT_EQ(resized({2, 2, {0, 255, 0, 255}}, 2, 3, false).pixels, (std::vector<uint32_t>{0, 127, 255, 0, 127, 255}));

    // Where a result pixel falls on a source pixel.
    const Image image = random_image(9, 17), larger = resized(image, 17, 33, true);
    // 8/16 and 16/32 are both one half, so source pixel (y, x) lands on (2y, 2x): i = 20 is row 1,
    // column 3, found at 2 * 33 + 6 = 72.
    for (int i = 0; i < 9 * 17; ++i)
        EXPECT_EQ(larger.pixels[i / 17 * 2 * 33 + i % 17 * 2], image.pixels[i]);
}

TEST(Resample, Stops)
{
    int rows = 0;
    const RowSource source = [](std::span<uint32_t> row) { std::fill(row.begin(), row.end(), 0); };
    const auto run = [&](int height, bool stop, bool check_cancel) {
        rows = 0;
        return resample_rows(true, {10, 10}, {height, 10}, source, [&](auto) { ++rows; return stop; }, check_cancel);
    };
    // The abort flag is global and stays set for all runs, which shows that it counts only when
    // check_cancel is true. Even then one row reaches the sink first. The heights take in
    // shrinking, an equal size and enlarging.
    user_abort = true;
    for (const int height : {5, 10, 20}) {
        EXPECT_EQ(run(height, true, false), ResampleResult::stopped);
        EXPECT_EQ(rows, 1);
        EXPECT_EQ(run(height, false, true), ResampleResult::cancelled);
        EXPECT_EQ(rows, 1);
        EXPECT_EQ(run(height, false, false), ResampleResult::done);
        EXPECT_EQ(rows, height);
    }
    // The checks above are EXPECT, which do not leave the test, so a failed one still lets this
    // reset run.
    user_abort = false;
}

}  // namespace

// Enlarged, a pattern goes on at its edges as it does inside.
TEST(Resample, LeavesNoSeamInWhatRepeats)
{
    // One wave fills exactly 24 pixels, so the right edge runs on into the left. The values stay
    // between 28 and 228, clear of the limits of a byte.
    constexpr int side = 24;
    const auto wave = [](int x, int y) {
        const double turn = 2 * std::numbers::pi / side;
        return uint32_t(std::lround(128 + 50 * std::sin(turn * x) + 50 * std::cos(turn * y)));
    };
    for (const int scale : {1, 4, 30}) {
        SCOPED_TRACE(scale);
        // With repeating edges the first row asked for is the one above the image, and each row
        // starts repeat_margin pixels to the left. The wave is defined there too, so nothing has
        // to be wrapped.
        int row = -1;
        const RowSource source = [&](std::span<uint32_t> out) {
            for (size_t i = 0; i < out.size(); ++i)
                out[i] = wave(int(i) - repeat_margin, row);
            ++row;
        };
        std::vector<std::vector<uint32_t>> rows;
        const RowSink sink = [&](std::span<const uint32_t> pixels) {
            rows.emplace_back(pixels.begin(), pixels.end());
            return false;
        };
        const int wide = side * scale;
        ASSERT_EQ(resample_rows(true, {side, side}, {wide, wide}, source, sink, false, ImageEdges::repeat), ResampleResult::done);
        // Here a source pixel recurs every scale pixels, unlike ImageEdges::end, where the last
        // pixels of both images coincide.
        for (int i = 0; i < wide; i += scale) {
            EXPECT_NEAR(int(rows[0][size_t(i)]), int(wave(i / scale, 0)), 1);
            EXPECT_NEAR(int(rows[size_t(i)][0]), int(wave(0, i / scale)), 1);
        }
        int steepest = 0, seam = 0;
        // The last step compares the final pixel with the first, at scale 4 pixel 95 with pixel 0,
        // and goes into seam; the others go into steepest. A jump at the border larger than any
        // inside would show as a seam.
        for (int i = 0; i < wide; ++i) {
            const int across = std::abs(int(rows[5][size_t((i + 1) % wide)]) - int(rows[5][size_t(i)]));
            const int down = std::abs(int(rows[size_t((i + 1) % wide)][5]) - int(rows[size_t(i)][5]));
            (i == wide - 1 ? seam : steepest) = std::max({across, down, i == wide - 1 ? seam : steepest});
        }
        EXPECT_LE(seam, steepest);
    }
}
