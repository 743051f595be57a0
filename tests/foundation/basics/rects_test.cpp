/*
 * Checks the two kinds of rectangles, which treat their edges differently. Integer rectangles that
 * share an edge don't intersect, while fixed ones include their edges and so touch.
 */
#include "foundation/basics/rects.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(Rects, SharedEdgesTouchOnlyInFixedRects)
{
    EXPECT_FALSE(rects_intersect({0, 0, 10, 10}, {0, 10, 10, 20}));
    EXPECT_TRUE(rects_intersect({0, 0, 10, 10}, {9, 9, 20, 20}));
    const FixedRect left{{0, 0}, {10, 10}}, right{{10, 0}, {20, 10}}, apart{{11, 0}, {20, 10}};
    EXPECT_FALSE(fixed_rects_disjoint(left, right));
    EXPECT_TRUE(fixed_rects_disjoint(left, apart));
    EXPECT_TRUE(fixed_rect_contains_point({10, 10}, left));
}

TEST(Rects, ClippingMovesTheSameSidesOfThePair)
{
    Rect source{-5, 10, 50, 130}, target{100, 100, 155, 220};
    // The first side moves by 5, from -5 to 0, and the last by 30, from 130 to 100; the target
    // follows with 105 and 190.
    clip_rect_and_pair(source, target, {0, 0, 60, 100});
    EXPECT_EQ(source, (Rect{0, 10, 50, 100}));
    EXPECT_EQ(target, (Rect{105, 100, 155, 190}));
}

TEST(Rects, TheFirstPointReplacesAnEmptyFixedRect)
{
    FixedRect bounds;
    fixed_rect_add_point({-70000, 5}, bounds);
    EXPECT_EQ(bounds, (FixedRect{{-70000, 5}, {-70000, 5}}));
    fixed_rect_union_into({}, bounds);
    fixed_rect_union_into({{0, 0}, {3, 9}}, bounds);
    EXPECT_EQ(bounds, (FixedRect{{-70000, 0}, {3, 9}}));
    EXPECT_TRUE(fixed_rect_contains_rect({{0, 0}, {3, 9}}, bounds));
}
