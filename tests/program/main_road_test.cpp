/*
 * Drives the running program with mouse and keys through one long session: a new picture, a
 * stroke, a selection, a menu effect, text, saving and quitting. A second run then opens the saved
 * file and looks for the same marks. What the program did is judged by colors on the screen, which
 * are polled because it draws in its own time. The fixture gives both runs the same emptied
 * folders, so the second run finds what the first one saved. Steps build on each other, and the
 * main ones are asserted before the next begins.
 */
#include "program/desktop.h"

#include "platform/controls/look.h"

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <map>

using namespace canvora;
using desktop::act;

namespace {

// Places on the screen at the first start.
struct Spot { int x = 0, y = 0; };
// These are absolute pixels, so they hold only while screen size and palette layout stay as they
// are at a first start. Move a palette and its spot must move too.
constexpr Spot red_of_ring = {1374, 165}, tip_of_triangle = {1500, 193}, main_color = {1563, 121};
// Buttons are clicked on their top edge, which turns red when they are chosen.
constexpr Spot pens_slot = {1426, 429}, rectangle_tool = {25, 170}, text_tool = {55, 140};
constexpr Spot effects_menu = {188, 9}, tone_item = {174, 110}, negative_item = {366, 220};
constexpr Spot in_dialog = {800, 420};

// And in the picture: a stroke that runs into a selection, and a line of text below.
constexpr Spot stroke_start = {150, 300}, stroke_outside = {250, 300}, stroke_inside = {450, 300}, stroke_end = {550, 300};
// The blank spot at (450, 340) lies inside the selection, which spans 350 to 520 by 260 to 360,
// but 40 pixels below the stroke, so it shows what the effect does to bare paper.
constexpr Spot selection_start = {350, 260}, selection_end = {520, 360}, paper_inside = {450, 340};
constexpr Spot text_start = {150, 500}, text_end = {225, 470};

bool is_white(uint32_t rgb) { return rgb == 0xFFFFFF; }
bool is_black(uint32_t rgb) { return rgb == 0; }
// The red channel is shifted down without a mask, so the color must be 0xRRGGBB with nothing above
// it. The limits leave room for soft brush edges and shades.
bool is_red(uint32_t rgb) { return rgb >> 16 > 180 && (rgb >> 8 & 255) < 100 && (rgb & 255) < 100; }
// The exclusive or turns every channel around: 0x00FFFF becomes 0xFF0000, which counts as red. So
// this accepts exactly the negatives of what is_red accepts.
bool is_cyan(uint32_t rgb) { return is_red(rgb ^ 0xFFFFFF); }
bool is_panel(uint32_t rgb) { return rgb == look::panel; }
bool is_ink(uint32_t rgb) { return rgb == look::ink; }

// Waits until a pixel in the square that begins at `spot` has such a color.
[[nodiscard]] bool shows(Spot spot, bool (*color)(uint32_t), int side = 1)
{
    return desktop::wait_until([&] {
        const desktop::Picture seen = desktop::look();
        // Rows are cut off at the height of the picture, so a look that came back empty matches
        // nothing and is tried again. Columns aren't cut off: the square must fit into the width.
        for (int y = spot.y; y < std::min(spot.y + side, seen.height); ++y) {
            for (int x = spot.x; x < spot.x + side; ++x) {
                if (color(seen.at(x, y)))
                    return true;
            }
        }
        return false;
    });
}

// The title bar of a dialog crosses the middle of the screen; that of the picture lies above.
[[nodiscard]] bool dialog_is(bool open)
{
    return desktop::wait_until([&] {
        const desktop::Picture seen = desktop::look();
        bool found = false;
        for (int y = 100; y < std::min(in_dialog.y, seen.height); ++y)
            found |= seen.at(in_dialog.x, y) == look::title;
        // An empty look has no title bar in it either. Without the test of the height it would
        // pass for a closed dialog.
        return seen.height > 0 && found == open;
    });
}

// The blank at the end lets several moves and clicks be joined into one command text.
std::string move_to(Spot spot) { return "mousemove " + std::to_string(spot.x) + " " + std::to_string(spot.y) + " "; }
void click(Spot spot) { act(move_to(spot) + "click 1"); }

// A user without preferences or files, whatever other tests have left.
struct MainRoad : testing::Test {
    std::filesystem::path home;
    std::map<std::string, std::string> old_folders;
    desktop::Program program;

