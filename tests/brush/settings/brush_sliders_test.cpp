#include "brush/settings/brush_sliders.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(BrushSliders, ShowTheSettingsAndChangeThem)
{
    BrushDabSettings dab{.min_size = 2 * fixed_one, .max_size = 8 * fixed_one};
    const BrushSizeSliders sliders = brush_size_sliders(dab);
    EXPECT_NEAR(sliders.size, 0x162E4, 2) << "ln 4";
    EXPECT_NEAR(sliders.plus_minus, 0xB172, 2) << "ln 2";
    set_brush_sizes(dab, {sliders.size, 0});
    EXPECT_EQ(dab.min_size, dab.max_size);
    EXPECT_NEAR(dab.min_size, 4 * fixed_one, 8);

    // Each brush keeps its own, also where the sizes are too small or too large to tell them.
    BrushDabSettings other;
    for (const BrushSizeSliders set : {BrushSizeSliders{100, fixed_one}, {INT32_MAX, INT32_MAX}, {INT32_MIN, 1}}) {
        set_brush_sizes(dab, set);
        set_brush_sizes(other, sliders);
        EXPECT_EQ(brush_size_sliders(dab), set);
        EXPECT_LE(dab.min_size, dab.max_size);
    }

    BrushMethodSettings method;
    EXPECT_EQ(dryout_log(method), never_dry);
    set_dryout(method, never_dry - 1);
    EXPECT_TRUE(method.dryout_enabled);
    EXPECT_NEAR(dryout_log(method), never_dry - 1, 1);
    set_dryout(method, never_dry);
    EXPECT_FALSE(method.dryout_enabled);
}
