#include "program/desktop.h"

#include "platform/controls/look.h"

#include <filesystem>
#include <gtest/gtest.h>

using namespace canvora;

// Under the title bar of the first window, right of the Tools palette.
static uint32_t picture_pixel() { return desktop::look().at(120, look::menu_bar_height + 60); }
static bool alert_is_shown()
{
    const desktop::Picture seen = desktop::look();
    const int middle = seen.width / 2;
    for (int y = 0; y < seen.height; ++y) {
        if (seen.at(middle, y) == look::panel && seen.at(middle, y + 4) == look::panel && y > look::menu_bar_height)
            return true;
    }
    return false;
}

TEST(Documents, ANewPictureIsNotLostByQuitting)
{
    desktop::Program program = desktop::start_program({});
    ASSERT_FALSE(program.window.empty());
    desktop::act("key ctrl+n");
    ASSERT_TRUE(desktop::wait_until(alert_is_shown));
    desktop::act("key Return");
    ASSERT_TRUE(desktop::wait_until([] { return picture_pixel() == 0xFFFFFF && !alert_is_shown(); }));

    desktop::act("mousemove 120 80 keydown ctrl click 5 click 5 click 5 click 5 keyup ctrl");
    EXPECT_TRUE(desktop::wait_until([] { return desktop::look().at(500, 80) == look::desk; })) << "zoomed out";
    desktop::act("key ctrl+l key ctrl+q");
    ASSERT_TRUE(desktop::wait_until(alert_is_shown));
    desktop::act("key Escape");
    ASSERT_TRUE(desktop::wait_until([] { return !alert_is_shown(); }));
    desktop::act("key ctrl+q");
    ASSERT_TRUE(desktop::wait_until(alert_is_shown));
    desktop::act("key Tab key Return");     // Don't Save is the first on the screen
    EXPECT_EQ(desktop::result_of(program), 0);
}

TEST(Documents, OneThatWasSavedOpensAgain)
{
    desktop::Program program = desktop::start_program({});
    ASSERT_FALSE(program.window.empty());
    desktop::act("key ctrl+n");
    ASSERT_TRUE(desktop::wait_until(alert_is_shown));
    desktop::act("key Return");
    ASSERT_TRUE(desktop::wait_until([] { return picture_pixel() == 0xFFFFFF && !alert_is_shown(); }));
    desktop::act("key ctrl+l key ctrl+s");      // a wet layer is a change
    ASSERT_TRUE(desktop::wait_until(alert_is_shown));
    desktop::act("type --delay 30 Sea");
    desktop::act("key Return");
    ASSERT_TRUE(desktop::wait_until([] { return !alert_is_shown(); }));
    desktop::act("key ctrl+q");                 // asks nothing
    ASSERT_EQ(desktop::result_of(program), 0);

    std::string path;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(std::filesystem::temp_directory_path())) {
        if (entry.path().filename() == "Sea.rif")
            path = entry.path();
    }
    ASSERT_FALSE(path.empty());
    program = desktop::start_program({path});
    EXPECT_TRUE(desktop::wait_until([] { return picture_pixel() == 0xFFFFFF; }));
    desktop::act("key ctrl+q");
    EXPECT_EQ(desktop::result_of(program), 0);
}
