#include "foundation/basics/frame_mapping.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(FrameMapping, MovesAndScalesEveryKindOfPoint)
{
    // From a frame at (10, 20) to one at (100, 200), twice as wide and half as high.
    const FrameMapping mapping{{10 * fixed_one, 20 * fixed_one}, 2 * fixed_one, fixed_one / 2,
                               {100 * fixed_one, 200 * fixed_one}};
    FixedPoint fixed{15 * fixed_one, 30 * fixed_one};
    map_fixed_point(mapping, fixed);
    EXPECT_EQ(fixed, (FixedPoint{110 * fixed_one, 205 * fixed_one}));

    Point point{31, 15};    // v first; 5.5 rounds up
    map_short_point(mapping, point);
    EXPECT_EQ(point, (Point{206, 110}));

    Rect rect{20, -100, 40, 20};
    map_short_rect(mapping, rect);
    EXPECT_EQ(rect, (Rect{200, 0, 210, 120}));      // nothing goes below 0

    double x = 10.25, y = 20;
    map_real_point(mapping, x, y);
    EXPECT_EQ(x, 100.5);
    EXPECT_EQ(y, 200);

    EXPECT_EQ(map_horizontal_length(mapping, 7), 14);
    EXPECT_EQ(map_vertical_length(mapping, 7), 4);
}

TEST(FrameMapping, FarPointsStopAtTheEdge)
{
    const FrameMapping mapping{{}, 100 * fixed_one, 100 * fixed_one, {}};
    Point point{20000, -20000};
    map_short_point(mapping, point);
    EXPECT_EQ(point, (Point{32767, 0}));
}
