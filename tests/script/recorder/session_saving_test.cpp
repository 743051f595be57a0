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
    Desktop::ms += 20;
    Desktop::key(last_key, last_key == key_return ? '\r' : 27);
}

}  // namespace

TEST_F(Scripts, GetTheirNamesFromTheUser)
{
    Desktop desktop;
    record("Mine", {});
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
    EXPECT_EQ(words(*open_session_stream(find_script("Sketch\\a"), SessionKind::script)).back(), "end_time");

    recording = start_session_recording(false);
    type("", key_escape);
    save_recorded_session(std::move(recording));
    EXPECT_EQ(script_names().size(), 1u);
}
