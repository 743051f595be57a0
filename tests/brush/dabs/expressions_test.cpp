#include "brush/dabs/dab.h"
#include "brush/dabs/expressions.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(Expressions, FollowThePen)
{
    using enum ExpressionSource;
    using enum ExpressionUse;
    const DabState right{{}, 0, fixed_one, 0}, down{{}, 0, 0, fixed_one}, left{{}, 0, -fixed_one, 0};
    const DabState pen{.point = {.pressure = 0x4000, .tilt = 0x3000, .bearing = 0xC000}};
    const DabState hard{.point = {.pressure = 3 * fixed_one, .tilt = -5}};
    const struct {
        const char* what;
        ExpressionSource source;
        ExpressionUse use;
        const DabState& dab;
        Fixed value;
    } cases[] = {
        {"none", none, magnitude, pen, fixed_one},
        {"no source at all", ExpressionSource{0}, magnitude, pen, fixed_one},
        {"an unknown one", ExpressionSource{77}, magnitude, pen, fixed_one},
        {"pressure", pressure, magnitude, pen, 0x4000},
        {"too much of it", pressure, magnitude, hard, fixed_one},
        {"tilt", tilt, magnitude, pen, 0x3000},
        {"too little", tilt, magnitude, hard, 0},
        {"bearing", bearing, magnitude, pen, 0xC000},
        {"bearing of an angle", bearing, half_turn, pen, 0x8000},
        {"along the brush", direction, magnitude, right, fixed_one},
        {"across it", direction, magnitude, down, 0},
        {"to the right", direction, half_turn, right, 1},
        {"downwards", direction, half_turn, down, 0x8001},
        {"to the left", direction, half_turn, left, 1},
        {"downwards, of a whole turn", direction, full_turn, down, 0xC001},
        {"no clone source", clone_source, magnitude, pen, fixed_one},
    };
    current_brush = {};
    for (const auto& c : cases)
        EXPECT_NEAR(evaluate_expression(c.source, c.use, c.dab), c.value, 1) << c.what;
}

TEST(Expressions, RiseSlowlyWithASlowPen)
{
    const auto value = [](int velocity) {
        return evaluate_expression(ExpressionSource::velocity, ExpressionUse::magnitude, {{}, velocity * fixed_one});
    };
    reset_velocity_expression();
    for (int dab = 1; dab <= 5; ++dab)
        EXPECT_EQ(value(0), dab * 0xCCD);
    for (int dab = 0; dab < 30; ++dab)
        value(18);
    EXPECT_NEAR(value(18), 0x10000 - 0x8F04, 0x10) << "1 - 0.5^0.84";
    for (int dab = 0; dab < 30; ++dab)
        value(100);
    EXPECT_EQ(value(100), 0);
}
