/*
 * Recomputes blurs, sharpening and sampled effects with plain loops and requires the played script
 * to give the same pixels, mostly to the exact value. The expected colors come from noise_at,
 * which can be asked again for any original pixel after the document has changed, or from an
 * untouched second picture. Footprint shapes are checked first, because the averages rely on
 * build_footprint for their own expected values. Rounding is part of what is compared, so the
 * integer divisions here must stay in their present order.
 */
#include "color/effects/noisy_picture.h"
#include "color/filters/footprint.h"
#include "foundation/basics/fixed_math.h"
#include "picture/compositing/sampling.h"
#include "picture/pixels/color_math.h"
#include "selection/state/selection_changes.h"

#include <cmath>

// The fast filters against their formulas, written out pixel by pixel.

using namespace canvora;

namespace {

struct Filters : NoisyPicture {
    // Repeats the border pixels outward, and holds only for documents of the default 250 by 130.
    static uint32_t edged(int x, int y) { return noise_at(std::clamp(x, 0, width - 1), std::clamp(y, 0, height - 1)); }

    // Asks for the channels by index, 2 for red down to 0 for blue. The values must lie in 0 to
    // 255, or they spill into the next channel.
    template <class ChannelOf> static uint32_t color_of(ChannelOf value)
    {
        return uint32_t(value(2) << 16 | value(1) << 8 | value(0));
    }

    // The samples carry four extra bits, and the mean is rounded twice. For 1600 and 1625 the sum
    // 3225 gives (3225 + 1) / 2 = 1613, then (1613 + 8) >> 4 = 101.
    static uint32_t mean_of(const Picture& picture, const std::vector<FixedPoint>& points)
    {
        int sums[3] = {};
        for (const FixedPoint point : points) {
            const FinePixel sample = sample_picture_bilinear_fine(picture, point.x, point.y);
            for (size_t i = 0; i < 3; ++i)
                sums[i] += sample[i];
        }
        const int count = int(points.size());
        return color_of([&](int i) { return ((sums[i] + count / 2) / count + 8) >> 4; });
    }
};

}  // namespace

// A span is a row with its first and last column, both included. Radius 1 gives a cross of 1 + 3 +
// 1 pixels.
TEST(Footprint, IsADiscOrAnEllipse)
{
    using Spans = std::vector<KernelSpan>;
    EXPECT_EQ(build_footprint(0.5f, 0, 1).spans, (Spans{{0, -1, 0}}));
    EXPECT_EQ(build_footprint(1, 0, 1).spans, (Spans{{-1, 0, 0}, {0, -1, 1}, {1, 0, 0}}));
    // The spans run from row -3 down, so index 2 is row -1. It reaches from -3 to 2 and isn't
    // symmetric.
    EXPECT_EQ(build_footprint(3, 0, 1).spans[2], (KernelSpan{-1, -3, 2}));
    EXPECT_EQ(build_footprint(10, 0, 0.1f).spans, (Spans{{-1, 0, 0}, {0, -10, 10}, {1, 0, 0}}));
    // The first span is the topmost row, so a start right of column 4 means that the ellipse leans
    // to the right going up.
    EXPECT_GT(build_footprint(10, 0.8f, 0.1f).spans.front().first, 4) << "rises to the right";
}

TEST_F(Filters, AverageUnderTheFootprint)
{
    // Radius 150 is expected to act like 100, the limit. That disc has about 31,400 pixels, so
    // only every 41st position is tested; 41 shares no factor with the width of 250, so the
    // columns still vary.
    const struct { const char* line; Footprint footprint; int step; } cases[] = {
        {"soften radius 3", build_footprint(3, 0, 1), 1},
        {"soften radius 150", build_footprint(100, 0, 1), 41},
        {"motion_blur radius 20 angle 2 thinness 0.05", build_footprint(20, 2, 0.05f), 1},
    };
    for (const auto& c : cases) {
        new_noisy_document();
        ASSERT_TRUE(play(c.line));
        for (int at = 0; at < width * height; at += c.step) {
            const int x = at % width, y = at / width, count = c.footprint.pixel_count;
            int sums[3] = {};
            for (const KernelSpan& span : c.footprint.spans) {
                for (int dx = span.first; dx <= span.last; ++dx) {
                    const uint32_t color = edged(x + dx, y + span.row);
                    for (int i = 0; i < 3; ++i)
                        sums[i] += channel(color, i);
                }
            }
            // Adding half the count before dividing rounds to the nearest value.
            ASSERT_EQ(pixel(x, y), color_of([&](int i) { return (sums[i] + count / 2) / count; }))
                << c.line << ": " << x << ", " << y;
        }
    }
}

TEST_F(Filters, SharpenLightnessAndLeaveFlatColorsAlone)
{
    // A flat color equals its own average, so sharpening adds nothing, highpass gives middle gray,
    // and even the widest blurs must keep white at full.
    EXPECT_EQ(result_of(0x3C8F17, "sharpen radius 3 highlight 1 shadow 1"), 0x3C8F17u);
    EXPECT_EQ(result_of(0x202020, "highpass radius 3"), 0x808080u);
    EXPECT_EQ(result_of(0xFFFFFF, "soften radius 100\nvariable_blur_concentration maximum 100 minimum 100 using 1"), 0xFFFFFFu);
    new_picture_of([](int x, int) { return x < 120 ? 0x646464u : 0x969696u; });
    ASSERT_TRUE(play("sharpen radius 1 highlight 0 shadow 0.5"));
    // The footprint of radius 1 has 5 pixels, so the average here is (4 * 100 + 150) / 5 = 110.
    // Half of the difference of -10 takes 100 to 95, or 0x5F. On the other side 150 lies above its
    // average of 140, and highlight 0 leaves it alone.
    EXPECT_EQ(pixel(119, 60), 0x5F5F5Fu) << "100 lies 10 below its average";
    EXPECT_EQ(pixel(120, 60), 0x969696u);
}

