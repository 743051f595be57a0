#include "brush/dabs/captured_dab.h"
#include "brush/dabs/dab_set.h"
#include "brush/dabs/dab_shape.h"
#include "brush/messages.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <numeric>

using namespace canvora;

namespace {

Fixed fixed(double value) { return Fixed(std::lround(value * fixed_one)); }

// As a plain map of bytes. Checks what every reader of masks relies on.
std::vector<int> unpack(const DabMask& mask)
{
    std::vector<int> map(size_t(mask.height) * mask.width);
    EXPECT_EQ(mask.first_runs.size(), size_t(mask.height) + 1);
    EXPECT_EQ(mask.first_runs.back(), mask.runs.size());
    size_t covered = 0;
    for (int row = 0; row < mask.height; ++row) {
        for (uint32_t i = mask.first_runs[size_t(row)]; i < mask.first_runs[size_t(row) + 1]; ++i) {
            const DabRun& run = mask.runs[i];
            EXPECT_EQ(run.row, row);
            EXPECT_EQ(run.coverage, covered);
            EXPECT_TRUE(run.column >= 0 && run.length > 0 && run.column + run.length <= mask.width);
            for (int x = 0; x < run.length; ++x) {
                EXPECT_NE(mask.coverage[covered], 0);
                map[size_t(row) * mask.width + run.column + x] = mask.coverage[covered++];
            }
        }
    }
    EXPECT_EQ(mask.coverage.size(), covered + run_slack);
    return map;
}

// Coverage as it is meant, from the distance in radii.
double meant(int profile, double t, double radius)
{
    if (t >= 1)
        return 0;
    switch (profile) {
    case 1: return (1 - t) * (1 - t);
    case 2: return 2 * t * t * t - 3 * t * t + 1;
    case 3: return 1 - t;
    case 4: return 1 - t * t;
    default: return std::clamp((1 - t) * radius, 0.0, 1.0);
    }
}

struct DabSets : testing::Test {
    Messages messages;
    ~DabSets() override
    {
        dab_set = {};
        current_brush = {};
    }
};

}  // namespace

TEST(DabMask, FollowsItsTipProfileWhereverItsCenterLies)
{
    const struct { double radius, angle, squeeze, x, y; } shapes[] = {
        {0.7, 0, 1, 0, 0}, {1.5, 0, 1, 0.375, 0.875}, {6, 0, 1, 0.25, 0.5}, {40, 1, 1, 0, 0},
        {12, 0, 0.5, 0.5, 0}, {25, 0.7, 0.2, 0, 0}, {25, 2.5, 0.4, 0.5, 0.5},
    };
    for (const auto& s : shapes) {
        for (int profile : {1, 2, 3, 4, 6}) {
            SCOPED_TRACE(testing::Message() << "radius " << s.radius << ", " << s.squeeze << ", profile " << profile);
            const BrushDabSettings settings{.squeeze = fixed(s.squeeze), .tip_profile = int16_t(profile)};
            const DabMask mask = render_dab_bitmap(settings, fixed(s.radius), fixed(s.angle), fixed(s.x), fixed(s.y));
            const std::vector<int> map = unpack(mask);
            for (int row = 0; row < mask.height; ++row) {
                for (int column = 0; column < mask.width; ++column) {
                    const double x = (column - mask.origin_column - s.x) / s.radius;
                    const double y = (row - mask.origin_row - s.y) / s.radius;
                    const double u = std::cos(s.angle) * x - std::sin(s.angle) * y;
                    const double w = (std::sin(s.angle) * x + std::cos(s.angle) * y) / s.squeeze;
                    const double expected = 255 * meant(profile, std::hypot(u, w), s.radius);
                    // The edge of one pixel falls 255 in a pixel, and distances are good to 1/5,000.
                    ASSERT_NEAR(map[size_t(row) * mask.width + column], expected, 2 + s.radius * 255 / 5000)
                        << column << ", " << row;
                }
            }
        }
    }
}

// Recorded strokes rely on every last bit: flat methods paint wherever there is any coverage.
TEST(DabMask, IsRoundedTheSameWayForEver)
{
    const struct { int16_t profile; std::vector<int> from_center; } cases[] = {
        {1, {255, 143, 63, 15, 0}}, {2, {255, 215, 127, 39, 0}}, {3, {255, 191, 127, 63, 0}},
        {4, {255, 239, 191, 111, 0}}, {5, {65, 65, 255, 222, 0}}, {6, {255, 255, 255, 255, 0}},
    };
    for (const auto& c : cases) {
        const DabMask mask = render_dab_bitmap({.tip_profile = c.profile}, fixed(4), 0, 0, 0);
        const std::vector<int> map = unpack(mask);
        const auto center = map.begin() + mask.origin_row * mask.width + mask.origin_column;
        EXPECT_EQ(std::vector<int>(center, center + 5), c.from_center) << c.profile;
    }
}

