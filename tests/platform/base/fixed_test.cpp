/*
 * Pins the edge results of the fixed-point arithmetic and the angle functions: how halves round,
 * where results stop instead of overflowing, and which angles give an exact zero.
 */
#include <cstdint>
#include "platform/base/fixed.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(Fixed, RoundsAndStopsAtTheLargestValue)
{
    EXPECT_EQ(mtb_fixed_mul(0x18000, 0x18000), 0x24000);
    // 1 times one half is half a unit, which rounds away from zero; so does -1 divided by two
    // below.
    EXPECT_EQ(mtb_fixed_mul(1, 0x8000), 1);
    EXPECT_EQ(mtb_fixed_mul(0x7FFFFFFF, 0x20000), INT32_MAX);
    EXPECT_EQ(mtb_fixed_div(1, 0x20000), 1);
    EXPECT_EQ(mtb_fixed_div(-1, 0x20000), -1);
    EXPECT_EQ(mtb_fixed_div(-5, 0), INT32_MIN);
    EXPECT_EQ(mtb_fixed_ratio(0, 0), INT32_MAX);
    EXPECT_EQ(mtb_fraction_div(INT32_MIN, INT32_MIN), fraction_one);
}

TEST(Fixed, AnglesTakeXFirst)
{
    EXPECT_EQ(mtb_fixed_atan2(fixed_one, 0), 0);
    EXPECT_EQ(mtb_fixed_atan2(0, fixed_one), 102944);      // pi / 2
    EXPECT_EQ(mtb_fraction_sin(102944), fraction_one);
    // The third angle is 3 pi / 2 in units of 1/65536.
    for (const Fixed upright : {102944, -102944, 308831})
        EXPECT_EQ(mtb_fraction_cos(upright), 0);
    EXPECT_EQ(mtb_fraction_sin(205887), 0);                // pi
    EXPECT_NE(mtb_fraction_sin(205886), 0);
    EXPECT_EQ(mtb_fraction_sqrt(0x80000000), 0x5A82799A);  // of 2.0
}
