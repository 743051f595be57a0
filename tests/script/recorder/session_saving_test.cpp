/*
 * Follows a recording from its start to its place in the library under the name that the user
 * types. Keys are queued before the call that opens the name dialog, which then consumes them, so
 * `type` has to come first. The tests cover refused names, a cancelled dialog, and a library that
 * is changed during the recording.
 */
#include "platform/desktop.h"
#include "script/played_commands.h"

using namespace canvora;

namespace {

void type(std::string_view text, uint16_t last_key)
{
    for (char c : text) {
        Desktop::ms += 20;
        Desktop::key(0, char32_t(c));
    }
    // The last key closes the dialog: Return accepts the name, and anything else is sent as
    // Escape.
    Desktop::ms += 20;
    Desktop::key(last_key, last_key == key_return ? '\r' : 27);
}

}  // namespace

TEST_F(Scripts, GetTheirNamesFromTheUser)
{
    Desktop desktop;
    record("Mine", {});
    // This stream stays open to the end of the test, so that "Live" is a name still being
    // recorded.
    const auto live = create_recording_stream(SessionKind::script);
    set_session_entry_name(*file, live->slot, "Live");
    std::string name;

    type("New", key_return);
    EXPECT_TRUE(ask_session_name(name));
    EXPECT_EQ(name, "New");
    EXPECT_TRUE(shown.empty());

    type("Mine", key_return);
    EXPECT_TRUE(ask_session_name(name)) << "the user agreed to replace it";
    EXPECT_EQ(shown.size(), 1u);

    const struct { const char* what; std::string typed; int message; } refused[] = {
        {"too long", std::string(32, 'x'), 335}, {"being recorded", "Live", 583}};
    for (const auto& c : refused) {
        SCOPED_TRACE(c.what);
        shown.clear();
        type(c.typed, key_return);
        // After a refusal the dialog asks again, and without Escape it would wait for more keys.
        type("", key_escape);
        EXPECT_FALSE(ask_session_name(name));
        EXPECT_EQ(shown, std::vector{mtb_get_indexed_string(1, c.message)});
    }
}

TEST_F(Scripts, AreKeptOrThrownAwayByTheUser)
{
    Desktop desktop;
    auto recording = start_session_recording(false);
    type("Sketch\\a", key_return);
    save_recorded_session(std::move(recording));
    // Even a recording without commands is closed with an end_time.
    EXPECT_EQ(words(*open_session_stream(find_script("Sketch\\a"), SessionKind::script)).back(), "end_time");

    recording = start_session_recording(false);
    type("", key_escape);
    save_recorded_session(std::move(recording));
    EXPECT_EQ(script_names().size(), 1u);
}

TEST_F(Scripts, AreKeptInTheLibraryInWhichTheyBegan)
{
    Desktop desktop;
    const FileSpec sessions = new_file("Sessions.SSD"), resources = new_file("Resources.SSK"), other = new_file("Other.SSD");
    ASSERT_TRUE(mtb_create_res_file(new_file_path(resources)));
    const auto record_as_mine = [] {
        auto recording = start_session_recording(false);
        type("Mine", key_return);
        save_recorded_session(std::move(recording));
    };
    // The other library gets a "Mine" of its own, so that saving into the wrong library would
    // replace it and show up below.
    ASSERT_TRUE(open_script_library_file(other));
    record_as_mine();
    for (const FileSpec& own : {sessions, resources}) {
        SCOPED_TRACE(own.name);
        ASSERT_TRUE(open_script_library_file(own));
        record_as_mine();
        shown.clear();
        auto recording = start_session_recording(false);
        record_command("posterize", {7});
        // The library changes between start and save; the recording must still go to `own`.
        ASSERT_TRUE(open_script_library_file(other));
        type("Mine", key_return);
        save_recorded_session(std::move(recording));
        EXPECT_EQ(shown.size(), 1u) << "the user is asked about the one that is replaced";
        // Five words are a recording without commands. The one with posterize has six, which tells
        // the two scripts called "Mine" apart.
        EXPECT_EQ(words(*open_session_stream(find_script("Mine"), SessionKind::script)).size(), 5u);

        ASSERT_TRUE(open_script_library_file(own));
        ASSERT_EQ(script_names().size(), 1u);
        EXPECT_EQ(words(*open_session_stream(find_script("Mine"), SessionKind::script)).size(), 6u);
    }
}
