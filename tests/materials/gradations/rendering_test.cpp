/*
 * Checks the arithmetic of gradations without starting the program: how colors become a ramp, how
 * a row of pixels picks places in it, and how a gradation is written as bytes and read back. The
 * fill tests use a ramp that holds its own indexes, so a filled row shows places in the ramp
 * instead of colors. Places run from 0 to 4096, and the round types are compared with a slow
 * formula worked out for each pixel.
 */
#include "foundation/basics/directions.h"
#include "foundation/basics/fixed_math.h"
#include "materials/gradations/gradation_fill.h"
#include "picture/pixels/color_math.h"

#include <gtest/gtest.h>

#include <numeric>

using namespace canvora;

static Gradation captured(std::vector<uint32_t> colors)
{
    Gradation gradation;
    gradation.kind = GradationKind::captured;
    gradation.colors = std::move(colors);
    return gradation;
}

static Gradation edited(uint32_t from, uint32_t to, RampSegment segment)
{
    Gradation gradation;
    gradation.kind = GradationKind::edited;
    gradation.points = {{0, from, 0}, {fixed_one, to, 0}};
    // One segment joins the two points, so there is one segment less than there are points.
    gradation.segments = {segment};
    return gradation;
}

// Fills with a ramp whose colors are their own numbers.
static std::vector<uint32_t> entries(const GradationFrame& frame, int y, int x, size_t count)
{
    GradationRamp ramp;
    std::iota(ramp.begin(), ramp.end(), 0);
    std::vector<uint32_t> row(count);
    fill_gradation_row(frame, y, x, row, ramp);
    return row;
}

TEST(GradationRamp, FoldsByItsOrderAndLeavesTheNoiseAlone)
{
    using enum GradationOrder;
    // Mirrored reaches 30 in the middle and is back at 10 at the end. Twice starts over in the
    // middle, so it shows 10 there and 30 at the end. The reversed orders do the same with the
    // colors turned around.
    const struct { GradationOrder order; uint32_t first, middle, last; } cases[] = {
        {forward, 10, 20, 30}, {mirrored, 10, 30, 10}, {twice, 10, 10, 30},
        {reversed, 30, 20, 10}, {reversed_mirrored, 30, 10, 30}, {reversed_twice, 30, 30, 10}};
    init_noise_tables();
    // Sets a known place in the noise, which is read again after all the ramps are built. A ramp
    // that used up noise would move it.
    set_noise_place({17, 5});
    for (const auto& c : cases) {
        Gradation gradation = captured({10, 20, 30});
        gradation.order = c.order;
        GradationRamp ramp;
        build_ramp(gradation, ramp);
        // The colors end at entry 4096, and the entries behind it repeat the last one. That is why
        // last is expected twice.
        EXPECT_EQ((std::array{ramp[0], ramp[2048], ramp[4096], ramp[8191]}),
                  (std::array{c.first, c.middle, c.last, c.last})) << int(c.order);
    }
    EXPECT_EQ(noise_place().scalar, 17);
    EXPECT_EQ(noise_place().four_lane, 5);
}

TEST(GradationRamp, EasesAndRunsThroughTheHues)
{
    // With flat ends the cubic is 3 f^2 - 2 f^3: 0.156 at a quarter.
    EXPECT_NEAR(editor_color_at(edited(0, 255, {true}), fixed_one / 4), 64, 1);
    // Without easing a quarter of 255 is 64. With it, 0.156 times 255 is 40.
    EXPECT_NEAR(editor_color_at(edited(0, 255, {false}), fixed_one / 4), 40, 1);
    // Rising from red to green passes yellow halfway, and falling goes the long way round through
    // blue. The mask drops the low bits, where rounding may differ.
    const auto halfway = [](RampBlend blend) {
        return editor_color_at(edited(0xFF0000, 0x00FF00, {true, blend}), fixed_one / 2) & 0xF0F0F0;
    };
    EXPECT_EQ(halfway(RampBlend::rising_hue), 0xF0F000u);
    EXPECT_EQ(halfway(RampBlend::falling_hue), 0x0000F0u);
}

