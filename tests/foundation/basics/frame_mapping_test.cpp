#include "foundation/basics/frame_mapping.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(FrameMapping, MovesAndScales)
{
    // From a frame at (10, 20) to one at (100, 200), twice as wide and half as high.
    const FrameMapping mapping{{10 * fixed_one, 20 * fixed_one}, 2 * fixed_one, fixed_one / 2,
                               {100 * fixed_one, 200 * fixed_one}};
    FixedPoint fixed{15 * fixed_one, 30 * fixed_one};
    map_fixed_point(mapping, fixed);
    EXPECT_EQ(fixed, (FixedPoint{110 * fixed_one, 205 * fixed_one}));
}
