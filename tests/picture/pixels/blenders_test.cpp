/*
 * Compares the fast row blenders with a slow reference that takes one pixel at a time.
 * `plain_blend` makes a weight from opacity and masks, gets the method's color from `plain_color`
 * and `plain_target`, and mixes it in. Mixing and dissolving use shared noise and random numbers,
 * so tests set these back before each run and compare how much was used as well as the pixels.
 * Further tests pin single colors, shown masks, and opaque and clear pixels. A top byte of 0 is
 * opaque in a source pixel, 0xFF clear.
 */
#include "picture/pixels/blenders.h"

#include "foundation/basics/random.h"
#include "picture/density_fixture.h"
#include "picture/pixels/mix_lanes.h"
#include "picture/undo/blend_by_alpha.h"

#include <gtest/gtest.h>

#include <random>

using namespace canvora;

static int channel(uint32_t pixel, int shift) { return pixel >> shift & 0xFF; }

// One pixel laid over another as the methods are described, without any of the tricks by
// which the blenders are fast.
static int plain_target(int method, int d, int s)
{
    // `d` is the canvas, `s` the source. The uneven divisors are part of the result: white times
    // white is 255 * 255 / 256 = 254, and in overlay 511 - 2 * d is still 1 at d = 255, so black
    // over white gives 254, not 255.
    switch (method) {
    case composite_complement: return 255 - d;
    case composite_multiply: return s * d / 256;
    case composite_screen: return 255 - (255 - s) * (255 - d) / 255;
    case composite_overlay: return d < 128 ? 2 * d * s / 255 : 255 - (511 - 2 * d) * (255 - s) / 255;
    case composite_hard_light: return s < 128 ? 2 * s * d / 255 : 255 - (511 - 2 * s) * (255 - d) / 255;
    case composite_soft_light: return s < 128 ? d - (128 - s) * d / 510 : d + (s - 128) * (255 - d) / 510;
    case composite_darken: return std::min(s, d);
    case composite_lighten: return std::max(s, d);
    default: return s;
    }
}

// The weights add up to 100 and the sum isn't divided, which is enough to compare two pixels.
static int luma(uint32_t p) { return 30 * channel(p, 16) + 59 * channel(p, 8) + 11 * channel(p, 0); }

static uint32_t plain_color(int method, uint32_t d, uint32_t s)
{
    // Takes the masked bytes from one color and the others from the second. The hue is in the top
    // byte, the saturation below it, and value or lightness in bits 8 to 15.
    const auto exchange = [](uint32_t from, uint32_t mask, uint32_t into) { return (from & mask) | (into & ~mask); };
    switch (method) {
    case composite_hls_color: return hls_to_rgb(exchange(rgb_to_hls(s), 0xFFFF0000, rgb_to_hls(d)));
    // Moves the lightness of the source up by 16 bits, into the place of the hue.
    case composite_lightness_to_hue: return hls_to_rgb((rgb_to_hls(s) & 0xFF00) << 16 | (rgb_to_hls(d) & 0xFFFFFF));
    case composite_hue: return hsv_to_rgb(exchange(rgb_to_hsv(s), 0xFF000000, rgb_to_hsv(d)));
    case composite_saturation: return hsv_to_rgb(exchange(rgb_to_hsv(s), 0x00FF0000, rgb_to_hsv(d)));
    case composite_color: return hsv_to_rgb(exchange(rgb_to_hsv(s), 0xFFFF0000, rgb_to_hsv(d)));
    case composite_luminosity: return hsv_to_rgb(exchange(rgb_to_hsv(s), 0x0000FF00, rgb_to_hsv(d)));
    }
    // The top byte stays 0 here; the caller puts that of the canvas back.
    uint32_t target = 0;
    for (int shift = 0; shift < 24; shift += 8)
        target |= plain_target(method, channel(d, shift), channel(s, shift)) << shift;
    return target;
}

