/*
 * Paints, saves and plays scripts, then loses the session or lets something fail, and compares
 * pixels and messages with those from before. In the fixture, crash() stores the live recording
 * and begins another, replay() plays a stored session to its end, and store_script() turns script
 * lines into one. Other tests put failing functions into swap_file_calls, throw from callbacks or
 * hold a file lock. The tests share globals such as current_picture, picture_list and
 * live_recording, so the pixels to compare with are taken before crash().
 */
#include "brush/dabs/dab_set.h"
#include "brush/paper/paper_library.h"
#include "brush/settings/brush_choice.h"
#include "brush/settings/brush_sliders.h"
#include "brush/settings/variant_loading.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/save_document.h"
#include "fileio/documents/save_scripts.h"
#include "foundation/dialogs/messages.h"
#include "materials/images/patterns.h"
#include "materials/records/attr_file.h"
#include "picture/tiles/swap_file.h"
#include "picture/view/canvas_overlays.h"
#include "platform/files/resources.h"
#include "script/sessions/script_library.h"
#include "script/tokens/command_registry.h"
#include "script/tokens/describe_rows.h"
#include "selection/floating/floating_commands.h"
#include "shell/documents/documents.h"
#include "shell/events/idle_steps.h"
#include "shell/tools/clone_source.h"
#include "shell/tools/tools.h"

#include "script/play_lines.h"
#include "support/whole_program.h"

#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <ranges>
#include <sys/file.h>
#include <unistd.h>

// Crashes, failed allocations, a failing swap disk and careless scripts must not cost pixels unnoticed.

using namespace canvora;

namespace {

struct LostWork : WholeProgram {
    const std::string folder = user_cache_folder();
    using Pixels = std::vector<uint32_t>;

    // Builds the expected text the way the program does, from the numbered string with p1 and p2
    // as its second and third parameters. The result is a list of one, so comparing it with
    // take_messages() also shows that nothing else was told.
    static Texts message(int number, std::string_view p1 = {}, std::string_view p2 = {})
    {
        mtb_set_param_text({}, p1, p2);
        return {replace_param_text(mtb_get_indexed_string(general_strings, number))};
    }
    // A level stroke from x 10 to right at height y. Tests give each stroke its own y, so that a
    // lost or repeated one shows in the pixels.
    static std::string stroke(int y, int right = 90)
    {
        return "stroke_start\npnt x 10 y " + std::to_string(y) + " time 1 prs 0.6\npnt x " + std::to_string(right) + " y "
             + std::to_string(y) + " time 30 prs 0.6\nstroke_end\n";
    }
    static void paint(int y) { ASSERT_TRUE(play(stroke(y))); }
    static void make_picture()
    {
        answer_dialog(1);
        run("New File");
    }
    // A failed ASSERT leaves just the function it stands in. After a failure here or in paint()
    // and replay(), the test that called goes on.
    void save_as(const std::string& name) const { ASSERT_TRUE(save_document_to(*current_picture, path_to_spec(folder + name))); }
    void open(const std::string& name) const { open_startup_document(folder + name); }

    // Loses all documents and returns the session of the run. A new one begins.
    static int crash()
    {
        // The slot is read first because the recording is moved away in the next line.
        const int session = live_recording->slot;
        store_recorded_session(std::move(live_recording), "");
        while (current_picture) {
            // Without unsaved changes there is nothing for close_document() to ask about. The loop
            // relies on each closing to make another picture current, or none.
            current_picture->changed = false;
            close_document();
        }
        start_live_session();
        return session;
    }
    static void replay(int session)
    {
        ASSERT_TRUE(play_script(session));
        // Plays the tokens right here instead of leaving them to the event loop, so the script has
        // ended when this returns.
        while (playback_is_running())
            play_next_token();
    }
    static int store_script(std::initializer_list<std::string> lines)
    {
        auto script = create_recording_stream(SessionKind::script);
        for (const std::string& text : lines) {
            TextCursor line;
            line.rest = text;
            EXPECT_TRUE(put_script_line(line, *script));
        }
        // The number returned is what replay() takes, just like the one from crash().
        return store_recorded_session(std::move(script), "Script");
    }
    static Picture& swapped_out_document()
    {
        Picture& document = new_document(1500, 1200);
        tile_pool_limit = 12;
        // The limit alone frees nothing yet, so the surplus is released at once: with 40 tiles in
        // the pool and a limit of 12, that is the bytes of 28. Later work on the picture then has
        // to go through the swap file.
        release_tiles_for_bytes((tiles_in_pool - tile_pool_limit) * tile_bytes);
        return document;
    }
};

}  // namespace

