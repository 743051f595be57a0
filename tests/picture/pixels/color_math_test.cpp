/*
 * Checks pixel arithmetic against slow, readable versions of the same formulas. The mixing tests
 * read the next noise value from the ring in use before they call the code, because a mix draws
 * from that ring and moves its position on. The conversion tests run all 24-bit inputs through
 * plain integer functions and then pin a few fixed results, which would expose an error shared by
 * both sides. The fixture fills the noise tables before each test and resets the global switch
 * that selects scalar or four-lane arithmetic.
 */
#include "picture/pixels/color_math.h"

#include "picture/density_fixture.h"
#include "picture/pixels/mix_lanes.h"

#include <gtest/gtest.h>

#include <random>

using namespace canvora;

static int channel(uint32_t pixel, int shift) { return pixel >> shift & 0xFF; }

class ColorMath : public testing::Test {
protected:
    void SetUp() override { init_noise_tables(); }
    // A failed ASSERT leaves a test at once, possibly with four-lane mode on. Resetting it here
    // keeps that from reaching the next test.
    void TearDown() override { fast_blending = false; }
};

TEST_F(ColorMath, NoiseStaysInItsRangeAndRepeats)
{
    const uint16_t* ring = take_noise(noise_ring_size);
    const uint16_t* lanes = take_lane_noise(noise_ring_size);
    for (int i = 0; i < noise_ring_size; ++i) {
        EXPECT_TRUE(ring[i] >= 5461 && ring[i] <= 27306) << ring[i];
        // The lane ring holds the same noise cut to seven bits, so 5461 becomes 10 and 27306
        // becomes 53.
        EXPECT_EQ(lanes[i], ring[i] >> 9);
    }
    // Leaves the position three values before the end, so the next run crosses it. The caller gets
    // one plain pointer, so the values past the end must repeat the start of the ring.
    take_noise(noise_ring_size - 3);
    const uint16_t* run = take_noise(max_noise_run);
    for (int i = 0; i < max_noise_run; ++i)
        EXPECT_EQ(run[i], ring[(noise_ring_size - 3 + i) % noise_ring_size]);
}

TEST_F(ColorMath, MixFollowsItsFormulaInBothArithmetics)
{
    std::mt19937 random(1);
    for (int i = 0; i < 200000; ++i) {
        const uint32_t from = random(), to = random();
        // Two of every eight rounds force an extreme weight: i = 0 gives 0, i = 1 gives 65534 and
        // i = 9 gives 65535. Parity also picks the function below, so the forced zeros go to
        // mix_pixels and the forced full weights to mix_pixels_with_alpha.
        const uint16_t weight = i % 8 == 0 ? 0 : i % 8 == 1 ? 65534 + i / 8 % 2 : uint16_t(random());
        for (bool four_lane : {false, true}) {
            fast_blending = four_lane;
            const NoiseRing& ring = four_lane ? four_lane_noise : scalar_noise;
            // Must be read before the mix, which moves ring.used. All four channels of a pixel
            // share this one value.
            const int noise = ring.values[ring.used];
            uint32_t expected = 0;
            for (int shift = 0; shift < 32; shift += 8) {
                const int a = channel(from, shift), b = channel(to, shift), w = weight >> 1;
                const int scalar = a + (((b - a) * w + noise) >> 15);
                const int lane = std::clamp(a + ((((b - a) * 128 * w >> 16) + noise) >> 6), 0, 255);
                expected |= uint32_t(four_lane ? lane : scalar) << shift;
            }
            // Weights 65534 and 65535 both halve to 32767. The scalar sum is then (b - a) * 32768
            // - (b - a) + noise, and noise between 5461 and 27306 outweighs a difference of at
            // most 255, so the shift yields exactly b - a.
            if (weight == 0 || (weight >= 65534 && !four_lane)) {
                ASSERT_EQ(expected, weight == 0 ? from : to);
            }
            ASSERT_EQ(i % 2 ? mix_pixels_with_alpha(from, to, weight) : mix_pixels(from, to, weight),
                      i % 2 ? expected : expected & 0xFFFFFF)
                << std::hex << from << " " << to << " " << weight << (four_lane ? " four-lane" : " scalar");
        }
    }
}