TEST(GradationFill, LinearRunsFromEdgeToEdgeAndNeverWraps)
{
    Gradation gradation;
    // The row starts at column 9, one before the rectangle, so entry 1 is its left edge at 10 and
    // entry 102 its right edge at 111. Pixels outside keep the value of the nearer end.
    const std::vector<uint32_t> row = entries(setup_gradation_rect(gradation, {5, 10, 25, 111}, {}), 7, 9, 104);
    EXPECT_EQ(row[0], 0u);
    EXPECT_EQ(row[1], 0u);
    EXPECT_NEAR(row[102], 4096, 1);
    EXPECT_EQ(row[103], 4096u);
    for (gradation.angle = 0; gradation.angle < radians_per_turn; gradation.angle += 5003) {
        const GradationFrame frame = setup_gradation_rect(gradation, {0, 0, 90, 70}, {});
        for (const int y : {0, 90}) {
            const std::vector<uint32_t> edge = entries(frame, y, 0, 71);
            // A ramp of 4096 across 70 columns rises by about 59 a pixel, so 60 allows the
            // steepest slope. A wrap would show as a jump of thousands.
            for (size_t x = 1; x < edge.size(); ++x)
                ASSERT_NEAR(edge[x], edge[x - 1], 60) << gradation.angle;
        }
    }
}

TEST(GradationFill, RoundTypesAgreeWithTheirPlainFormulas)
{
    Gradation gradation;
    gradation.angle = 77777;
    gradation.spirality = -163000;
    for (const GradationType type : {GradationType::circular, GradationType::radial, GradationType::spiral}) {
        gradation.type = type;
        const GradationFrame frame = setup_gradation_rect(gradation, {0, 0, 200, 300}, {60, 110});
        // Rows and columns also run past the rectangle on all sides, where the reach can exceed
        // one.
        for (int y = -40; y < 240; y += 5) {
            const std::vector<uint32_t> row = entries(frame, y, -50, 400);
            for (int x = -50; x < 350; ++x) {
                const int turn = gradation_turn_angle(y - 60, x - 110) + fixed_div(gradation.angle, radians_per_turn);
                // From the center at row 60 and column 110 the farthest corner is 140 rows and 190
                // columns away. A reach of one is the distance to it.
                const Fixed reach = fixed_div(approx_distance(x - 110, y - 60), fixed_hypot(190 * fixed_one, 140 * fixed_one));
                // Radial stops at the end of the ramp, while an angle goes round: the cast to 16
                // bits drops whole turns and brings a negative sum back into range.
                const int expected = type == GradationType::radial ? std::min(reach, fixed_one)
                                   : uint16_t(turn + (type == GradationType::spiral ? fixed_mul(gradation.spirality, reach) : 0));
                ASSERT_EQ(row[size_t(x + 50)], uint32_t(expected >> 4)) << int(type) << " at " << x << ", " << y;
            }
        }
    }
    EXPECT_EQ(gradation_turn_angle(0, 9), 0);
    // A full turn is 0x10000, so 0x6000 is three eighths of it and 0xC000 below is three quarters.
    // The row difference comes first.
    EXPECT_EQ(gradation_turn_angle(9, -9), 0x6000);
    EXPECT_EQ(gradation_turn_angle(-9, 0), 0xC000);
}

TEST(GradationRecord, ComesBackAndRefusesWhatDoesNotFit)
{
    const Gradation gradation = edited(1, 2, {false, RampBlend::falling_hue, 999});
    const std::vector<uint8_t> good = write_gradation(gradation);
    ASSERT_EQ(good.size(), 24u * 2 + 24);
    EXPECT_EQ(read_gradation(good), gradation);
    const struct { size_t offset; uint8_t value; } damages[] = {{1, 4}, {5, 1}, {5, 3}, {5, 25}};
    for (const auto& damage : damages) {
        // Each case changes one byte of a fresh copy and leaves the length alone, so the refusal
        // is due to that byte.
        std::vector<uint8_t> bytes = good;
        bytes[damage.offset] = damage.value;
        EXPECT_FALSE(read_gradation(bytes)) << damage.offset;
    }
}