TEST(DabMask, OfTheThinnestBrushSlipsBetweenNoTwoRows)
{
    const struct { const char* what; BrushDabSettings settings; double radius; } cases[] = {
        {"small and round", {.tip_profile = 4}, 0.2},
        {"flat and small", {.squeeze = fixed(0.2), .tip_profile = 6}, 1},
        {"a line", {.squeeze = fixed(0.01), .tip_profile = 6}, 9},
    };
    for (const auto& c : cases) {
        for (double y = 0; y < 1; y += 0.125) {
            const std::vector<int> map = unpack(render_dab_bitmap(c.settings, fixed(c.radius), 0, 0, fixed(y)));
            EXPECT_GT(*std::ranges::max_element(map), 0) << c.what << ", " << y;
        }
    }
}

// Watercolor tells its edge by the lowest bit.
TEST(DabMask, OfTheWetProfileHasASoftEdgeAroundAStrongRim)
{
    const DabMask mask = render_dab_bitmap({.tip_profile = 5}, fixed(20), 0, 0, 0);
    const std::vector<int> map = unpack(mask);
    const int* row = &map[size_t(mask.origin_row) * mask.width + mask.origin_column];
    EXPECT_EQ(row[0], 65) << "a quarter inside";
    EXPECT_EQ(row[18], 255) << "the rim";
    EXPECT_EQ(row[19] % 2, 0);
    EXPECT_TRUE(row[19] > 100 && row[19] < 255);
    for (int x = 0; x < 19; ++x)
        EXPECT_EQ(row[x] % 2, 1) << x;
}

TEST_F(DabSets, KeepTheLinesOfALargeCaptureInASmallDab)
{
    captured_dab = {64, 64, std::vector<uint8_t>(64 * 64)};
    for (int y = 0; y < 64; ++y)
        for (int x = 3; x < 64; x += 8)
            captured_dab.data[size_t(y * 64 + x)] = 255;
    const DabMask mask = render_dab_bitmap({.flags = dab_is_captured}, fixed(4), 0, 0, 0);
    const std::vector<int> map = unpack(mask);
    for (int column = -3; column <= 3; ++column)    // each covers one line, an eighth of its width
        EXPECT_NEAR(map[size_t(mask.origin_row) * mask.width + mask.origin_column + column], 32, 12) << column;
}

TEST_F(DabSets, ShrinkALargeCaptureToItsWholeArea)
{
    captured_dab = {300, 300, std::vector<uint8_t>(300 * 300, 255)};
    const struct { double radius, squeeze, angle, phase; } cases[] = {
        {4, 1, 0, 0}, {7.3, 1, 0, 0.5}, {12, 0.5, 0.6, 0.25}, {30, 0.3, 2, 0}, {3, 0.4, 1, 0.75}};
    for (const auto& c : cases) {
        const BrushDabSettings settings = {.flags = dab_is_captured, .squeeze = fixed(c.squeeze)};
        const std::vector<int> map = unpack(render_dab_bitmap(settings, fixed(c.radius), fixed(c.angle), fixed(c.phase), 0));
        const double area = 4 * c.radius * c.radius * c.squeeze;
        EXPECT_NEAR(std::accumulate(map.begin(), map.end(), 0) / 255.0, area, area / 25) << c.radius;
    }
}