static uint32_t plain_blend(const CompositeLook& look, uint32_t d, uint32_t s)
{
    // Two numbers share the formula of another: 11 is blended like 4, and 8 like 0.
    const int method = look.method == 11 ? 4 : look.method == 8 ? 0 : look.method;
    const uint32_t opacity = look.opacity;
    const int factors = look.floater_mask_on + look.mask_on;
    // A mask that is off counts as 1, so f * b holds for any combination. The source's top byte
    // tells how clear it is and is subtracted from 255, while that of the canvas counts as it
    // stands.
    const uint32_t f = !look.floater_mask_on ? 1 : look.floater_mask_inverted ? s >> 24 : 255 - (s >> 24);
    const uint32_t b = !look.mask_on ? 1 : look.mask_inverted ? 255 - (d >> 24) : d >> 24;
    const uint32_t top = d & 0xFF000000;
    // One mask value is widened to 16 bits by 257; two multiply to 65025 at most and stay as they
    // are. With one mask at 128 and opacity 0x8000, 128 * 257 = 32896 is halved to 16448. The
    // largest products still fit 32 bits.
    uint32_t weight = factors == 0 ? opacity : factors == 1 ? f * b * 257 * opacity >> 16 : f * b * opacity >> 16;
    if (method == composite_normal) {
        const bool full = opacity == 0xFFFF;
        // Full opacity with full coverage copies the color instead of mixing it. Without fast
        // blending this holds only when no mask is on.
        if (full && f * b == (factors == 0 ? 1 : factors == 1 ? 255 : 255 * 255) && (fast_blending || factors == 0))
            return top | (s & 0xFFFFFF);
        if (full)
            weight = factors == 1 ? f * b * 257 : f * b == 255 * 255 ? 0xFFFF : f * b;
        if (fast_blending) {
            // Opacity on a scale up to 257, so that 255 * 257 fills 16 bits.
            const uint32_t w8 = (opacity * 257 + 0x8000) >> 16;
            const bool coarse = factors == 2 && !full;
            // The weight has 15 bits. With two masks and less than full opacity both factors are
            // halved before they are multiplied, which leaves only 14.
            const int w = coarse         ? (f * b >> 1) * (opacity >> 1) >> 16
                          : factors == 2 ? f * b >> 1
                          : factors == 0 ? opacity >> 1
                          : full         ? f * b * 128
                                         : f * b * w8 >> 1;
            uint32_t mixed = top;
            for (int shift = 0; shift < 24; shift += 8) {
                const int a = channel(d, shift);
                // From 0 to 200 at opacity 0x7FFF without masks: w is 16383, 200 * 128 * 16383 >>
                // 16 is 6399, and (6399 + 32) >> 6 is 100. The coarse weight is half as large and
                // is shifted by one bit less.
                const int way = (channel(s, shift) - a) * 128 * w >> 16;
                mixed |= std::clamp(a + (coarse ? (way + 16) >> 5 : (way + 32) >> 6), 0, 255) << shift;
            }
            return mixed;
        }
    }
    switch (method) {
    case composite_dye: return top | mix_pixels_dye(d, s, uint16_t(weight));
    // Takes a random number for each pixel, even where the canvas stays, and the test checks the
    // state this leaves behind.
    case composite_dissolve: return (random_next() >> 12 & 0xFFFF) <= int(weight) ? top | (s & 0xFFFFFF) : d;
    case composite_difference: {
        uint32_t result = top;
        // The source is weighted before the canvas is subtracted, so equal channels don't cancel
        // out: 0x40 * 0xFFFF >> 16 is 0x3F, which leaves 1.
        for (int shift = 0; shift < 24; shift += 8)
            result |= std::abs(int(channel(s, shift) * weight >> 16) - channel(d, shift)) << shift;
        return result;
    }
    case composite_luma_pick:
        // Returning here also skips the noise that mixing would take, so the blender must not
        // count any for such a pixel.
        if (luma(s) <= luma(d))
            return d;
        break;
    case composite_saturation:
        // A gray source has no saturation to give, and the canvas stays untouched.
        if ((rgb_to_hsv(s) & 0xFF0000) == 0)
            return d;
        break;
    }
    return top | mix_pixels(d, plain_color(method, d, s), uint16_t(weight));
}

class Blenders : public testing::Test {
protected:
    void SetUp() override
    {
        init_noise_tables();
        ASSERT_TRUE(load_shipped_densities());
    }
    // The switch is global and would carry over into other tests.
    void TearDown() override { fast_blending = false; }
};

