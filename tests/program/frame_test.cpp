#include "program/desktop.h"

#include "platform/controls/look.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(Frame, OpensAndQuitsCleanly)
{
    desktop::Program program = desktop::start_program({});
    ASSERT_FALSE(program.window.empty());
    const auto shows_menu_bar = [] {
        const desktop::Picture seen = desktop::look();
        return seen.at(2, 2) == look::panel && seen.at(2, look::menu_bar_height + 200) == look::workspace;
    };
    EXPECT_TRUE(desktop::wait_until(shows_menu_bar));
    desktop::act("key ctrl+q");
    EXPECT_EQ(desktop::result_of(program), 0);
}

TEST(Frame, ASecondStartLeavesItToTheFirst)
{
    desktop::Program first = desktop::start_program({});
    ASSERT_FALSE(first.window.empty());
    desktop::Program second = desktop::start_program({});
    EXPECT_TRUE(second.window.empty());
    EXPECT_EQ(desktop::result_of(second), 0);
    desktop::act("windowfocus --sync " + first.window + " key ctrl+q");
    EXPECT_EQ(desktop::result_of(first), 0);
}