TEST_F(DabSets, HaveANibForEachSizeAndAngle)
{
    constexpr double pi = std::numbers::pi;
    const struct {
        const char* what;
        double min, max, step, range, angle_step;
        int sizes, angles;
    } cases[] = {
        {"doubling", 2, 8, 2, 0, 0, 3, 1},
        {"one size", 5, 5, 1.1, 0, 0, 1, 1},
        {"closer than a step", 9.9, 10.1, 2, 0, 0, 1, 1},
        {"a step that leads nowhere", 2, 8, 1, 0, 0, 1, 1},
        {"a step backwards", 2, 8, 0.5, 0, 0, 1, 1},
        {"the finest angles", 2, 2, 2, pi, 0, 1, 91},
        {"four angles", 2, 4, 2, pi, pi / 3, 2, 4},
        {"less than half an angle", 2, 2, 2, 0.1, 1, 1, 1},
        {"upside down", 8, 2, 2, 0, 0, 1, 1},
        {"no size at all", 0, 0, 0, 0, 0, 1, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        current_brush.dab = {.min_size = fixed(c.min), .max_size = fixed(c.max), .size_step = fixed(c.step),
                             .angle_range = fixed(c.range), .angle_step = fixed(c.angle_step)};
        ASSERT_TRUE(build_dab_set(current_brush.dab));
        EXPECT_EQ(dab_set.size_steps, c.sizes);
        EXPECT_EQ(dab_set.angle_steps, c.angles);
        EXPECT_EQ(dab_set.nibs.size(), size_t(c.sizes * c.angles));
        EXPECT_FALSE(dab_set_is_stale());
        for (const Nib& nib : dab_set.nibs)
            EXPECT_EQ(nib.masks.size(), size_t(nib.phases * nib.phases));
        EXPECT_NEAR(dab_set.nibs[size_t(c.sizes) - 1].size, c.sizes > 1 ? fixed(c.max) : dab_set.nibs[0].size, 8);
    }
}

TEST_F(DabSets, ThatWouldTakeAllMemoryOrMinutesAreRefused)
{
    const struct { const char* what; BrushDabSettings settings; } cases[] = {
        {"a million small nibs",
         {.min_size = 0x100, .max_size = fixed(1.9), .size_step = fixed(1.001), .angle_range = fixed(40)}},
        {"huge ones at every angle", {.min_size = INT32_MAX, .max_size = INT32_MAX, .angle_range = fixed(3)}},
        {"huge ones in every size", {.min_size = fixed(2000), .max_size = INT32_MAX, .size_step = fixed(1.001)}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        ASSERT_TRUE(build_dab_set(current_brush.dab));
        Messages::told.clear();
        EXPECT_FALSE(build_dab_set(c.settings));
        EXPECT_EQ(Messages::told.size(), 1u);
        EXPECT_TRUE(dab_set_is_stale());
    }
    BrushDabSettings pixel = cases[1].settings;
    pixel.flags = dab_is_pixel;
    EXPECT_TRUE(build_dab_set(pixel)) << "a single pixel is small in any size";
}

TEST(DabPreview, ShowsTheMiddleOfADabOfAnySize)
{
    for (const auto& [size, corner] : {std::pair{fixed(2), 0xFFFFFFFF}, {fixed(50), 0u}, {fixed(-9), 0xFFFFFFFF}}) {
        std::vector<uint32_t> pixels(9 * 7);
        render_dab_preview({.tip_profile = 6}, size, 0, pixels, 9, 7);
        EXPECT_EQ(pixels[3 * 9 + 4] == 0, size > 0) << size;
        EXPECT_EQ(pixels.back(), corner) << size;
    }
}

TEST_F(DabSets, PlaceSmallDabsMoreFinely)
{
    for (const auto& [size, phases] :
         {std::pair{0x1FFFF, 8}, {0x20000, 4}, {0x9FFFF, 4}, {0xA0000, 2}, {30 * fixed_one, 1}}) {
        ASSERT_TRUE(build_dab_set({.min_size = size, .max_size = size}));
        EXPECT_EQ(dab_set.nibs[0].phases, phases) << size;
    }
}

TEST_F(DabSets, AreStaleWhenTheShapeChanges)
{
    ASSERT_TRUE(build_dab_set(current_brush.dab));
    current_brush.dab.controls_options = {1, 2};
    EXPECT_FALSE(dab_set_is_stale()) << "no matter of shape";
    current_brush.dab.tip_profile = 3;
    EXPECT_TRUE(dab_set_is_stale());
}

TEST_F(DabSets, StayWhenTheBrushHasNoDabToBuild)
{
    ASSERT_TRUE(build_dab_set(current_brush.dab));
    captured_dab = {};
    current_brush.dab.flags = dab_is_captured;
    EXPECT_FALSE(build_dab_set(current_brush.dab));
    EXPECT_TRUE(dab_set_is_stale());
    EXPECT_FALSE(dab_set.nibs.empty());
    EXPECT_EQ(Messages::told.size(), 1u);
    current_brush.dab.flags = dab_is_pixel;
    ASSERT_TRUE(build_dab_set(current_brush.dab));
    EXPECT_EQ(unpack(dab_set.nibs[0].masks[0]), std::vector<int>{255});
}
