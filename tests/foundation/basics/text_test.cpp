/*
 * Checks small text helpers: padding of numbers, ASCII case, leading spaces and rounding to 16
 * bits.
 */
#include "foundation/basics/text.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(Text, ShortNumbersFillThreeCharacters)
{
    // Three is the least width, not a limit: -1234 keeps its five characters, and the percent sign
    // comes on top.
    const struct { int value; bool percent; const char* text; } cases[] = {
        {5, false, "  5"}, {-5, false, " -5"}, {42, true, " 42%"}, {-42, false, "-42"},
        {100, true, "100%"}, {-1234, false, "-1234"}, {32767, false, "32767"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(format_short_number(c.value, c.percent), c.text);
}

TEST(Text, OnlyAsciiChangesItsCase)
{
    EXPECT_EQ(lower_case_ascii("ÄBC.RIF"), "Äbc.rif");
    EXPECT_TRUE(equal_ignoring_case("Paper Textures", "PAPER TEXTURES"));
    EXPECT_FALSE(equal_ignoring_case("Paper", "Papers"));
    EXPECT_EQ(trim_leading_spaces("  a b "), "a b ");
    EXPECT_EQ(trim_leading_spaces("   "), "");
}

TEST(Text, HalvesGoUpAndLargeValuesStop)
{
    // -2.5 goes up to -2, unlike round_float, which gives -3.
    EXPECT_EQ(round_float_to_short(-2.5f), -2);
    EXPECT_EQ(round_float_to_short(2.5f), 3);
    EXPECT_EQ(round_float_to_short(1e9f), 32767);
}