TEST_F(Filters, SuperSoftenByRowsThenColumns)
{
    for (const bool wrap : {false, true}) {
        new_noisy_document();
        std::vector<uint32_t> expected = pixels();
        // Adding the size once is enough to wrap, because d never goes beyond 14.
        const auto place = [&](int at, int size) { return wrap ? (at + size) % size : std::clamp(at, 0, size - 1); };
        for (int pass = 0; pass < 4; ++pass) {
            // A pass reads only the finished result of the pass before, so the copy is needed.
            // Even passes go along the rows, odd ones along the columns.
            const std::vector<uint32_t> in = expected;
            for (int at = 0; at < width * height; ++at) {
                expected[size_t(at)] = color_of([&](int i) {
                    int sum = 0;
                    for (int d = -14; d <= 14; ++d)
                        sum += channel(in[size_t(place(at / width + pass % 2 * d, height) * width +
                                                 place(at % width + !(pass % 2) * d, width))], i);
                    // Cut, not rounded, in all four passes. Swapping or merging passes would
                    // change the lowest bits.
                    return sum / 29;
                });
            }
        }
        ASSERT_TRUE(play(std::string("super_soften radius 20.9 wraps ") + (wrap ? "1" : "0")));
        expect_colors([&](int x, int y) { return expected[size_t(y * width + x)]; });
    }
    // With the mask mode off, the blur has to change x = 125, ten pixels beyond the rectangle's
    // right edge.
    new_noisy_document();
    ASSERT_TRUE(play("rectangle_selection top 40 left 60 bottom 100 right 115 style 0"));
    set_frisket_draw_mode(MaskMode::off);
    expect_one_step([] { EXPECT_TRUE(play("super_soften radius 10 wraps 0")); });
    EXPECT_NE(pixel(125, 70), noise_at(125, 70)) << "reaches into the next tile";
}

// The radius follows the pixel's own darkness: white gets 0.2 and so keeps its color, black gets
// 0.2 + 8.8 * 255 / 256, about 8.97. That stays below 9, so the loops of 9 in both directions
// reach far enough.
TEST_F(Filters, BlurByDepthWithARoundFalloff)
{
    new_noisy_document().tiling.on = true;
    ASSERT_TRUE(play("variable_blur_concentration maximum 9 minimum 0.2 using 3"));
    for (int at = 0; at < width * height; at += 7) {
        const int x = at % width, y = at / width;
        const uint32_t own = noise_at(x, y);
        const double radius = 0.2 +
                              8.8 * (255 - (30 * channel(own, 2) + 59 * channel(own, 1) + 11 * channel(own, 0)) / 100) / 256;
        double sum = 0, total = 0;
        for (int dy = -9; dy <= 9; ++dy) {
            for (int dx = -9; dx <= 9; ++dx) {
                // The weight falls smoothly from 1 at the center over 0.5 at half the radius to 0
                // at its end.
                const double d = std::min(std::hypot(dx, dy) / radius, 1.0), weight = 2 * d * d * d - 3 * d * d + 1;
                // With tiling on, columns wrap around, while rows still repeat the border.
                sum += weight * channel(edged((x + dx + width) % width, y + dy), 2);
                total += weight;
            }
        }
        ASSERT_NEAR(channel(pixel(x, y), 2), sum / total, 0.6) << x << ", " << y;
    }
}

TEST_F(Filters, SampleAsTheSamplerDoes)
{
    for (const bool variant : {false, true}) {
        fast_blending = variant;
        // Kept as the untouched source for the expected samples. The effects work on a second,
        // identical picture, made anew for each of them.
        Picture& original = new_picture_of(noise_at, 370, 250);
        original.tiling = {variant, TilingMode::shifted_rows, 31};

        new_picture_of(noise_at, 370, 250).tiling = original.tiling;
        ASSERT_TRUE(play("path_blur bias 0.5 size 24\nhex_data 0000000000000000 00054000FFFD2000 0001100000070000"));
        expect_colors([&](int x, int y) {
            // Bias 0.5 puts the middle point on the pixel itself, so the first one lies 5.25
            // pixels to the left and 2.875 below. The third is given from the first as well.
            const Fixed h = x * fixed_one - 0x54000, v = y * fixed_one + 0x2E000;
            return mean_of(original, {{h, v}, {x * fixed_one, y * fixed_one}, {h + 0x11000, v + 0x70000}});
        });

        new_picture_of(noise_at, 370, 250).tiling = original.tiling;
        ASSERT_TRUE(play("zoom_blur amount 0.5 in 0 cen_x 0.25 cen_y 0.5"));
        expect_colors([&](int x, int y) {
            // The center is a quarter of 370 across and half of 250 down, so dx and dy lead from
            // it to the pixel.
            const Fixed dx = x * fixed_one - 370 * 0x4000, dy = (y - 125) * fixed_one;      // it ends at twice the distance
            // One sample per pixel of distance, within 2 and 120. At a distance of 10 there are 10
            // samples, and the last stops one step short of the end.
            const int count = std::clamp((fixed_hypot(dx, dy) + 0x8000) >> 16, 2, 120);
            std::vector<FixedPoint> points;
            for (int i = 0; i < count; ++i)
                points.push_back({x * fixed_one + i * (dx / count), y * fixed_one + i * (dy / count)});
            return mean_of(original, points);
        });
    }
}
