#include "script/played_commands.h"

#include "foundation/dialogs/net_hooks.h"
#include "picture/feature_hooks.h"
#include "platform/base/time.h"
#include "shell/events/idle_steps.h"

using namespace canvora;

namespace {

std::vector<uint16_t> sent;

}  // namespace

TEST_F(Scripts, RecordingsTakeWhatIsDone)
{
    auto active = create_memory_recording(), other = create_memory_recording();
    active->active = true;
    record_command("negative");
    {
        RecordingPause outer;
        record_command("fill");
        { RecordingPause inner; }
        record_command("fill");
    }
    record_command("posterize", {8});
    put_command(*other, "sel_none");
    EXPECT_EQ(words(*active), (std::vector<std::string>{"negative", "posterize"}));
    EXPECT_EQ(words(*other), std::vector<std::string>{"sel_none"});
    EXPECT_EQ(active->tokens, (Bytes{0, 24, 0, 0, 0, 0, 0, 8, 0, 23, 0, 0, 0, 0, 0, 10, 0, 8}));
    EXPECT_EQ(other->tokens, (Bytes{0, 30, 0, 1, 0, 0, 0, 8}));
}

TEST_F(Scripts, OnlyWhoHasTheFloorRecords)
{
    using Floor = NetHooks::Floor;
    static Floor floor;
    net_hooks.floor = [] { return floor; };
    auto local = create_memory_recording();
    local->active = true;
    auto net = create_net_recording([](const Token& token) { sent.push_back(token.code); });
    auto script = create_memory_recording();
    put_command(*script, "negative");

    const struct { const char* what; Floor who; bool plays, from_net; size_t to_local, to_net; } cases[] = {
        {"own work", Floor::ours, false, false, 1, 1},       {"others have the floor", Floor::others, false, false, 0, 0},
        {"own script", Floor::ours, true, false, 0, 1},      {"what others sent", Floor::ours, true, true, 0, 0},
        {"a script, alone", Floor::nobody, true, false, 1, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        floor = c.who;
        local->tokens.clear();
        sent.clear();
        if (c.plays)
            start_playback(open_memory_session(script->tokens), SessionKind::script, c.from_net);
        record_command("negative");
        EXPECT_EQ(local->tokens.size(), 8 * c.to_local);
        EXPECT_EQ(sent.size(), c.to_net);
        end_playback();
    }
}

TEST_F(Scripts, SessionsBeginWithWhatAReplayNeeds)
{
    artist_name = "Ada";
    brush_hooks.put_state = [](Recording& recording) { put_command(recording, "negative"); };
    live_recording = create_memory_recording();
    live_recording->active = true;
    auto recording = start_session_recording(true);
    ASSERT_TRUE(recording);
    auto stream = open_session_entry_for_reading(file, recording->slot);
    EXPECT_EQ(words(*stream), (std::vector<std::string>{"is_canvora_3", "script_version_number", "artist_name", "start_time",
                                                        "start_random", "negative"}));
    EXPECT_EQ(words(*live_recording), std::vector<std::string>{"script_version_number"});
    record_command("fill");
    const int number = store_recorded_session(std::move(recording), "Mine");
    EXPECT_EQ(find_script("Mine"), number);

    // Another one of that name takes its place.
    auto again = start_session_recording(false);
    store_recorded_session(std::move(again), "Mine");
    EXPECT_EQ(script_names().size(), 1u);
    EXPECT_EQ(words(*open_session_stream(find_script("Mine"), SessionKind::script)).size(), 4u);
    discard_recorded_session(start_session_recording(false));
    EXPECT_EQ(script_names().size(), 1u);
}

TEST_F(Scripts, FullDiskIsToldOnceWhenIdle)
{
    auto recording = start_session_recording(false);
    {
        FullDisk disk(3 * 65536);
        for (int i = 0; i < 40'000; ++i)
            record_command("posterize", {i});
        EXPECT_TRUE(shown.empty()) << "not in the middle of a stroke";
        run_idle_steps(false);
        run_idle_steps(false);
    }
    EXPECT_EQ(shown, std::vector{mtb_get_indexed_string(1, 602)});
    delete_script(recording->slot);         // another one would get its place
    const int number = store_recorded_session(std::move(recording), "Cut");
    const size_t kept = words(*open_session_stream(number, SessionKind::script)).size();
    EXPECT_GT(kept, 10'000u);
    EXPECT_LT(kept, 20'000u);
}

TEST_F(Scripts, AreToldToBeLostWhenABackupIsCopiedOverThem)
{
    const std::string backup = path() + ".backup";
    std::filesystem::copy_file(path(), backup);
    auto recording = start_session_recording(false);
    run_idle_steps(false);
    std::filesystem::copy_file(backup, path(), std::filesystem::copy_options::overwrite_existing);
    run_idle_steps(false);
    EXPECT_EQ(shown, std::vector{mtb_get_indexed_string(1, 679)});
}

TEST_F(Scripts, ACutRecordingReplacesNoWholeOne)
{
    const int whole = store_recorded_session(start_session_recording(false), "Walk");
    auto recording = start_session_recording(false);
    {
        FullDisk disk(3 * 65536);
        for (int i = 0; i < 40'000; ++i)
            record_command("posterize", {i});
        const int cut = store_recorded_session(std::move(recording), "Walk");
        EXPECT_EQ(find_script("Walk (2)"), cut);
    }
    ASSERT_EQ(find_script("Walk"), whole);
    EXPECT_EQ(words(*open_session_stream(whole, SessionKind::script)).size(), 4u);
}

TEST_F(Scripts, IdleTimeStoresWhatWasRecorded)
{
    auto recording = start_session_recording(false);
    record_command("posterize", {3});
    run_idle_steps(false);
    const auto crash = [&] {
        const FileSpec copy = new_file("Crash.SSD");
        std::filesystem::copy_file(path(), new_file_path(copy));
        return open_session_file(copy, true);
    };
    EXPECT_EQ(words(*open_session_entry_for_reading(crash(), recording->slot)).back(), "posterize");

    SessionEntry& entry = *get_session_entry(*file, recording->slot);
    entry.flags |= automatic_session;
    entry.created += 30 * 86400;
    file->changed = true;
    run_idle_steps(false);
    EXPECT_EQ(get_session_entry(*crash(), recording->slot)->created, entry.created) << "today the clock is a month back";
    entry.created -= 60 * 86400;
    file->changed = true;
    run_idle_steps(false);
    script_library.sessions = crash();
    start_live_session();
    EXPECT_EQ(words(*open_session_entry_for_reading(script_library.sessions, recording->slot)).back(), "posterize")
        << "the program had run for long";
}

TEST_F(Scripts, EachRunHasASessionForSomeDays)
{
    const uint32_t now = mtb_date_to_seconds(mtb_get_time());
    const struct { const char* name; uint16_t flags; uint32_t age; } old[] = {
        {"last week", automatic_session, 7 * 86400}, {"this morning", automatic_session, 3600}, {"a script", 0, 7 * 86400}};
    for (const auto& session : old) {
        SessionEntry& entry = *get_session_entry(*file, record(session.name, {}));
        entry.flags = session.flags;
        entry.created = now - session.age;
    }
    session_keep_days = 2;
    start_live_session();
    EXPECT_EQ(find_script("last week"), -1);
    EXPECT_GE(find_script("this morning"), 0);
    EXPECT_GE(find_script("a script"), 0);
    record_command("negative");
    script_recording = start_session_recording(false);
    record_command("fill");
    shut_down_scripts();

    EXPECT_FALSE(script_library.sessions || live_recording || script_recording);
    reopen();
    std::vector<size_t> tokens;
    for (int slot : used_session_entries(*file))
        tokens.push_back(words(*open_session_entry_for_reading(file, slot)).size());
    // header, random state, fill, version of the script, end; header, fill, end
    EXPECT_EQ(tokens, (std::vector<size_t>{9, 0, 0, 6}));
    EXPECT_TRUE(shown.empty());
}
