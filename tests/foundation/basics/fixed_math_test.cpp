/*
 * Checks the fixed-point arithmetic against exact raw values, since its functions differ in how
 * they treat halves. Results beyond 32 bits have to stop at the nearest limit instead of wrapping.
 * Roots and lengths are compared with floating-point results, within a small tolerance.
 */
#include "foundation/basics/fixed_math.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>

using namespace canvora;

TEST(FixedMath, EachOperationRoundsItsOwnWay)
{
    EXPECT_EQ(fixed_mul(0x18000, 0x18000), 0x24000);
    EXPECT_EQ(fixed_mul(1, 0x8000), 1);
    // Halves go up here: -0.5 becomes 0, while fract_mul below turns the same -0.5 into -1.
    EXPECT_EQ(fixed_mul(-1, 0x8000), 0);
    EXPECT_EQ(fixed_div(-5, 0x20000), -2);
    EXPECT_EQ(fixed_div(fixed_one, -3 * fixed_one), -21845);
    EXPECT_EQ(fract_mul(-1, fraction_one / 2), -1);
    EXPECT_EQ(fract_div(1, 2), fraction_one / 2);
}

TEST(FixedMath, StopsWhereAResultHasNoPlace)
{
    EXPECT_EQ(fixed_div(INT32_MAX, 1), INT32_MAX);
    EXPECT_EQ(fixed_div(-1, 0), INT32_MIN);
    // e^11 is about 59874, above the largest fixed value of just under 32768.
    EXPECT_EQ(fixed_exp(11 * fixed_one), INT32_MAX);
    EXPECT_EQ(fixed_log(0), INT32_MIN);
    EXPECT_EQ(fixed_pow(200 * fixed_one, 3 * fixed_one), INT32_MAX);
    EXPECT_EQ(fixed_hypot(INT32_MIN, 0), INT32_MAX);
    EXPECT_EQ(fixed_hypot(30000 * fixed_one, 30000 * fixed_one), INT32_MAX);
}

TEST(FixedMath, PowersAndLogarithms)
{
    EXPECT_EQ(fixed_log(fixed_one), 0);
    EXPECT_EQ(fixed_exp(0), fixed_one);
    EXPECT_EQ(fixed_pow(4 * fixed_one, fixed_one / 2), 2 * fixed_one);
    // A base of 20/65536 counts as zero even with exponent 0; from 21 on the power is one.
    EXPECT_EQ(fixed_pow(20, 0), 0);
    EXPECT_EQ(fixed_pow(21, 0), fixed_one);
    // A half is added to negative results too, so they come out one higher than rounded.
    EXPECT_EQ(fixed_log(fixed_one / 2), -45425);
}

TEST(FixedMath, LengthOfAVector)
{
    EXPECT_EQ(fixed_hypot(5, 100), 100);
    EXPECT_NEAR(fixed_hypot(3 * fixed_one, -4 * fixed_one), 5 * fixed_one, 1);
    // At 45 degrees the sum under the root is 2.0, which has no place in a signed fraction.
    EXPECT_NEAR(fixed_hypot(100 * fixed_one, 100 * fixed_one), std::lround(100 * std::sqrt(2.0) * fixed_one), 1);
}

TEST(FixedMath, HalvesOfFloatsAndDoubles)
{
    EXPECT_EQ(round_float(2.5f), 3);
    EXPECT_EQ(round_float(-2.5f), -3);
    // Here 2.5 gives 2 where round_float gives 3; -2.6 shows that the fraction isn't simply
    // dropped.
    EXPECT_EQ(round_double(2.5), 2);
    EXPECT_EQ(round_double(-2.5), -2);
    EXPECT_EQ(round_double(-2.6), -3);
}

TEST(FixedMath, IntegerRootsAreThoseOfOneStep)
{
    const struct { int32_t n; int root; } cases[] = {
        {-4, 0}, {0, 0}, {1, 1}, {3, 2}, {10, 3}, {16, 4}, {65536, 256}, {INT32_MAX, 46341},
    };
    for (const auto& c : cases)
        EXPECT_EQ(integer_sqrt(c.n), c.root) << c.n;
    // n has 64 bits because the last step passes INT32_MAX.
    for (int64_t n = 1; n <= INT32_MAX; n += n / 1000 + 1)
        ASSERT_LT(std::abs(integer_sqrt(int32_t(n)) - std::sqrt(double(n))), 2.0) << n;
}