TEST_F(LostWork, ASessionEndsInThePictureFromItsLastSave)
{
    const std::string deep = std::string(200, 'a') + '/' + std::string(200, 'b') + '/';     // more than one text holds
    std::filesystem::create_directories(folder + deep);
    new_document(100, 80);
    save_as(deep + "sea.rif");
    // Ends the session that made the file, so that the next one knows it only as a file it has
    // opened.
    crash();

    open(deep + "sea.rif");
    // These two strokes are in the file when the replay begins, and the one at 60 is not. The
    // result must have each of the three once.
    for (int y : {20, 40}) {
        paint(y);
        run("Save File");
    }
    paint(60);
    const Pixels had = pixels();
    // A replay that carried out the recorded saves again would change this time and write over the
    // user's file.
    const auto saved = std::filesystem::last_write_time(folder + deep + "sea.rif");
    for (int crashes = 0; crashes < 2; ++crashes) {         // the replay is recorded too
        replay(crash());
        EXPECT_TRUE(pixels() == had);
        EXPECT_TRUE(current_picture->changed && current_picture->file.on_disk);
    }
    EXPECT_EQ(std::filesystem::last_write_time(folder + deep + "sea.rif"), saved);
}

TEST_F(LostWork, ASessionFindsItsOwnPicturesUnderTheirNewNames)
{
    std::filesystem::create_directory(folder + "other");
    std::vector<Picture*> documents;
    // Two names that differ only in case and folder, and one picture that is never saved, so a
    // name alone does not tell them apart.
    for (const char* name : {"lake.rif", "other/Lake.rif", ""}) {
        make_picture();
        documents.push_back(current_picture);
        if (*name)
            save_as(name);
    }
    const std::string untitled = current_picture->file.spec.name;
    std::vector<Pixels> had;
    for (Picture* document : documents) {
        activate_document(*document);
        // The strokes lie at 20, 40 and 60, one height for each document, so swapped pictures
        // cannot compare as equal.
        paint(20 + 20 * int(had.size()));
        had.push_back(pixels());
    }
    const int session = crash();

    new_document(100, 80).file.spec.name = untitled;        // the user's own
    // This picture is first in the list after the crash, so its pixels go to the front. They also
    // show that the replay did not paint into the picture that merely has the same name.
    had.insert(had.begin(), pixels());
    replay(session);
    std::vector<Pixels> restored;
    for (Picture& document : list_items<Picture>(picture_list)) {
        switch_to_document(document);
        restored.push_back(pixels());
    }
    EXPECT_TRUE(restored == had);

    take_recorded();
    // Case does not count in the search: skip 1 passes over lake.rif and reaches Lake.rif, and the
    // recording has the name as the picture spells it.
    EXPECT_TRUE(play("change_file \"LAKE.RIF\" skip 1"));
    EXPECT_EQ(take_recorded(), "change_file \"Lake.rif\" skip 1\n");
    // The name is not found, so the script has to end before its close. All four pictures are
    // still open.
    replay(store_script({"change_file \"Nobody\"", "close"}));
    EXPECT_EQ(take_messages(), message(660, "Nobody"));
    EXPECT_EQ(list_count(picture_list), 4);
}

