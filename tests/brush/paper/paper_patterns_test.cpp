/*
 * Checks the size, the number of grays and the seamless repeat of generated paper patterns, and
 * how captured grain is faded so that its edges meet.
 */
#include "brush/paper/paper_patterns.h"

#include <gtest/gtest.h>
#include <numbers>
#include <set>

using namespace canvora;

TEST(PaperPatterns, HaveOneGrayForEachPixelOfACellAndNoSeam)
{
    constexpr double pi = std::numbers::pi;
    // Angles are rounded to whole pixel steps. A spacing of 5 at 2.2 gives steps of 3 and 4, a
    // cell of 9 + 16 = 25 pixels that repeats after 25; at pi / 4 they are 4 and 4, which gives 32
    // pixels and a side of 8. A byte limits the grays to 256.
    const struct { double spacing, angle; int side; size_t grays; } cases[] = {
        {5, 0, 5, 25}, {5, pi / 4, 8, 32}, {1, pi, 1, 1}, {5, 2.2, 25, 25}, {100, 161 * pi / 180, 142, 256},
    };
    for (const auto& c : cases) {
        const PaperGrainBytes grain = make_paper_pattern({c.spacing, c.angle, 6});
        ASSERT_EQ(grain.width, c.side);
        EXPECT_EQ(std::set(grain.bytes.begin(), grain.bytes.end()).size(), c.grays);
        const PaperGrainBytes twice = preview_paper_pattern({c.spacing, c.angle, 6}, 2 * c.side, 2 * c.side);
        for (int i = 0; i < 4 * c.side * c.side; ++i)
            ASSERT_EQ(twice.bytes[i], grain.bytes[i / twice.width % c.side * c.side + i % c.side]);
    }
}

TEST(PaperPatterns, CapturedGrainGoesOnWhereItWasCut)
{
    PaperGrainBytes ramp{100, 60, {}};
    for (int i = 0; i < 6000; ++i)
        ramp.bytes.push_back(uint8_t(i % 100 + i / 100));
    const PaperGrainBytes faded = cross_fade_grain(ramp, 16);
    EXPECT_EQ(faded.width, 84);
    EXPECT_EQ(faded.height, 44);
    // The gray is column plus row, so this is the pixel at (84, 44), the one that follows the last
    // pixel kept.
    EXPECT_EQ(faded.bytes[0], 84 + 44);
    EXPECT_EQ(cross_fade_grain(ramp, 0).bytes, ramp.bytes);
    // A border wider than half the height is cut down to 30.
    EXPECT_EQ(cross_fade_grain(ramp, 100).height, 30);
}
