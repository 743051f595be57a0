/*
 * Builds scripts in memory, plays them through the commands of the fixture and checks what was
 * played, recorded and shown. Scripts are played in two ways: play_now runs one to its end and
 * tells whether it succeeded, while start_playback only sets it up and play_next_token advances
 * it, as the event loop would. The tests go from plain playing and failing to nested scripts,
 * single steps, tokens that arrive during playback, and coordinates scaled to a selection.
 */
#include "script/played_commands.h"

#include "picture/document/picture.h"

using namespace canvora;
using Words = std::vector<std::string>;

namespace {

struct Script {
    std::unique_ptr<Recording> recording = create_memory_recording();
    // Works on temporaries only and hands the recording on to the next call, so that commands can
    // be chained. The Script that was moved from has no recording left and mustn't be played.
    Script operator()(TokenName name, std::initializer_list<FieldValue> values = {}) &&
    {
        put_command(*recording, name, values);
        return std::move(*this);
    }
    std::unique_ptr<SessionStream> stream() const { return open_memory_session(recording->tokens); }
    bool play() const { return play_now(stream(), SessionKind::script); }
};

void play_in_loop()
{
    // Ends not only when the script is over, but also when it is paused or waits for more tokens.
    while (playback_is_running())
        play_next_token();
}

}  // namespace

TEST_F(Scripts, PlayThroughTheirCommands)
{
    auto recording = create_memory_recording();
    recording->active = true;
    EXPECT_TRUE(Script()("posterize", {9})("negative")("sel_none")("fill").play());
    EXPECT_EQ(played, (Words{"posterize 9", "negative", "fill"}));
    // Without a selection the third command is passed over. That is no failure: the script goes on
    // to "fill" and play() still answers true.
    EXPECT_EQ(outcomes[2], std::pair(std::string("sel_none"), TokenOutcome::skipped));
    EXPECT_EQ(words(*recording), (Words{"posterize", "fill"})) << "those that don't record themselves";
    EXPECT_FALSE(current_playback());
    EXPECT_TRUE(shown.empty());
}

