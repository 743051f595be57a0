/*
 * Each test runs the program twice and checks that the second run comes up as the first was left.
 * The check box is judged by comparing pictures of the screen, the frame by the geometry that
 * xdotool prints. The first run must have ended, which result_of confirms, before the second
 * starts and reads the settings.
 */
#include "program/desktop.h"

#include "platform/base/bytes.h"
#include "platform/controls/look.h"
#include "platform/files/files.h"
#include "platform/files/resources.h"

#include <gtest/gtest.h>

#include <cstdio>

using namespace canvora;

namespace {

// Opens General Preferences from the keyboard. Answers the screen when all is drawn.
desktop::Picture open_general_preferences()
{
    EXPECT_TRUE(desktop::wait_until([] { return desktop::look().at(2, 2) == look::panel; }));
    desktop::act("key F10 Right Up Up Right Return");
    desktop::Picture seen;
    EXPECT_TRUE(desktop::wait_until([&] {
        const desktop::Picture before = std::move(seen);
        seen = desktop::look();
        // Two looks in a row that are alike mean that drawing has ended. That alone would also
        // hold before the dialog opens, so the middle must no longer be bare workspace.
        return seen.at(seen.width / 2, seen.height / 2) != look::workspace && desktop::count_different(before, seen) == 0;
    }));
    return seen;
}

// Where the frame stands, as xdotool tells it.
std::string place_of(const desktop::Program& program)
{
    std::string text(200, 0);
    FILE* pipe = popen(("xdotool getwindowgeometry " + program.window).c_str(), "r");
    text.resize(fread(text.data(), 1, text.size(), pipe));
    pclose(pipe);
    // The first line names the window by its number, whose digits could be mistaken for a size, so
    // it is cut off. Without a line break the answer is empty.
    return text.substr(std::min(text.size(), text.find('\n')));
}

}  // namespace

TEST(Preferences, StayAsTheyWereChosen)
{
    desktop::Program program = desktop::start_program({});
    ASSERT_FALSE(program.window.empty());
    const desktop::Picture first = open_general_preferences();
    desktop::act("key shift+Tab shift+Tab shift+Tab space Return ctrl+q");  // the last check box
    EXPECT_EQ(desktop::result_of(program), 0);

    program = desktop::start_program({});
    const int changed = desktop::count_different(open_general_preferences(), first);
    EXPECT_TRUE(changed > 0 && changed < 14 * 14) << "a tick has gone, and nothing else: " << changed;
    desktop::act("key Escape ctrl+q");
    EXPECT_EQ(desktop::result_of(program), 0);
}

TEST(Preferences, KeepThePlaceOfTheFrame)
{
    // As left by a run on this display in which the frame didn't fill it.
    const std::string path = user_data_folder() + "Canvora.SET";
    ASSERT_TRUE(mtb_create_res_file(path));
    const ResFile file = mtb_open_res_file(path, true);
    ByteWriter layout;
    // The last four words are top, left, bottom and right. They give a frame at 200,100 that is
    // 1000 - 200 = 800 wide and 700 - 100 = 600 high, as checked below.
    for (const int16_t word : {5, 0, 100, 200, 700, 1000})
        write_i16(layout, word);
    write_zeros(layout, 22);
    mtb_add_resource(layout.bytes, type_code("PLOC"), 1602, "");
    ASSERT_TRUE(mtb_close_res_file(file));

    desktop::Program program = desktop::start_program({});
    const std::string first = place_of(program);
    EXPECT_NE(first.find("200,100"), first.npos) << first;
    EXPECT_NE(first.find("800x600"), first.npos) << first;
    // With --sync, xdotool waits until the window has really moved and changed its size, so that
    // the program doesn't quit with the old place.
    desktop::act("windowmove --sync " + program.window + " 300 50 windowsize --sync " + program.window + " 900 640 key ctrl+q");
    EXPECT_EQ(desktop::result_of(program), 0);

    program = desktop::start_program({});
    const std::string second = place_of(program);
    EXPECT_NE(second.find("300,50"), second.npos) << second;
    EXPECT_NE(second.find("900x640"), second.npos) << second;
    desktop::act("key ctrl+q");
    EXPECT_EQ(desktop::result_of(program), 0);
}
