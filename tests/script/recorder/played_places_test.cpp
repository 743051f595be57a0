#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "shell/tools/tools.h"
#include "support/whole_program.h"

using namespace canvora;

namespace {

struct PlayedPlaces : WholeProgram {
    static void select(const std::string& rectangle) { EXPECT_TRUE(play("rectangle_selection " + rectangle)); }
    static bool painted(int x, int y) { return pixel(x, y) != 0xFFFFFF; }

    static std::vector<uint8_t> recorded(std::unique_ptr<Recording> recording)
    {
        const std::unique_ptr<SessionStream> stream = open_session_entry_for_reading(recording->file, recording->slot);
        std::vector<uint8_t> tokens;
        for (Token token; read_token(*stream, token) == TokenResult::good;)
            append_token(tokens, token);
        discard_recorded_session(std::move(recording));
        return tokens;
    }

    static constexpr std::string_view stroke = "stroke_start\npnt x 10 y 50 time 0\npnt x 90 y 50 time 9\nstroke_end\n";
};

}  // namespace

TEST_F(PlayedPlaces, OfAFloaterStayOnIt)
{
    new_document(300, 300);
    select("top 100 left 100 bottom 200 right 200");
    std::unique_ptr<Recording> recording = start_session_recording(false);
    run("Float");
    const Rect floater = current_picture->current_cruiser->bounds;
    EXPECT_LT(floater.left, 100) << "there is a margin";
    select_tool(brush_tool);
    drag({{110, 150}, {190, 150}});
    EXPECT_TRUE(painted(150, 150));
    run("Drop");
    const std::vector<uint8_t> script = recorded(std::move(recording));
    const struct { const char* area; int left, right, y; } cases[] = {
        {"top 20 left 20 bottom 120 right 120", 30, 110, 70},
        {"top 0 left 100 bottom 200 right 300", 120, 280, 100},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.area);
        new_document(300, 300);
        select(c.area);
        ASSERT_TRUE(play_tokens(script));
        EXPECT_TRUE(painted(c.left + 1, c.y) && painted(c.right - 1, c.y));
        EXPECT_FALSE(painted(c.left - 15, c.y) || painted(c.right + 15, c.y));
    }
}

TEST_F(PlayedPlaces, AreTheSameWhenTheScriptHasNoFloaterToPaintOn)
{
    new_document(300, 300);
    ASSERT_TRUE(play("create_floater x 150 y 120 width 100 height 100"));
    std::unique_ptr<Recording> recording = start_session_recording(false);
    ASSERT_TRUE(play(std::string(stroke) + "drop_floating_selection\n" + std::string(stroke)));
    const std::vector<uint8_t> script = recorded(std::move(recording));

    new_document(300, 300);
    EXPECT_FALSE(play_tokens(script));
    EXPECT_EQ(take_messages(), Texts{"not played: drop_floating_selection"});
    EXPECT_TRUE(painted(200, 170)) << "where the floater was";
    EXPECT_TRUE(painted(50, 50)) << "on the picture, after the floater was dropped";
    EXPECT_FALSE(painted(50, 170) || painted(200, 50));
}

TEST_F(PlayedPlaces, AreNotMappedTwice)
{
    new_document(300, 300);
    select("top 0 left 0 bottom 200 right 200");
    take_recorded_tokens();
    ASSERT_TRUE(play("playback_reference_rectangle top 0 left 0 bottom 100 right 100\n" + std::string(stroke)));
    const std::vector<uint8_t> run_session = take_recorded_tokens();
    const std::vector<uint32_t> painted_there = pixels();
    run("Undo");
    ASSERT_TRUE(play_tokens(run_session));
    EXPECT_EQ(pixels(), painted_there);
}