TEST_F(Blenders, EveryVariantOfEveryMethodFollowsItsFormula)
{
    std::mt19937 random(1);
    // 397 is one more than a multiple of 4, so a blender that works on groups of four has a pixel
    // left over.
    std::vector<uint32_t> canvas(397), source(397);
    for (size_t i = 0; i < canvas.size(); ++i) {
        // Pure, opaque and clear pixels as often as others.
        const auto byte = [&] { return random() % 4 == 0 ? random() % 2 * 255 : random() & 0xFF; };
        const auto pixel = [&] { return uint32_t(byte() << 24 | byte() << 16 | byte() << 8 | byte()); };
        canvas[i] = pixel();
        // Every fifth source pixel is a gray with the top byte of the canvas, which brings in the
        // case without saturation often enough.
        source[i] = i % 5 == 0 ? (canvas[i] & 0xFF000000) | (i & 0xFF) * 0x010101 : pixel();
    }
    for (int method = 0; method <= 24; ++method) {
        if (method == 7 || method == 10 || method == 16 || method == 20)
            continue;
        // 0xFFFE is the highest value that still misses the way for full opacity.
        for (uint16_t opacity : {1, 255, 0x7FFF, 0xC0DE, 0xFFFE, 0xFFFF}) {
            // Bits 0 to 3 switch the mask settings and bit 4 fast blending.
            for (int variant = 0; variant < 32; ++variant) {
                const CompositeLook look{int16_t(method), opacity, bool(variant & 1), bool(variant & 2),
                                         bool(variant & 4), bool(variant & 8)};
                fast_blending = variant & 16;
                SCOPED_TRACE(testing::Message() << "method " << method << " opacity " << opacity << " variant " << variant);
                set_random_state(method * 100 + variant);
                const int scalar_start = scalar_noise.used, lane_start = four_lane_noise.used;
                std::vector<uint32_t> expected = canvas;
                for (size_t i = 0; i < canvas.size(); ++i)
                    expected[i] = plain_blend(look, canvas[i], source[i]);
                // The reference ran first and shows where noise and random numbers must end. The
                // places are then set back, so that the blender starts from the same noise.
                const int scalar_end = std::exchange(scalar_noise.used, scalar_start);
                const int lane_end = std::exchange(four_lane_noise.used, lane_start);
                const int32_t random_end = random_seed();

                // A failed ASSERT leaves only this lambda. The calls are wrapped in
                // ASSERT_NO_FATAL_FAILURE so that the test ends as well.
                const auto check = [&](const std::vector<uint32_t>& row) {
                    ASSERT_EQ(row, expected);
                    // What is drawn next depends on how much noise this took.
                    ASSERT_EQ(scalar_noise.used, scalar_end);
                    ASSERT_EQ(four_lane_noise.used, lane_end);
                    ASSERT_EQ(random_seed(), random_end);
                };
                const RowBlender blend = select_composite_method(look);
                std::vector<uint32_t> row = canvas, apart(canvas.size());
                set_random_state(method * 100 + variant);
                blend(row.data(), source.data(), int(row.size()));
                ASSERT_NO_FATAL_FAILURE(check(row));
                scalar_noise.used = scalar_start;
                four_lane_noise.used = lane_start;
                set_random_state(method * 100 + variant);
                // The form with a separate target has to give the same as blending in place, from
                // the same noise.
                blend(apart.data(), canvas.data(), source.data(), int(row.size()));
                ASSERT_NO_FATAL_FAILURE(check(apart));
            }
        }
    }
}

TEST_F(Blenders, KnownColors)
{
    // These results are written out and don't pass through the reference, so a mistake made in
    // both would show here. Numbers that stand for no method, inside or beyond the table, give the
    // plain source color.
    const struct { const char* what; int method; uint32_t canvas, source, expected; } cases[] = {
        {"white on white is not white", composite_multiply, 0xFFFFFF, 0xFFFFFF, 0xFEFEFE},
        {"black leaves the canvas", composite_screen, 0x123456, 0x000000, 0x123456},
        {"light canvas under black", composite_overlay, 0x80FF10, 0x000000, 0x00FE00},
        {"white over black", composite_hard_light, 0x000000, 0xFFFFFF, 0xFEFEFE},
        {"equal colors", composite_difference, 0x405060, 0x405060, 0x010101},
        {"equal luma", composite_luma_pick, 0x80808080, 0x808080, 0x80808080},
        {"gray turns blue", composite_saturation, 0x808080, 0xFF0000, 0x000080},
        {"gray has no saturation to give", composite_saturation, 0xFF1234, 0x808080, 0xFF1234},
        {"a gray has the hue of blue", composite_hue, 0x504050, 0x505050, 0x404050},
        {"mid gray is a hue", composite_lightness_to_hue, 0xC04040, 0x808080, 0xBFC040},
        {"white stays nearly white", composite_hls_color, 0xFFFFFF, 0xFF0000, 0xFFFEFE},
        {"value of the source", composite_luminosity, 0x808080, 0x30C020, 0xC0C0C0},
        {"method without a name", 7, 0x111111, 0xABCDEF, 0xABCDEF},
        {"method beyond the table", 63, 0x111111, 0xABCDEF, 0xABCDEF},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        uint32_t pixel = c.canvas;
        select_shape_composite(c.method, 0xFFFF)(&pixel, &c.source, 1);
        EXPECT_EQ(pixel, c.expected) << std::hex << pixel;
    }
}

