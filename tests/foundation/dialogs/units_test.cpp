#include "foundation/dialogs/units.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(Units, ConvertThereAndBack)
{
    const struct { int unit; double shown; } cases[] = {
        {unit_pixels, 600}, {unit_inches, 2}, {unit_cm, 5.08}, {unit_points, 144.54}, {unit_picas, 12.045},
        {unit_columns, 1}, {unit_percent, 50}, {0, 600}, {8, 600},
    };
    for (const auto& c : cases) {
        EXPECT_NEAR(pixels_to_units(600, c.unit, 300, 1200), c.shown, 1e-6) << c.unit;
        EXPECT_NEAR(units_to_pixels(c.shown, c.unit, 300, 1200), 600, 1e-6) << c.unit;
    }
}
