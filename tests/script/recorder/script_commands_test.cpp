/*
 * Queues keystrokes first and then runs a command by name, which takes those keys as if the user
 * had typed them; the tests look at the playback that began, or at the messages and stored
 * options.
 */
#include "platform/desktop.h"
#include "script/played_commands.h"

#include "shell/commands/commands.h"

using namespace canvora;

TEST_F(Scripts, HaveHotKeys)
{
    Desktop desktop;
    record("Sketch", {});
    record("\\", {});
    record("Sketch\\b", {});
    record("\\a", {});
    record("Other\\A", {});
    // The character after a name's backslash is its hot key, whatever its case, so 'B' finds
    // Sketch\b. A backslash with nothing after it gives no key.
    const struct { char32_t key; const char* script; } cases[] = {{'B', "Sketch\\b"}, {'a', "\\a"}, {'c', ""}, {'\\', ""}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        Desktop::ms += 20;
        Desktop::key(0, c.key);
        run_command_by_name("Script Hot Key");
        const PlaybackState* playback = current_playback();
        EXPECT_EQ(playback ? playback->stream->name : "", c.script);
        end_playback();
    }
}

TEST_F(Scripts, OptionsNeedASensibleInterval)
{
    Desktop desktop;
    const auto type = [](std::u32string_view keys) {
        for (char32_t key : keys) {
            Desktop::ms += 20;
            Desktop::key(key == '\r' ? key_return : key == 27 ? key_escape : 0, key);
        }
    };
    // Zero is refused with a message and the dialog stays open, so Escape has to follow to end it.
    type(U"0\r\x1B");
    run_command_by_name("Script Options");
    EXPECT_EQ(shown, std::vector<std::string>{"Please type a number from 1 to 1000."});
    EXPECT_EQ(script_options.frame_interval, 6);
    type(U"15\r");
    run_command_by_name("Script Options");
    // The 15 typed is stored as 90, six for each unit.
    EXPECT_EQ(script_options.frame_interval, 90);
    EXPECT_TRUE(script_options.record_initial_state);
    script_options = {};
}