TEST_F(ColorMath, MixRunEqualsSinglePixels)
{
    std::mt19937 random(2);
    for (bool four_lane : {false, true}) {
        fast_blending = four_lane;
        NoiseRing& ring = four_lane ? four_lane_noise : scalar_noise;
        for (int count : {0, 1, 7, 120, 600}) {
            std::vector<uint32_t> pixels(count), to(count), expected(count);
            std::vector<uint16_t> weights(count);
            for (int i = 0; i < count; ++i)
                pixels[i] = random(), to[i] = random(), weights[i] = uint16_t(random());
            // The single mixes advance the ring. Rewinding it afterwards lets mix_run draw the
            // same noise, and the saved end shows whether it used up just as much.
            const int start = ring.used;
            for (int i = 0; i < count; ++i)
                expected[i] = (pixels[i] & 0xFF000000) | mix_pixels(pixels[i], to[i], weights[i]);
            const int end = std::exchange(ring.used, start);
            mix_run(pixels.data(), to.data(), weights.data(), count);
            EXPECT_EQ(pixels, expected);
            EXPECT_EQ(ring.used, end);
        }
    }
}

TEST_F(ColorMath, ExtrapolationStopsAtBlackAndWhite)
{
    // Moves away from the second colour. Red would fall below 0 and green rise above 255, so both
    // stop at the limit; blue is 128 - (64 * 65535 >> 16) = 65, or 0x41.
    EXPECT_EQ(extrapolate_pixel(0x0000FF80, 0xFFFF00C0, 65535), 0x0000FF41u);
    EXPECT_EQ(extrapolate_pixel(0xFF808080, 0x00908070, 0x8000), 0x00788088u);
}

// The conversions as they are described, with whole-number divisions and branches.
static uint32_t plain_hls(uint32_t pixel)
{
    const int r = channel(pixel, 16), g = channel(pixel, 8), b = channel(pixel, 0);
    const int largest = std::max({r, g, b}), smallest = std::min({r, g, b});
    const int d = largest - smallest, sum = largest + smallest, l = (sum + 1) >> 1;
    int s = 0, h = 0;
    if (d != 0) {
        // A pure colour has sum = 255 and l = 128, so the quotient is 256 and needs the cap.
        s = std::min(255, d * 256 / (l <= 128 ? sum : 511 - sum));
        // Blue sits at 0, red at 2 * 256 / 6 = 85 and green at 170. A blue with more green than
        // red gives a negative hue, which the mask wraps to the top of the byte: -8 becomes 248.
        h = (r == largest ? 2 * d + g - b : g == largest ? 4 * d + b - r : r - g) * 256 / (6 * d) & 0xFF;
    }
    return uint32_t(h) << 24 | s << 16 | l << 8 | pixel >> 24;
}

static uint32_t plain_hls_to_rgb(uint32_t hls)
{
    const int h = channel(hls, 24), s = channel(hls, 16), l = channel(hls, 8);
    int m2 = l <= 128 ? (s + 256) * l >> 8 : s + l - (l * s >> 8), m1 = 2 * l - m2;
    const int d = m2 - m1, q = h * 6 * d / 255;
    // Clamp only after d and q are taken. For 0x55FFFF00, m2 is 256 and m1 is 254, so d is 2;
    // clamping first would make it 1.
    m2 = std::min(m2, 255);
    m1 = std::min(m1, 255);
    const auto pixel = [&](int r, int g, int b) { return (hls & 0xFF) << 24 | r << 16 | g << 8 | b; };
    if (h <= 42)
        return pixel(std::min(255, m1 + q), m1, m2);
    if (h <= 84)
        return pixel(m2, m1, std::min(255, m1 + 2 * d - q));
    if (h <= 127)
        return pixel(m2, m1 + ((h - 85) * 6 * d >> 8), m1);
    if (h <= 170)
        return pixel(std::min(255, m1 + 4 * d - q), m2, m1);
    if (h <= 212)
        return pixel(m1, m2, std::min(255, m1 - 4 * d + q));
    return pixel(m1, std::min(255, m1 + 6 * d - q), m2);
}

static uint32_t plain_hsv(uint32_t pixel)
{
    const int r = channel(pixel, 16), g = channel(pixel, 8), b = channel(pixel, 0);
    const int v = std::max({r, g, b}), d = v - std::min({r, g, b});
    const int s = d != 0 ? d * 255 / v : 0;
    int h = 0;
    // Here the offsets are added after the division, so pure green lands on 171, not on the 170 of
    // plain_hls. Black has d = 0, which also avoids dividing by v = 0.
    if (s != 0)
        h = r == v ? (g - b) * 256 / (6 * d) + 85 : g == v ? (b - r) * 256 / (6 * d) + 171 : (r - g) * 256 / (6 * d);
    return uint32_t(h & 0xFF) << 24 | s << 16 | v << 8 | pixel >> 24;
}