TEST_F(Blenders, OpacityZeroAndShownMasksComeFirst)
{
    const uint32_t source[] = {0x00FFFFFF, 0x80FFFFFF, 0xFF000000};
    std::vector<uint32_t> row(3, 0x33204060);
    // Opacity 0 wins even over a shown mask, and the row stays as it was.
    select_composite_method({.method = composite_difference, .opacity = 0, .show_mask = true})(row.data(), source, 3);
    select_shape_composite(composite_difference, 0)(row.data(), source, 3);
    EXPECT_EQ(row, std::vector<uint32_t>(3, 0x33204060));
    select_composite_method({.method = composite_difference, .show_mask = true})(row.data(), source, 3);
    // A shown mask paints the source's top byte as gray, whatever its colors and the method. The
    // canvas keeps its own top byte.
    EXPECT_EQ(row, (std::vector<uint32_t>{0x33000000, 0x33808080, 0x33FFFFFF}));

    row.assign(3, 0x33204060);
    // Neither the lower opacity nor the mask of the canvas weakens a shown mask.
    select_composite_method({.opacity = 0xFFFE, .mask_on = true, .show_mask = true})(row.data(), source, 3);
    EXPECT_EQ(row, (std::vector<uint32_t>{0x33000000, 0x33808080, 0x33FFFFFF}));
}

TEST_F(Blenders, OpaqueAndClearPixelsAreExact)
{
    std::vector<uint32_t> opaque, clear, beneath;
    // The high byte of `pair` is the source gray and the low byte the canvas gray, so all 65536
    // combinations occur.
    for (uint32_t pair = 0; pair < 0x10000; ++pair) {
        opaque.push_back((pair >> 8) * 0x010101);
        clear.push_back(opaque.back() | 0xFF000000);
        beneath.push_back((pair & 255) * 0x010101 | 0xFF000000);
    }
    for (int variant = 0; variant < 4; ++variant) {
        SCOPED_TRACE(variant);
        fast_blending = variant & 1;
        // The canvas has a top byte of 0xFF throughout, so its mask lets everything through when
        // it is on.
        const RowBlender blend = select_composite_method({.floater_mask_on = true, .mask_on = bool(variant & 2)});
        std::vector<uint32_t> row = beneath;
        blend(row.data(), clear.data(), int(row.size()));
        EXPECT_TRUE(row == beneath);
        blend(row.data(), opaque.data(), int(row.size()));
        EXPECT_TRUE(row == clear);          // the source's colors under the old top bytes
        row = beneath;
        // Unlike the blenders, this replaces the top byte too, so the row equals the source
        // completely.
        blend_row_by_alpha(row.data(), opaque.data(), int(row.size()), AlphaOf::source);
        EXPECT_TRUE(row == opaque);
    }
}

// Runs of only opaque and clear pixels take a shorter way than those with one in between.
TEST(SolidRuns, GiveTheSamePixelsAndUseAsMuchNoiseAsOthers)
{
    // This test has no fixture and prepares the noise tables itself.
    init_noise_tables();
    for (int variant = 0; variant < 4; ++variant) {
        SCOPED_TRACE(variant);
        fast_blending = variant & 1;
        const RowBlender blend = select_composite_method({.floater_mask_on = true, .floater_mask_inverted = variant > 1});
        std::mt19937 random(1);
        std::vector<uint32_t> source(101), solid(101);
        for (size_t i = 0; i < source.size(); ++i) {
            // The top byte is either 0 or 0xFF, so nothing in the row is partly clear.
            source[i] = uint32_t(random() & 0xFFFFFF) | (random() % 2 ? 0xFF000000 : 0);
            solid[i] = uint32_t(random());
        }
        std::vector<uint32_t> mixed = solid;
        set_noise_place({});
        blend(solid.data(), source.data(), 101);
        const int noise_used = noise_place().scalar;

        // One partly clear pixel is enough to send the row the longer way.
        source[0] = 0x80000000;
        set_noise_place({});
        blend(mixed.data(), source.data(), 101);
        // That pixel had a different source, so only the other 100 are compared.
        mixed[0] = solid[0];
        EXPECT_EQ(solid, mixed);
        EXPECT_EQ(noise_place().scalar, noise_used);
    }
}