// Scripts have the names of libraries; only the session of the run may count on their places.
TEST_F(LostWork, AReplayFindsLibrariesAndFilesOfOtherFolders)
{
    std::filesystem::create_directory(folder + "mine");
    for (const char* type : {"PAP", "BRS", "PTL"})
        std::filesystem::copy_file(program_folder() + "Canvora." + type, folder + "mine/Mine." + type);
    const std::string variant = variants_of_brush("Pens").front().name;
    const auto use_libraries = [&](const std::string& start) {
        ASSERT_TRUE(open_paper_file(path_to_spec(start + ".PAP")));
        choose_paper_item(1);
        ASSERT_TRUE(select_brush_variant_by_names({path_to_spec(start + ".BRS"), "Pens", variant}, true));
        ASSERT_TRUE(open_record_library(pattern_library, path_to_spec(start + ".PTL")));
    };
    take_recorded();
    use_libraries(folder + "mine/Mine");
    const std::string recorded = take_recorded();
    // The recorded lines name the libraries without their folder. The replay below must find them
    // all the same.
    EXPECT_EQ(recorded.find("/mine/"), std::string::npos) << recorded;
    make_picture();
    save_as("mine/sea.rif");
    run("Close");
    make_picture();
    // The default folder is now the one above mine, where there is no sea.rif, so the bare name
    // would not lead to the file.
    mtb_pb_set_default_dir(path_to_spec(folder).volume, path_to_spec(folder).folder);
    ASSERT_TRUE(play("clone_open \"" + folder + "mine/sea.rif\""));

    const int session = crash();
    // Chooses the program's own libraries after the crash. Otherwise those from mine would still
    // be open, and the checks would pass even if the replay opened nothing.
    use_libraries(program_folder() + "Canvora");
    replay(session);
    EXPECT_EQ(take_messages(), Texts());
    EXPECT_EQ(file_path(paper_choice.library), folder + "mine/Mine.PAP");
    EXPECT_EQ(file_path(brush_library.file), folder + "mine/Mine.BRS");
    EXPECT_EQ(file_path(pattern_library.file->spec), folder + "mine/Mine.PTL");
    EXPECT_EQ(current_picture->file.spec.name, "sea.rif");
}

TEST_F(LostWork, AScriptFindsItsPictureWithoutTheUsersOfThatName)
{
    Picture& of_the_user = new_document(100, 80);
    of_the_user.file.spec.name = "Sky";
    const auto script = create_memory_recording();
    script->active = true;
    const auto make_own = [] {
        return play("new_3 \"Sky\" width 100 height 80 resolution 72 width_unit 1 height_unit 1 resolution_unit 1 "
                    "paper_color red 255 green 255 blue 255 movie 0 frames 1");
    };
    ASSERT_TRUE(make_own());
    Picture& first = *current_picture;
    ASSERT_TRUE(make_own());
    // Back to the first of two pictures with the same name, while the user's has that name too.
    // The recorded step has to tell the three apart.
    activate_document(first);
    paint(20);
    const Pixels had = pixels();
    // A copy, because the recording stays active while the loop plays.
    const std::vector<uint8_t> steps = script->tokens;
    // The steps must have the same result whether the user's picture is open and counted or not.
    for (const bool is_open : {true, false}) {
        SCOPED_TRACE(is_open);
        if (!is_open) {
            switch_to_document(of_the_user);
            of_the_user.changed = false;
            ASSERT_TRUE(close_document());
        }
        for (Picture& document : list_items<Picture>(picture_list))
            document.made_by_script = false;        // as when the user starts a script
        EXPECT_TRUE(play_tokens(steps));
        EXPECT_TRUE(pixels() == had);
    }
}

