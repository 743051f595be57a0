#include "program/desktop.h"

#include <csignal>
#include <gtest/gtest.h>

using namespace canvora;

namespace {

// Where a new picture appears; the frame may lie anywhere.
struct Spot { int x = 0, y = 0; };
Spot top_left_of_picture()
{
    const desktop::Picture seen = desktop::look();
    for (int y = 0; y + 200 < seen.height; ++y) {
        for (int x = 0; x + 400 < seen.width; ++x) {
            if (seen.at(x, y) == 0xFFFFFF && seen.at(x + 400, y + 200) == 0xFFFFFF && seen.at(x + 300, y + 10) == 0xFFFFFF)
                return {x, y};
        }
    }
    return {};
}

}  // namespace

TEST(Stroke, FollowsThePointerAndIsUndoneAsAWhole)
{
    using desktop::act;
    using desktop::look;
    desktop::Program program = desktop::start_program({});
    ASSERT_FALSE(program.window.empty());
    const desktop::Picture before = look();
    act("key ctrl+n");
    ASSERT_TRUE(desktop::wait_until([&] { return desktop::count_different(look(), before) > 1000; }));
    act("key Return");
    Spot corner;
    ASSERT_TRUE(desktop::wait_until([&] { return (corner = top_left_of_picture()).y > 0; }));
    const desktop::Picture empty = look();
    const auto at = [&](int x, int y) {
        return "mousemove " + std::to_string(corner.x + x) + " " + std::to_string(corner.y + y) + " sleep 0.02 ";
    };
    const auto is_painted = [&](int x, int y) {
        return desktop::wait_until([&] { return (look().at(corner.x + x, corner.y + y) & 255) < 128; });
    };

    std::string way = at(50, 50) + "mousedown 1 ";
    for (int x = 70; x <= 250; x += 20)
        way += at(x, 50);
    act(way + at(250, 150));
    EXPECT_TRUE(is_painted(150, 50)) << "while the button is down";
    act("key ctrl+z " + at(300, 150) + at(350, 150) + "mouseup 1");
    EXPECT_TRUE(is_painted(340, 150));
    EXPECT_TRUE(is_painted(150, 50)) << "nothing is undone under the brush";
    act("key ctrl+z");
    EXPECT_TRUE(desktop::wait_until([&] { return desktop::count_different(look(), empty) == 0; }));
    kill(program.process, SIGTERM);     // it would ask whether to save
    desktop::result_of(program);
}