TEST_F(Scripts, EndWhereATokenFails)
{
    Script damaged = Script()("negative");
    damaged.recording->tokens.insert(damaged.recording->tokens.end(), 8, 0xFF);
    Script short_body = Script()("negative");
    // Both tokens lack the fields they need. The message names 23 alone, which shows that playing
    // stops at the first.
    append_token(short_body.recording->tokens, {23, 0, {}});
    append_token(short_body.recording->tokens, {24, 0, {}});
    Script unknown = Script()("negative");
    append_token(unknown.recording->tokens, {139, 0, {}});

    const struct { const char* what; Script script; std::string message; } cases[] = {
        {"the command", Script()("negative")("trim")("negative"), ""},
        {"no document", Script()("negative")("undo")("negative"), mtb_get_indexed_string(1, 173)},
        {"a damaged token", std::move(damaged), "This script is damaged and can't be played any further."},
        {"a body without its fields", std::move(short_body), "damaged token 23"},
        {"an unknown command", std::move(unknown), "unknown/unregistered token 139"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        played.clear();
        shown.clear();
        EXPECT_FALSE(c.script.play());
        // Each script begins with one good command, so this list proves both that playing began
        // and that nothing ran after the bad token.
        EXPECT_EQ(played, Words{"negative"});
        EXPECT_EQ(shown, c.message.empty() ? Words() : Words{c.message});
        EXPECT_FALSE(current_playback() || user_abort);
    }
}

TEST_F(Scripts, CallEachOther)
{
    auto inner = start_session_recording(false);
    record_command("negative");
    store_recorded_session(std::move(inner), "Inner");
    auto endless = start_session_recording(false);
    record_command("playback_session", {"Endless"});
    record_command("fill");
    store_recorded_session(std::move(endless), "Endless");

    // A call of a script that isn't in the library is passed over, and "fill" still follows.
    const Script outer = Script()("posterize", {2})("playback_session", {"Inner"})("playback_session", {"Missing"})("fill");
    const Words expected = {"posterize 2", "negative", "fill"};
    EXPECT_TRUE(outer.play());
    EXPECT_EQ(played, expected);

    // The event loop plays them token by token; a script played at once comes in between.
    played.clear();
    start_playback(outer.stream(), SessionKind::script);
    play_next_token();
    // The outer script has played only its first command by now. "collapse" runs to its end in
    // between, and the outer one then goes on where it was.
    EXPECT_TRUE(Script()("collapse").play());
    play_in_loop();
    EXPECT_EQ(played, (Words{"posterize 2", "collapse", "negative", "fill"}));
    EXPECT_FALSE(playback_control.playing);

    played.clear();
    // The script calls itself before it does anything else. The call is refused at some depth with
    // a single message, and the failure ends all levels, so "fill" is never reached.
    EXPECT_FALSE(play_session_now(find_script("Endless"), SessionKind::script));
    EXPECT_EQ(shown, Words{mtb_get_indexed_string(1, 557)});
    EXPECT_EQ(played, Words());
}

TEST_F(Scripts, MarksOfTheScriptListStayThere)
{
    Script marked;
    append_token(marked.recording->tokens, {48, token_is_open | token_is_selected, {}});
    auto heard = create_memory_recording();
    heard->active = true;
    EXPECT_TRUE(marked.play());
    // What is heard is a header without a body: token 48 again, but with zeros where the two marks
    // would be.
    EXPECT_EQ(heard->tokens, (Bytes{0, 48, 0, 0, 0, 0, 0, 8}));
}

TEST_F(Scripts, StepsStopAfterACommandThatCounts)
{
    // The first token is played without using up the step; the pause comes after "negative", the
    // first command that counts.
    start_playback(Script()("is_canvora_3")("negative")("fill").stream(), SessionKind::script);
    playback_control.single_step = true;
    play_in_loop();
    EXPECT_EQ(played, Words{"negative"});
    EXPECT_TRUE(playback_control.paused && !playback_control.single_step);
    // A fresh control without the pause lets the rest run through.
    playback_control = {.playing = true};
    play_in_loop();
    EXPECT_EQ(played, (Words{"negative", "fill"}));

    start_playback(Script()("negative").stream(), SessionKind::script);
    user_abort = true;
    stop_script_playback(true);
    EXPECT_FALSE(current_playback() || user_abort);
}

// Another painter's tokens arrive in the session that is being recorded.
TEST_F(Scripts, OfOthersWaitForMore)
{
    auto live = create_recording_stream(SessionKind::script);
    // The playback reads the very entry that `live` still writes to. At its end it waits instead
    // of finishing, so tokens put there later are played as well.
    start_playback(open_session_entry_for_reading(file, live->slot), SessionKind::script, true);
    EXPECT_FALSE(playback_is_running());
    put_command(*live, "negative");
    put_command(*live, "trim");
    put_command(*live, "playback_session", {"Inner"});
    play_in_loop();
    put_command(*live, "fill");
    play_in_loop();
    // The failing "trim" is passed over, and the call of another script adds nothing to the list.
    EXPECT_EQ(played, (Words{"negative", "fill"})) << "a command that fails here doesn't stop the others";
    // The answer is true although the playback stays. The fixture has to take its net mark away to
    // end it.
    EXPECT_TRUE(stop_script_playback(true));
    EXPECT_TRUE(current_playback()) << "only net painting ends it";

    played.clear();
    start_playback(Script()("negative").stream(), SessionKind::script);
    play_in_loop();
    EXPECT_EQ(played, Words{"negative"});
    EXPECT_FALSE(playback_control.playing) << "the user's script has ended";
}

TEST_F(Scripts, HeaderSetsWhatCommandsAskFor)
{
    // Static, because the command is a plain function and its lambda can't capture anything.
    static int version;
    static constexpr ScriptCommand reader[] = {{"dry", no_rule, "", {}, [](const PlayedToken& token) {
        version = token.playback.script_version;
        return true;
    }}};
    register_script_commands(reader);
    EXPECT_TRUE(Script()("start_random", {4711})("script_version_number", {4})("dry").play());
    EXPECT_EQ(version, 4);
    EXPECT_TRUE(Script()("dry").play());
    // The version belongs to one playback, so a script without that header starts from 0 again and
    // doesn't inherit the 4.
    EXPECT_EQ(version, 0);
}

TEST_F(Scripts, AreScaledToTheSelectedRectangle)
{
    static FrameMapping mapping;
    static bool maps;
    static constexpr ScriptCommand reader[] = {{"revert", ends_mapping, "", {}, [](const PlayedToken& token) {
        mapping = token.playback.mapping;
        maps = token.playback.maps_coordinates;
        return true;
    }}};
    register_script_commands(reader);

    Picture document;
    document.selection.target_rect = {50, 60, 350, 460};
    document.selection.object_target = document.selection.marquee_shown = true;
    current_picture = &document;
    EXPECT_TRUE(Script()("playback_reference_rectangle", {10, 20, 110, 220})("revert").play());
    EXPECT_TRUE(maps);
    FixedPoint point = {120 * fixed_one, 60 * fixed_one};
    map_fixed_point(mapping, point);
    // Rectangles are top, left, bottom, right; points have x first. The script's 200 by 100 become
    // 400 by 300, so x is doubled and y tripled: (120 - 20) * 2 + 60 = 260 and (60 - 10) * 3 + 50
    // = 200.
    EXPECT_EQ(point, (FixedPoint{260 * fixed_one, 200 * fixed_one}));

    // The first "revert" still sees the mapping, as above, and ends it only afterwards. The second
    // one finds it gone, and `maps` keeps what the last one saw.
    EXPECT_TRUE(Script()("playback_reference_rectangle", {10, 20, 110, 220})("revert")("revert").play());
    EXPECT_FALSE(maps) << "a new document has its own coordinates";
    // Top and bottom are both 10. A height of 0 gives no scale, so the coordinates are left alone.
    EXPECT_TRUE(Script()("playback_reference_rectangle", {10, 20, 10, 220})("revert").play());
    EXPECT_FALSE(maps) << "no height";
    Group group;
    document.current_cruiser = &group;
    EXPECT_TRUE(Script()("playback_reference_rectangle", {10, 20, 110, 220})("revert").play());
    EXPECT_FALSE(maps) << "an object is the target";
    // Both pointers lead to locals of this test and must be cleared before those go.
    document.current_cruiser = nullptr;
    current_picture = nullptr;
}