// Scripts without the mark count as they always did, so that they never go on in a picture of the user.
TEST_F(LostWork, AScriptCountsPicturesOfOneNameAsWhenItWasRecorded)
{
    const std::string sky = "new_3 \"Sky\" width 100 height 80 resolution 72 width_unit 1 height_unit 1 resolution_unit 1 "
                            "paper_color red 255 green 255 blue 255 movie 0 frames 1\n";
    const std::string drag = "create_floater x 0 y 0 width 9 height 9\nfloating_duplicate_selection into \"Sky\" skip ";
    // Without the mark, skip 1 counts in the order of the list: it passes over the user's Sky,
    // which was made first, and reaches the script's own. With own_first the script's own is
    // counted first, so skip 1 passes over that one and reaches the user's.
    const struct { std::string steps; bool on_the_users; } cases[] = {
        {"change_file \"Sky\" skip 1\n", false},  {"change_file \"Sky\" skip 1 own_first\n", true},
        {"change_file \"Sky\"\n", false},         {"set_clone_source \"Sky\" skip 1\n", false},
        {drag + "1\n", false},                     {drag + "1 own_first\n", true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.steps);
        new_document(100, 80);
        // Pictures of earlier rounds must not be counted as Sky too.
        for (Picture& document : list_items<Picture>(picture_list))
            document.file.spec.name = "Earlier";
        Picture& of_the_user = *current_picture;
        of_the_user.file.spec.name = "Sky";
        of_the_user.made_by_script = false;
        ASSERT_TRUE(play(sky));
        Picture& own = *current_picture;
        // Makes a third picture current. Otherwise change_file could find the right one already in
        // front, and the floater would begin in its own target.
        new_document(100, 80);
        take_recorded();
        ASSERT_TRUE(play(c.steps));
        Picture& meant = c.on_the_users ? of_the_user : own;
        // Each command leaves a different trace: change_file the current picture, set_clone_source
        // the clone source, and the drag an object in the picture it went to.
        const bool is_meant = c.steps.starts_with("change") ? current_picture == &meant
                            : c.steps.starts_with("set") ? clone_source_picture == &meant : !list_is_empty(meant.objects);
        EXPECT_TRUE(is_meant);
    }

    const auto script = create_memory_recording();
    script->active = true;
    Picture& of_the_user = new_document(100, 80);
    // The first Lake is made after script has begun but before later has; the second is made after
    // both. So both pictures are script's own, while later owns just the second.
    const auto later = create_memory_recording();
    later->active = true;
    of_the_user.file.spec.name = "Lake";
    new_document(100, 80).file.spec.name = "Lake";
    ASSERT_TRUE(play("create_floater x 0 y 0 width 9 height 9"));
    // Only the three steps that follow are to be compared.
    script->tokens.clear();
    later->tokens.clear();
    ASSERT_TRUE(copy_selected_objects_into(of_the_user));
    set_clone_source_image(&of_the_user);
    activate_document(of_the_user);
    // For later, its own second Lake is counted first, so the first Lake comes after 1 and needs
    // the mark. For script both are its own, so the first is at 0 and needs none.
    EXPECT_EQ(recorded_lines(*later), "floating_duplicate_selection into \"Lake\" skip 1 own_first\n"
                                      "set_clone_source \"Lake\" skip 1 own_first\nchange_file \"Lake\" skip 1 own_first\n");
    EXPECT_EQ(recorded_lines(*script), "floating_duplicate_selection into \"Lake\" skip 0\n"
                                       "set_clone_source \"Lake\"\nchange_file \"Lake\"\n");
}

TEST_F(LostWork, AReplayTellsWhatItCannotRestore)
{
    make_picture();
    paint(20);
    save_as("sea.rif");
    // The undone stroke was made before the save. The replay goes on from the saved file, where
    // there is no such step to take back.
    run("Undo");
    replay(crash());
    EXPECT_EQ(take_messages(), message(661, "sea.rif"));

    crash();
    open("sea.rif");
    Picture& source = *current_picture;
    // The clone is made from the picture as it was opened. The save that follows leaves a file
    // with one stroke more, so the replay cannot make the same clone from it.
    run("Clone");
    activate_document(source);
    paint(40);
    run("Save File");
    replay(crash());
    EXPECT_EQ(take_messages(), message(663, "sea.rif"));
}

