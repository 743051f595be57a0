#include "selection/fills/seed_fill.h"

#include <gtest/gtest.h>

#include <random>

namespace canvora {

static bool is_marked(const MarkedRegion& region, int x, int y)
{
    return marked_bits(region, x / tile_side, y) >> x % tile_side & 1;
}

TEST(SeedFill, MarksExactlyWhatHangsTogetherInsideTheLimit)
{
    constexpr int height = 250, width = 370;
    std::mt19937 random(5);
    for (const unsigned percent_open : {55, 62, 70, 97, 100}) {
        SCOPED_TRACE(percent_open);
        std::vector<uint8_t> open(height * width);
        for (uint8_t& pixel : open)
            pixel = random() % 100 < percent_open;
        const Point seed = {119, 120};
        open[seed.v * width + seed.h] = 1;
        const Rect limit = percent_open % 2 ? Rect{7, 33, 241, 300} : Rect{0, 0, height, width};

        std::vector<uint8_t> expected(open.size());
        Rect bounds;
        for (std::vector<Point> pending = {seed}; !pending.empty();) {
            const auto [v, h] = pending.back();
            pending.pop_back();
            if (!mtb_point_in_rect({v, h}, limit) || !open[v * width + h] || std::exchange(expected[v * width + h], 1))
                continue;
            mtb_union_rect(bounds, make_rect(v, h, v + 1, h + 1), bounds);
            pending.insert(pending.end(), {{int16_t(v - 1), h}, {int16_t(v + 1), h}, {v, int16_t(h - 1)}, {v, int16_t(h + 1)}});
        }

        MarkedRegion region(height, width);
        const auto test = [&](int y, int x, std::span<uint8_t> inside) {
            std::copy_n(&open[y * width + x], inside.size(), inside.begin());
        };
        EXPECT_TRUE(seed_fill(region, seed, limit, test, [] { return false; }));
        EXPECT_EQ(region.bounds, bounds);
        for (int i = 0; i < height * width; ++i)
            ASSERT_EQ(is_marked(region, i % width, i / width), expected[i]) << i % width << ", " << i / width;
    }
}

TEST(SeedFill, TestsOnlyTheTilesThatItReachesAndCanBeStopped)
{
    int tested = 0;
    MarkedRegion small(4000, 4000), large(4000, 4000);
    const Rect all = {0, 0, 4000, 4000};
    const auto one_row = [&](int y, int x, std::span<uint8_t> inside) {
        tested += int(inside.size());
        for (uint8_t& pixel : inside)
            pixel = y == 50 && std::abs(x++ - 50) < 5;
    };
    EXPECT_TRUE(seed_fill(small, {50, 50}, all, one_row, [] { return false; }));
    EXPECT_EQ(small.bounds, (Rect{50, 46, 51, 55}));
    EXPECT_EQ(tested, tile_pixels);

    EXPECT_FALSE(seed_fill(large, {50, 50}, all, [](int, int, std::span<uint8_t> inside) { std::ranges::fill(inside, 1); },
                           [] { return true; }));
    EXPECT_TRUE(is_marked(large, 50, 50));
    EXPECT_NE(large.bounds, all);
}

}  // namespace canvora