static uint32_t plain_hsv_to_rgb(uint32_t hsv)
{
    const int h = channel(hsv, 24), s = channel(hsv, 16), v = channel(hsv, 8);
    // e spans six hue sections, so 42 steps nearly cover c: with s = v = 255 and h = 42, red is 42
    // * 1530 >> 8 = 251.
    const int c = s * v / 255, m = v - c, e = 6 * c;
    const auto pixel = [&](int r, int g, int b) { return (hsv & 0xFF) << 24 | r << 16 | g << 8 | b; };
    if (h <= 42)
        return pixel(m + (h * e >> 8), m, v);
    if (h <= 84)
        return pixel(v, m, m + ((85 - h) * e >> 8));
    if (h <= 127)
        return pixel(v, m + ((h - 85) * e >> 8), m);
    if (h <= 170)
        return pixel(m + ((170 - h) * e >> 8), v, m);
    if (h <= 212)
        return pixel(m, v, m + ((h - 171) * e >> 8));
    return pixel(m, m + ((255 - h) * e >> 8), v);
}

TEST_F(ColorMath, ConversionsMatchTheirFormulasForEveryColor)
{
    // In packed words the lowest byte is only carried along: shift the three that count.
    for (uint32_t i = 0; i < 1 << 24; ++i) {
        // The marker bytes A5 and 5A show whether the carried byte arrives unchanged at the other
        // end of the word.
        const uint32_t pixel = i | 0xA5000000, packed = i << 8 | 0x5A;
        if (rgb_to_hls(pixel) != plain_hls(pixel) || rgb_to_hsv(pixel) != plain_hsv(pixel)
            || hls_to_rgb(packed) != plain_hls_to_rgb(packed) || hsv_to_rgb(packed) != plain_hsv_to_rgb(packed))
            FAIL() << std::hex << i;
    }
    EXPECT_EQ(rgb_to_hls(0x00FFFF00), 0x80FF8000u);
    EXPECT_EQ(rgb_to_hsv(0x7700FF00), 0xABFFFF77u);
    EXPECT_EQ(hls_to_rgb(0x55FFFF00), 0x00FFFEFEu);
}

TEST_F(ColorMath, FineColorsComeBackAndStayInsideAByte)
{
    // Hue, saturation and lightness run to 4095 here: red is a third of 4096, 1365, and gray 128 *
    // 4095 / 255 rounds to 2056. Each pair must hold in both directions.
    const struct { uint32_t pixel; HLS12 color; } cases[] = {
        {0x000000, {0, 0, 0}},          {0xFFFFFF, {0, 0, 4095}},       {0x808080, {0, 0, 2056}},
        {0xFF0000, {1365, 4095, 2048}}, {0x00FF00, {2731, 4095, 2048}}, {0x0000FF, {0, 4095, 2048}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.pixel);
        EXPECT_EQ(rgb_to_hls12(c.pixel), c.color);
        EXPECT_EQ(hls12_to_rgb(c.color), c.pixel);
    }
    EXPECT_EQ(hls12_to_rgb({2048, 1, 4095}), 0xFFFFFFu);    // red would be 256
}

TEST_F(ColorMath, DyeAddsDensities)
{
    ASSERT_TRUE(load_shipped_densities());
    // Both refused calls come after the shipped tables are loaded, so the checks below run on
    // whatever those calls left in place.
    const std::vector<uint8_t> levels(10240), too_dense(512, 0x20);
    EXPECT_FALSE(set_density_tables({}, levels));
    EXPECT_FALSE(set_density_tables(too_dense, levels));
    for (uint32_t level = 0; level < 256; ++level)
        EXPECT_EQ(level_table[density_table[level]], level);
    EXPECT_EQ(mix_pixels_dye(0xFF2040A0, 0x00123456, 0), 0x2040A0u);
    // Adding densities darkens more than a linear mix: halfway from 0xFF to 0x20 gives 0x5D, where
    // the plain average would be 0x8F.
    EXPECT_EQ(mix_pixels_dye(0xFFFFFFFF, 0x00204060, 0x8000), 0x5D819Du);
    EXPECT_EQ(dye_pixel(0x00FFFFFF, 0x00FFF000, 8192), 0xFFF000u);
    EXPECT_EQ(dye_pixel(0x00000000, 0x00000000, 0xFFFF), 0u);   // the largest sum of all
}