// The file has later pixels than those that the steps before the save were made for.
TEST_F(LostWork, StepsBeforeASaveStopNothingAndItsSelectionComesBack)
{
    make_picture();
    ASSERT_TRUE(play("portfolio_place \"Leaf\" x 30 y 20"));
    save_as("sea.rif");
    crash();

    open("sea.rif");
    // The file saved below has its leaf already dropped, so these steps do not fit it when they
    // are played again. They must neither end the replay nor cause a message.
    run("Drop");
    ASSERT_TRUE(play("generate_mask 4\nselect_mask mask_type 0 index 1"));
    paint(40);
    select_tool(magic_wand_tool);
    click({60, 40});
    select_tool(brush_tool);
    run("Save File");
    const Pixels saved = pixels();
    // Changes just what the wand has selected. If the replay lost the selection, other pixels
    // would change and the comparison below would fail.
    ASSERT_TRUE(play("negative"));
    const Pixels had = pixels();
    // The count is of equal pixels, and the rest are the changed ones: 70 equal out of 100 give
    // 30. Neither none nor all may have changed, or the result would say nothing about the
    // selection.
    const size_t changed = saved.size() - size_t(std::ranges::count(std::views::iota(size_t(0), had.size()), true, [&](size_t i) {
        return had[i] == saved[i];
    }));
    EXPECT_GT(changed, 0u);
    EXPECT_LT(changed, had.size()) << "the wand selected a part";
    for (int crashes = 0; crashes < 2; ++crashes) {
        replay(crash());
        EXPECT_TRUE(pixels() == had);
        EXPECT_EQ(take_messages(), Texts());
    }
}

TEST_F(LostWork, AMissingFileCostsOnlyItsOwnPicture)
{
    make_picture();
    save_as("gone.rif");
    crash();

    make_picture();
    Picture& first = *current_picture;
    const std::string first_name = first.file.spec.name;
    open("gone.rif");
    paint(20);
    ASSERT_TRUE(play("rectangle_selection top 5 left 5 bottom 40 right 50 style 0\ncopy\ndeselect"));
    run("Clone");
    paint(30);
    activate_document(first);
    paint(40);
    const Pixels had = pixels();
    // The pixels were taken before this step, because what it pastes comes from the lost file and
    // cannot return.
    ASSERT_TRUE(play("paste left 20 top 20"));          // of what is gone
    std::filesystem::remove(folder + "gone.rif");

    replay(crash());
    // The opened picture and its clone are both gone, while the untitled one is back with its
    // stroke at 40.
    ASSERT_EQ(list_count(picture_list), 1);
    EXPECT_TRUE(pixels() == had);
    const Texts told = take_messages();
    ASSERT_EQ(told.size(), 2u);                         // the first says that the file can't be opened
    // The 1 after the name of the first picture agrees with the one step that it lost, the paste.
    for (const std::string& name : {std::string("“gone.rif” "), std::string("gone.rif” 2 ("), "“" + first_name + "” 1"})
        EXPECT_NE(told[1].find(name), std::string::npos) << told[1];
}

TEST_F(LostWork, AReplayTellsThatABitmapWasSavedOver)
{
    make_picture();
    save_as("sea.rif");
    crash();
    open("sea.rif");
    // The session now has a bitmap copy at the very path it opened the picture from, so the replay
    // must say that it can't rely on that file.
    record_bitmap_copy(path_to_spec(folder + "sea.rif"));
    replay(crash());
    EXPECT_EQ(take_messages(), message(663, "sea.rif"));
}

TEST_F(LostWork, ARevertKeepsItsAnswerAboutPaths)
{
    make_picture();
    save_as("sea.rif");
    paint(20);
    answer_alert(1);
    take_recorded();
    run("Revert");
    // The answer is recorded with the step, so that a script can play without asking again.
    EXPECT_EQ(take_recorded(), "revert convert_paths 0\n");
    take_messages();
    // The form without an answer has to play as well as the one with it.
    EXPECT_TRUE(play("revert\nrevert convert_paths 1"));
}

TEST_F(LostWork, AScriptRevertsUnsavedWorkOnlyIfTheUserAgrees)
{
    new_document(100, 80);
    save_as("sea.rif");
    const Pixels saved = pixels();
    paint(20);
    const int script = store_script({"revert"});
    // The refusal comes first, because after an agreed revert there is no unsaved stroke left to
    // ask about. Button 2 has to keep the stroke, button 1 to bring back the saved pixels.
    for (const int button : {2, 1}) {
        answer_alert(button);
        replay(script);
        EXPECT_EQ(take_messages().size(), 1u);
        EXPECT_EQ(pixels() == saved, button == 1);
    }
}