    void SetUp() override
    {
        ASSERT_TRUE(getenv("CANVORA_TESTS")) << "Run it through tests/program/with_display.";
        for (const char* name : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"}) {
            const std::filesystem::path folder = std::filesystem::temp_directory_path() / "main_road" / name;
            std::filesystem::remove_all(folder);
            std::filesystem::create_directories(folder);
            // The old value has to be read before setenv replaces it, since TearDown puts it back
            // from here.
            old_folders[name] = getenv(name);
            setenv(name, folder.c_str(), 1);
        }
        home = getenv("HOME");
    }
    void TearDown() override
    {
        // The process is still set only when a test stopped before quit() cleared it. A failed
        // step may have left the button pressed, as during the marquee, so it is released first
        // for the sake of later tests on this display.
        if (program.process) {
            act("mouseup 1");
            kill(program.process, SIGKILL);
            desktop::result_of(program);
        }
        for (const auto& [name, folder] : old_folders)
            setenv(name.c_str(), folder.c_str(), 1);
    }

    [[nodiscard]] bool start()
    {
        program = desktop::start_program({});
        // A window alone isn't enough, for the clicks need palettes that are drawn already. The
        // red of the color ring tells that they are.
        return !program.window.empty() && shows(red_of_ring, is_red);
    }
    int quit()
    {
        act("key ctrl+q");
        const int result = desktop::result_of(program);
        program = {};
        return result;
    }
};

}  // namespace

TEST_F(MainRoad, FromAnEmptyPictureToTheSavedOneOpenedAgain)
{
    ASSERT_TRUE(start());
    act("key ctrl+n");
    ASSERT_TRUE(dialog_is(true));
    act("key Return");
    ASSERT_TRUE(dialog_is(false) && shows(stroke_start, is_white));

    click(red_of_ring);
    click(tip_of_triangle);
    ASSERT_TRUE(shows(main_color, is_red));
    click(pens_slot);
    ASSERT_TRUE(shows(pens_slot, is_red));

    act(move_to(stroke_start) + "mousedown 1 " + move_to(stroke_outside) + move_to(stroke_inside) +
        move_to(stroke_end) + "mouseup 1");
    ASSERT_TRUE(shows(stroke_outside, is_red) && shows(stroke_inside, is_red));

    click(rectangle_tool);
    ASSERT_TRUE(shows(rectangle_tool, is_red));
    act(move_to(selection_start) + "mousedown 1 " + move_to(selection_end));
    // The marquee must show while the button is still down. The square runs from (505, 345) to
    // (524, 364) and so holds the corner at (520, 360); one black pixel anywhere in it is enough.
    ASSERT_TRUE(shows({selection_end.x - 15, selection_end.y - 15}, is_black, 20)) << "the marquee";
    act("mouseup 1");

    act(move_to(effects_menu) + "mousedown 1");
    ASSERT_TRUE(shows(tone_item, is_panel));
    act(move_to(tone_item));
    ASSERT_TRUE(shows(negative_item, is_panel));
    // The pointer enters the submenu level with its parent item, at (366, 110), and goes down from
    // there. That way it stops on no other item of the first menu, which could close the submenu.
    act(move_to({negative_item.x, tone_item.y}) + move_to(negative_item));
    // The item must be seen highlighted before the button is released, because the release chooses
    // whatever is under the pointer then.
    ASSERT_TRUE(shows(negative_item, is_ink));
    act("mouseup 1");
    ASSERT_TRUE(shows(paper_inside, is_black));
    act("key ctrl+d");

    click(text_tool);
    ASSERT_TRUE(shows(text_tool, is_red));
    click(text_start);
    act("type MMMMM");
    ASSERT_TRUE(shows(text_end, is_red, 30));

    act("key ctrl+s");
    ASSERT_TRUE(dialog_is(true));
    act("type Road");
    act("key Return");
    ASSERT_TRUE(desktop::wait_until([&] { return std::filesystem::exists(home / "Road.rif"); }) && dialog_is(false));
    ASSERT_EQ(quit(), 0) << "It has nothing to ask.";

    ASSERT_TRUE(start());
    act("key ctrl+o");
    ASSERT_TRUE(dialog_is(true));
    act("key Down key Return");         // the only file
    ASSERT_TRUE(shows(stroke_outside, is_red));
    EXPECT_TRUE(shows(stroke_inside, is_cyan));
    EXPECT_TRUE(shows(paper_inside, is_black));
    EXPECT_TRUE(shows({stroke_outside.x, paper_inside.y}, is_white)) << "The effect stayed inside the selection.";
    EXPECT_TRUE(shows(text_end, is_red, 30));
    EXPECT_EQ(quit(), 0);
}
