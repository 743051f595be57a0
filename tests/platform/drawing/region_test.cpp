/*
 * Checks region arithmetic against plain sets of pixels, which are slow but simple enough to serve
 * as the measure. Random rectangles are joined and cut into regions, pixels_of turns these into
 * sets, and the combined regions must then agree with the sets pixel by pixel. A second test
 * records lines and a frame between opening and closing a region and compares the enclosed pixels.
 */
#include "platform/drawing/drawing.h"

#include <gtest/gtest.h>
#include <random>
#include <set>

using namespace canvora;

using Pixels = std::set<std::pair<int, int>>;   // row, column

static Pixels pixels_of(const Region& region)
{
    Pixels pixels;
    // The rectangles of a region must be neither empty nor overlapping; a pixel that is already in
    // the set makes insert report false. Bottom and right edges lie outside.
    for (const Rect& r : region.rects) {
        EXPECT_FALSE(mtb_empty_rect(r));
        for (int v = r.top; v < r.bottom; ++v) {
            for (int h = r.left; h < r.right; ++h)
                EXPECT_TRUE(pixels.insert({v, h}).second) << "overlap at " << v << "," << h;
        }
    }
    return pixels;
}

TEST(Region, CombinesLikeSetsOfPixels)
{
    // The fixed seed gives the same regions in each run, so a failure can be repeated.
    std::mt19937 random(7);
    const auto below = [&](int n) { return int(random() % unsigned(n)); };
    for (int round = 0; round < 300; ++round) {
        Region regions[2];
        Pixels sets[2];
        for (int i = 0; i < 2; ++i) {
            for (int n = below(6); n > 0; --n) {
                Rect r = {int16_t(below(12)), int16_t(below(12)), 0, 0};
                // Height and width run from 0 to 5, so empty rectangles are tried as well.
                r.bottom = int16_t(r.top + below(6));
                r.right = int16_t(r.left + below(6));
                Region added;
                mtb_rect_region(added, r);
                // Three of four rectangles are added and the others cut out, which leaves holes
                // and notches.
                if (below(4) > 0)
                    mtb_union_region(regions[i], added, regions[i]);
                else
                    mtb_difference_region(regions[i], added, regions[i]);
            }
            sets[i] = pixels_of(regions[i]);
        }
        const auto& [a, b] = sets;
        Region both, either, without;
        mtb_union_region(regions[0], regions[1], either);
        mtb_intersect_region(regions[0], regions[1], both);
        mtb_difference_region(regions[0], regions[1], without);
        // Edges reach 11 + 5 = 16 at most, so this range has a margin on all sides.
        for (int v = -1; v < 19; ++v) {
            for (int h = -1; h < 19; ++h) {
                const bool in_a = a.count({v, h}), in_b = b.count({v, h});
                const Point p = {int16_t(v), int16_t(h)};
                ASSERT_EQ(mtb_point_in_region(p, either), in_a || in_b);
                ASSERT_EQ(mtb_point_in_region(p, both), in_a && in_b);
                ASSERT_EQ(mtb_point_in_region(p, without), in_a && !in_b);
            }
        }
        // The same set has the same rectangles, whichever way it was made.
        Region again;
        // What a has without b, joined with what both have, is a again.
        mtb_union_region(without, both, again);
        EXPECT_EQ(again, regions[0]);
        // Touching is enough: the rectangle needs a common pixel with the region and doesn't have
        // to lie inside it.
        EXPECT_EQ(mtb_rect_in_region({4, 4, 9, 7}, either),
                  std::any_of(either.rects.begin(), either.rects.end(), [](const Rect& r) {
                      Rect common;
                      return mtb_intersect_rect(r, {4, 4, 9, 7}, common);
                  }));
    }
}

TEST(Region, RecordsLinesAsItsOutline)
{
    mtb_open_region();
    mtb_move_to(0, 3);
    mtb_line_to(3, 0);
    mtb_line_to(3, 3);                      // left open: closed with a straight line
    mtb_frame_rect({1, 2, 5, 6});           // covers one pixel twice, which takes it out
    Region region;
    mtb_close_region(region);
    // Pairs are row, column, while the line calls take the column first. The triangle fills 1, 2
    // and 3 pixels in rows 0 to 2, the frame rows 1 to 4 of columns 2 to 5. Column 2 of rows 1 and
    // 2 is in both and so is missing here.
    EXPECT_EQ(pixels_of(region), (Pixels{{0, 2}, {1, 1}, {1, 3}, {1, 4}, {1, 5}, {2, 0}, {2, 1}, {2, 3}, {2, 4}, {2, 5},
                                         {3, 2}, {3, 3}, {3, 4}, {3, 5}, {4, 2}, {4, 3}, {4, 4}, {4, 5}}));
    // The second offset exceeds 16 bits. The region must become empty and not wrap round to the
    // other side.
    mtb_offset_region(region, 10, -40000);
    EXPECT_TRUE(mtb_empty_region(region));
}