TEST_F(LostWork, ADroppedFileWaitsForTheScript)
{
    new_document(100, 80);
    save_as("sea.rif");
    crash();
    new_document(30, 30);
    ASSERT_TRUE(play_script(store_script({"delay 0", "close"})));
    host::Event drop = Desktop::input(host::Kind::drop, 10, 10);
    drop.paths = {folder + "sea.rif"};
    // The script has started but not yet reached its close. If the file were opened at once, close
    // would hit it instead of the small picture.
    host::inject(drop);
    while (playback_is_running())
        handle_events();
    // One more round for the drop, which had to wait until the playback was over.
    handle_events();
    ASSERT_EQ(list_count(picture_list), 1);
    EXPECT_EQ(current_picture->file.spec.name, "sea.rif");
}

TEST_F(LostWork, AFailedAllocationEndsOnlyWhatAskedForIt)
{
    new_document(100, 80);
    paint(20);
    const Pixels had = pixels();

    // The first of three places where memory runs out: inside the dialog that Ctrl+N opens.
    // Afterwards the dialog must count as closed.
    answer_dialog([](Dialog*) -> int { throw std::bad_alloc(); });
    key(0, 'n', host::control);
    EXPECT_EQ(take_messages(), message(not_enough_memory));
    EXPECT_FALSE(dialog_is_open());

    tool_actions[brush_tool].press = [](Event&) { return true; };
    // The drag goes over three points, yet one message is expected: the first failure has to end
    // the whole gesture.
    tool_actions[brush_tool].drag = [](Event&) { throw std::bad_alloc(); };
    tool_actions[brush_tool].release = nullptr;
    drag({{10, 10}, {30, 10}, {50, 10}});
    EXPECT_EQ(take_messages(), message(not_enough_memory));

    static const ScriptCommand failing[] = {
        {"pop_art", no_rule, "", {}, [](const PlayedToken&) -> bool { throw std::bad_alloc(); }}};
    register_script_commands(failing);
    // The close after the failing command must not be played, or the picture would be gone for the
    // checks below.
    replay(store_script({"pop_art", "close"}));
    EXPECT_EQ(take_messages(), message(not_enough_memory));
    EXPECT_FALSE(current_playback());

    EXPECT_TRUE(pixels() == had);
    // Commands and saving still work, so none of the three failures has left the program in a busy
    // state.
    EXPECT_TRUE(is_enabled("Save As File"));
    save_as("sea.rif");
}

// The libraries write theirs to the standard error, which may be a pipe.
TEST_F(LostWork, AWarningThatNobodyReadsEndsNothing)
{
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    close(ends[0]);
    // Writing to a pipe without a reader raises SIGPIPE, which by default ends the process. To
    // come back with -1, the program must have set that signal aside.
    EXPECT_EQ(write(ends[1], "?", 1), -1);
}

TEST_F(LostWork, SingleSwapFailuresCostNothing)
{
    swapped_out_document();
    ASSERT_TRUE(play(stroke(115, 1400)));
    const Pixels painted = pixels();
    run("Undo");
    // Static, because the functions below have to do without captures to fit into swap_file_calls.
    // Reads and writes share the count.
    static int calls = 0;
    swap_file_calls.read = [](int file, void* bytes, size_t count, off_t offset) {
        errno = EIO;
        // If call 3 fails, calls 4 and 5 go through, so a second try succeeds. A failure must
        // therefore not change the pixels of the stroke.
        return ++calls % 3 == 0 ? -1 : pread(file, bytes, count, offset);
    };
    swap_file_calls.write = [](int file, const void* bytes, size_t count, off_t offset) {
        errno = EIO;
        return ++calls % 3 == 0 ? -1 : pwrite(file, bytes, count, offset);
    };
    EXPECT_TRUE(play(stroke(115, 1400)));
    EXPECT_TRUE(pixels() == painted);
    // More than 30 calls mean at least ten failures. With fewer, the stroke might have got by
    // without the swap file.
    EXPECT_GT(calls, 30);
    for (const auto& file : std::filesystem::directory_iterator(folder))
        EXPECT_NE(file.path().extension(), ".TMP") << "a crash would leave it behind";
}

