#include "program/desktop.h"

#include "app/register_features.h"
#include "platform/controls/look.h"
#include "platform/files/files.h"
#include "script/recorder/script_text.h"
#include "script/sessions/session_file.h"
#include "script/sessions/session_stream.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <gtest/gtest.h>

using namespace canvora;
using desktop::act;

namespace {

// Strokes in a new picture; the frame may lie anywhere.
struct Stroke : testing::Test {
    desktop::Program program;
    struct { int x = 0, y = 0; } corner;        // of the picture, on the screen

    void SetUp() override
    {
        program = desktop::start_program({});
        ASSERT_FALSE(program.window.empty());
        // No palette lies in the middle of the screen, but every dialog does.
        const auto middle = [] {
            const desktop::Picture seen = desktop::look();
            return seen.height ? seen.at(seen.width / 2, seen.height / 2) : 0;
        };
        ASSERT_TRUE(desktop::wait_until([&] { return middle() == look::workspace; }));
        act("key ctrl+n");
        ASSERT_TRUE(desktop::wait_until([&] { return middle() != look::workspace; }));
        act("key Return");
        ASSERT_TRUE(desktop::wait_until([&] { return find_corner(); }));
    }
    void TearDown() override
    {
        if (!program.process)
            return;
        kill(program.process, SIGTERM);         // it would ask whether to save
        desktop::result_of(program);
    }

    bool find_corner()
    {
        const desktop::Picture seen = desktop::look();
        for (int y = 1; y + 200 < seen.height; ++y) {
            for (int x = 0; x + 400 < seen.width; ++x) {
                if (seen.at(x, y) == 0xFFFFFF && seen.at(x + 400, y + 200) == 0xFFFFFF && seen.at(x + 300, y + 10) == 0xFFFFFF) {
                    corner = {x, y};
                    return true;
                }
            }
        }
        return false;
    }
    std::string at(int x, int y) const
    {
        return "mousemove " + std::to_string(corner.x + x) + " " + std::to_string(corner.y + y) + " sleep 0.02 ";
    }
    // Presses at (50, 50) and goes on to the right.
    std::string draw_to(int end) const
    {
        std::string way = at(50, 50) + "mousedown 1 ";
        for (int x = 70; x <= end; x += 20)
            way += at(x, 50);
        return way;
    }
    bool is_painted(int x, int y) const
    {
        return desktop::wait_until([&] { return (desktop::look().at(corner.x + x, corner.y + y) & 255) < 128; });
    }
};

// What the last run of the program has left on the disk, as text.
std::string stored_session()
{
    register_features();
    const std::shared_ptr<SessionFile> file = open_session_file(path_to_spec(user_data_folder() + "Canvora.SSD"), false);
    std::string text;
    if (!file || used_session_entries(*file).empty())
        return text;
    const auto stream = open_session_entry_for_reading(file, used_session_entries(*file).back());
    for (Token token; read_token(*stream, token) == TokenResult::good;)
        write_script_lines(token, text);
    return text;
}

}  // namespace

// The desktop's library then takes the window for hidden. Only Wayland has a compositor that can be late.
using StrokeOnSway = Stroke;
TEST_F(StrokeOnSway, OutlivesACompositorThatIsLate)
{
    const char* compositor = getenv("CANVORA_TEST_COMPOSITOR");
    ASSERT_TRUE(compositor);
    act(draw_to(150));
    ASSERT_TRUE(is_painted(110, 50));
    kill(atoi(compositor), SIGSTOP);
    act("sleep 0.3");
    kill(atoi(compositor), SIGCONT);
    act(at(200, 50) + at(250, 50) + at(300, 50) + "mouseup 1");
    EXPECT_TRUE(is_painted(280, 50));
}

TEST_F(Stroke, FollowsThePointerAndIsUndoneAsAWhole)
{
    const desktop::Picture empty = desktop::look();
    act(draw_to(250) + at(250, 150));
    EXPECT_TRUE(is_painted(150, 50)) << "while the button is down";
    act("key ctrl+z " + at(300, 150) + at(350, 150) + "mouseup 1");
    EXPECT_TRUE(is_painted(340, 150));
    EXPECT_TRUE(is_painted(150, 50)) << "nothing is undone under the brush";
    act("key ctrl+z");
    EXPECT_TRUE(desktop::wait_until([&] { return desktop::count_different(desktop::look(), empty) == 0; }));
}

// The compositor must be the last thing that such a run of tests needs.
TEST_F(Stroke, IsRecordedUntilTheDisplayGoes)
{
    act(draw_to(350));
    ASSERT_TRUE(is_painted(290, 50));
    if (const char* compositor = getenv("CANVORA_TEST_COMPOSITOR"))
        kill(atoi(compositor), SIGKILL);
    else
        act("windowkill " + program.window);
    EXPECT_EQ(desktop::result_of(program), 1) << "It ends by itself, and doesn't crash.";
    program = {};
    const std::string session = stored_session();
    const size_t last_point = session.rfind("pnt x");
    ASSERT_NE(last_point, session.npos) << session;
    EXPECT_GE(std::atof(&session[last_point + 5]), 280) << session;
}