TEST_F(LostWork, AFailingSwapDiskEndsTheStrokeAndProtectsTheFile)
{
    Picture& document = swapped_out_document();
    save_as("sea.rif");
    const SwapFileCalls calls = swap_file_calls;
    // Reads of 0 bytes look like the end of the file, and trying again does not help. The stroke
    // must fail, with a single message for all the tiles that could not be read.
    swap_file_calls.read = [](int, void*, size_t, off_t) { return ssize_t(0); };
    EXPECT_FALSE(play(stroke(115, 1400)));
    const Texts told = take_messages();
    EXPECT_EQ(std::ranges::count(told, message(75)[0]), 1);
    EXPECT_TRUE(document.file.incomplete) << "Save must ask for a name";
    swap_file_calls = calls;
}

TEST_F(LostWork, StrokesWithoutUndoAreReportedOnce)
{
    swapped_out_document();
    // Unlike read and write, this call returns the error number itself. The strokes must succeed
    // even so, and the message waits for the idle steps.
    swap_file_calls.reserve = [](int, off_t, off_t) { return ENOSPC; };
    paint(20);
    paint(40);
    run_idle_steps(false);
    EXPECT_EQ(take_messages(), message(249));
}

TEST_F(LostWork, ASecondCopyRecordsIntoItsOwnFile)
{
    // A copy, because it is needed again after shut_down_scripts().
    const FileSpec library = script_library.spec;
    // A flock belongs to the opened file and not to the process, so a second open in this process
    // meets the lock just as another running copy would.
    const int other_copy = ::open(file_path(library).c_str(), O_RDWR);
    EXPECT_NE(flock(other_copy, LOCK_EX | LOCK_NB), 0);
    shut_down_scripts();
    ASSERT_EQ(flock(other_copy, LOCK_EX | LOCK_NB), 0);
    // With the lock held elsewhere, the library must not be created anew over the other copy's
    // file. The program then gets one of its own under another name.
    EXPECT_FALSE(create_script_library(library));
    EXPECT_EQ(take_messages(), message(665, library.name));
    std::string kept_as;
    EXPECT_TRUE(open_own_script_library(library, kept_as));
    EXPECT_EQ(take_messages(), message(664, library.name, "Canvora 2.SSD"));
    close(other_copy);
}

TEST_F(LostWork, ASaveRemovesOnlyWhatDeadProcessesLeft)
{
    // The number after the name is a process id. Linux gives out none as high as 99999999, so that
    // file is a leftover, while the one with getpid() belongs to a living process. The last has an
    // extension and may be someone's picture.
    const struct { std::string name; bool stays; } files[] = {
        {".canvora-99999999-0", false}, {".canvora-" + std::to_string(getpid()) + "-7", true}, {".canvora-99999999-0.rif", true}};
    for (const auto& file : files)
        std::ofstream(folder + file.name) << "half a picture";
    new_document(10, 10);
    save_as("sea.rif");
    for (const auto& file : files)
        EXPECT_EQ(std::filesystem::exists(folder + file.name), file.stays) << file.name;
}

TEST_F(LostWork, PlayedAndStoredBrushValuesAreHeldToTheirSliders)
{
    ASSERT_TRUE(play("advance_slider -1\nmin_advance_slider -1\nsize_slider 8.3\nplus_or_minus_size_slider 100"));
    const BrushSettings played = current_brush;
    // Values outside a slider are not refused but moved to its nearest end: the -1 becomes 655 for
    // spacing and 6554 for min_spacing, and the 100 comes down to fixed_one.
    EXPECT_EQ(played.method.spacing, 655);
    EXPECT_EQ(played.method.min_spacing, 6554);
    EXPECT_EQ(brush_size_sliders(played.dab), (BrushSizeSliders{433853, fixed_one}));

    BrushVariant damaged;
    damaged.method.spacing = -fixed_one;
    damaged.method.bristle_count = 30000;
    // Loading succeeds with the damaged values and holds them to the same limits: spacing ends at
    // 655 as it did when played, and the 30000 bristles become 30.
    ASSERT_TRUE(load_brush_variant(damaged));
    EXPECT_EQ(current_brush.method.spacing, 655);
    EXPECT_EQ(current_brush.method.bristle_count, 30);
}

TEST_F(LostWork, ShippedVariantsLieWithinTheirSliders)
{
    // Goes through a copy of the names, so that choosing a brush cannot disturb the loop.
    for (const std::string& brush : std::vector(brush_library.brushes)) {
        for (int variant = 0; variant < int(variants_of_brush(brush).size()); ++variant) {
            ASSERT_TRUE(choose_brush_in_drawer(brush) && switch_brush_variant(variant));
            // Loading holds values to their sliders, so a shipped variant with a value outside
            // would differ from its stored form here.
            EXPECT_TRUE(current_brush == BrushSettings(*stored_brush_variant())) << current_variant_name();
        }
    }
}

TEST_F(LostWork, TheCancelKeyEndsAPlayedStrokeAndASlowBuild)
{
    new_document(100, 80);
    const auto script = create_memory_recording();
    script->active = true;
    paint(20);
    script->active = false;
    run("Undo");
    ASSERT_TRUE(start_playback(open_memory_session(script->tokens), SessionKind::script));
    // Begins the stroke before the key arrives, so that the cancellation meets one that is half
    // done. The pixel at 80 lies near its end and must stay white.
    play_next_token();
    Desktop::ms += 100;
    Desktop::key(0, '.', host::control);
    play_next_token();
    EXPECT_FALSE(current_playback());
    EXPECT_EQ(pixel(80, 20), 0xFFFFFFu);

    ASSERT_TRUE(play("size_slider 6.6\nplus_or_minus_size_slider 1"));
    Desktop::key(0, '.', host::control);
    EXPECT_FALSE(build_dab_set(current_brush.dab));
    // The set that was given up has to be built again later, and the cancel flag must be down, or
    // the next long work would end at once.
    EXPECT_TRUE(dab_set_is_stale());
    EXPECT_FALSE(user_abort);
}

TEST_F(LostWork, BadTokensEndAScriptWithTheRightMessage)
{
    // A width of 0 makes no picture, and the user is told.
    replay(store_script({"new_3 \"\" width 0 height 20 resolution 72 width_unit 1 height_unit 1 resolution_unit 1 "
                         "paper_color red 0 green 0 blue 0 movie 0 frames 0"}));
    EXPECT_EQ(take_messages(), message(662));

    const uint8_t value[4] = {};
    std::vector<uint8_t> tokens;
    // The code of the sliders with the sub-code of another command. No command answers to this
    // pair, so playing fails, and here without a message.
    append_token(tokens, {slider_code, TokenName("brush_tip").sub_code, value});
    EXPECT_FALSE(play_now(open_memory_session(tokens), SessionKind::script));
    EXPECT_EQ(take_messages(), Texts());
}

TEST_F(LostWork, ColorAndCloneSourceTokensHaveLabelledRows)
{
    const uint8_t zeros[4] = {};
    for (const TokenName name : {TokenName("color"), TokenName("hue_variability_slider"), TokenName("value_variability_slider"),
                                 TokenName("random_cloning"), TokenName("printable_colors_only"),
                                 TokenName("set_clone_source")}) {
        DescribeRows rows;
        // The value is plain zeros because the test asks just for the label: one row for each
        // token, and not an empty one.
        ASSERT_TRUE(describe_token({name.code, name.sub_code, zeros}, rows));
        ASSERT_EQ(rows.rows.size(), 1u);
        EXPECT_NE(rows.rows[0].label, "");
    }
}
