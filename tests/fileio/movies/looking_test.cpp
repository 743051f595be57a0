/*
 * Tests that looking at a movie leaves the current frame's pixels, objects and undo steps alone,
 * and that work reaches the file when a frame is left or saved. A typical test builds a small
 * movie with movie_of, which ends on frame 0, draws a half-black shape, floats a part or types
 * text, and then compares checksums of the picture with pixels read back from the file. Objects
 * come along when the user steps: they are merged into the frame that is left and remain objects
 * on the next one. Later tests cover Revert, clone sources, scripts, lost files and a file that
 * can't grow.
 */
#include "fileio/documents/revert_document.h"
#include "fileio/documents/save_document.h"
#include "fileio/movies/frame_edits.h"
#include "fileio/movies/movie_documents.h"
#include "fileio/movies/movie_fixture.h"
#include "fileio/movies/whole_movie.h"
#include "mixed/document_sums.h"
#include "picture/undo/undo.h"
#include "script/recorder/recording.h"
#include "script/recorder/script_text.h"
#include "shell/documents/document_scripts.h"
#include "shell/tools/brush_draw_style.h"
#include "shell/tools/tools.h"

#include <sys/resource.h>

#include <csignal>

using namespace canvora;

// Looking at a movie, and stepping back, must not change what was drawn.
struct Looking : MovieTest {
    // Black at opacity 0.5 halves each channel, rounding down: 0xFF becomes 0x7F, so red turns
    // into 0x7F0000. A shape drawn twice would give about 0x3F, which is how these tests notice
    // double drawing.
    static constexpr uint32_t half_black = 0x7F7F7F;
    // Covers columns 100 to 130 over the full height, so it includes x 125, y 10, the pixel that
    // stored() reads by default.
    static constexpr std::string_view half_black_shape =
        "make_shape type 101 top 0 left 100 bottom 20 right 130 flags 0\n"
        "set_shape_attr recordlist 1 0 0 0 0 0 0 1 1 1 0 0 0\n"
        "stroke 0\nfill 1\nfill_color red 0 green 0 blue 0\nfill_opacity 0.5\nend_shape_attributes\n";

    // The part moves from columns 0-20 to 30-50, clear of the shape and of the pixel stored()
    // reads. A failing ASSERT_TRUE leaves only this helper; the calling test goes on.
    static void float_part() { ASSERT_TRUE(play("rectangle_selection top 0 left 0 bottom 20 right 20 style 0\n"
                                                "float_selection top 0 left 0 bottom 20 right 20\nfloat_move_delta x 30 y 0")); }
    static void draw_shape() { ASSERT_TRUE(play(half_black_shape)); }
    static void type(std::u32string_view text)
    {
        select_tool(text_tool);
        click({70, 15});
        for (const char32_t character : text)
            key(0, character);
    }
    static std::string state() { return checksums() + ", " + state_in_words(); }
    static void page(uint16_t code, char32_t character) { key(code, character); }
};

TEST_F(Looking, KeepsFramesObjectsAndUndoSteps)
{
    // The entries run in order on the same movie, so the second "Tracing Paper" switches off what
    // the first switched on. Stopping on the shown frame during the sixth of five frames lands on
    // frame 0 again, the one that was left.
    const struct { const char* what; std::function<void()> look; } looks[] = {
        {"play", [] { play_for(7); }},
        {"stop on the same frame", [] { play_for(6, ','); }},
        {"Tracing Paper", [] { run("Tracing Paper"); }},
        {"no Tracing Paper", [] { run("Tracing Paper"); }},
        {"Home", [] { page(key_home, char_home); }},
        {"Go To Frame", [] { answer_dialog(1); run("Go To Frame"); }},
        {"as a nozzle", [] {
            // Taken before the command, because the nozzle becomes the current picture.
            Picture& document = *current_picture;
            run("Make Nozzle From Movie");
            EXPECT_EQ(pixel(125, 10), half_black);
            // Without the mark, closing has no unsaved work to ask about.
            current_picture->changed = false;
            ASSERT_TRUE(close_document());
            activate_document(document);
        }},
    };
    movie_of({white, green, blue, red, white});
    draw_shape();
    float_part();
    type(U"Hi");
    // Taken while the objects are still unsaved, so a look that quietly writes the current frame
    // shows up as a difference.
    const std::string file_before = bytes_of(path("a.frm")), before = state();
    for (const auto& c : looks) {
        SCOPED_TRACE(c.what);
        c.look();
        EXPECT_EQ(state(), before);
        EXPECT_EQ(bytes_of(path("a.frm")), file_before);
    }
    // Changes of other frames leave this one alone, too.
    EXPECT_TRUE(add_frames(movie(), 1, 1));
    // Traced: the added frame gives white, new, green, blue, red, white; erasing index 2 turns
    // green white; deleting index 1 removes the new frame. Index 0 stays white in the file, since
    // its objects aren't written until it is left.
    EXPECT_TRUE(erase_frames(movie(), 2, 1));
    EXPECT_TRUE(delete_frames(movie(), 1, 1));
    EXPECT_EQ(state(), before);
    EXPECT_EQ(stored(), Colors({white, white, blue, red, white}));
    const Colors seen = pixels();
    page(key_page_up, char_page_up);
    page(key_page_down, char_page_down);
    EXPECT_EQ(stored()[0], half_black);
    // Leaving the frame merged the objects into it, so deleting the floaters that are still there
    // must not change how the picture looks.
    run("Select All Floaters");
    ASSERT_TRUE(play("delete"));
    EXPECT_EQ(pixels(), seen);
}

TEST_F(Looking, PlaybackEndsWithNewThumbnails)
{
    FrameStack& stack = movie_of({red, red});
    paint(blue);
    const std::string file_before = bytes_of(path("a.frm"));
    play_for(3);
    // The thumbnail must show the unsaved blue, although the file still holds red for this frame.
    EXPECT_EQ(stack.thumbnails[size_t(stack.current_slot)][0] & 0xFFFFFF, blue);
    EXPECT_EQ(bytes_of(path("a.frm")), file_before) << "the frame isn't left";
}

// What came along from another frame comes back as it was; the rest is gone.
TEST_F(Looking, RevertTakesBackWhatWasDoneToTheFrame)
{
    // Each case starts from the state that the previous Revert restored, so one incomplete Revert
    // also fails the cases after it.
    const struct { const char* what; std::function<void()> work; } cases[] = {
        {"a moved part", float_part},
        {"a shape", draw_shape},
        {"a text", [] { type(U"Hi"); }},
        {"what came along is grouped with new objects", [] {
            float_part();
            run("Select All Floaters");
            run("Group Floaters");
        }},
        {"what came along is merged into the frame", [] {
            run("Select All Floaters");
            run("Drop Floaters");
        }},
        {"more than Undo reaches", [] {
            float_part();
            run("Select All Floaters");
            run("Group Floaters");
            // One shape for each undo level pushes the grouping out of reach, so Revert can't get
            // there by undoing alone.
            for (int i = 0; i < undo_levels; ++i)
                draw_shape();
        }},
    };
    movie_of({red, green});
    draw_shape();
    // Leaving the red frame merges the shape into it and brings the shape along as an object, the
    // state Revert has to return to.
    next_frame(movie(), false);
    const std::string before = checksums();
    for (const bool saved : {false, true}) {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.what);
            c.work();
            EXPECT_NE(checksums(), before);
            answer_alert(1);
            run("Revert");
            take_messages();
            EXPECT_EQ(checksums(), before);
            EXPECT_FALSE(is_enabled("Undo"));
        }
        // The second round repeats the cases after a save. The file then holds the shape merged
        // into both frames, while the picture keeps it as an object: the checksums don't change.
        if (!saved) {
            EXPECT_TRUE(save_document(*current_picture));
            EXPECT_EQ(stored(), Colors({0x7F0000, 0x007F00}));
            EXPECT_EQ(checksums(), before);
        }
    }
}

TEST_F(Looking, RevertReturnsToTheSaveFromStepsBeforeIt)
{
    movie_of({red, green});
    // Rounds build on each other: each adds another shape and part, saves, and then undoes past
    // the save, so Revert has to go forward again.
    for (const int steps : {1, 2, 3}) {
        SCOPED_TRACE(steps);
        draw_shape();
        float_part();
        EXPECT_TRUE(save_document(*current_picture));
        const std::string saved = checksums();
        for (int i = 0; i < steps; ++i)
            run("Undo");
        EXPECT_NE(checksums(), saved);
        answer_alert(1);
        run("Revert");
        take_messages();
        EXPECT_EQ(checksums(), saved);
    }
}

// The step that was taken back can't be repeated, so the objects come back merged.
TEST_F(Looking, RevertLooksAsSavedAfterOtherStepsThanThoseBeforeTheSave)
{
    movie_of({red, green});
    draw_shape();
    float_part();
    EXPECT_TRUE(save_document(*current_picture));
    const std::string saved = checksum_of_view();
    run("Undo");
    draw_shape();
    answer_alert(1);
    run("Revert");
    take_messages();
    EXPECT_EQ(checksum_of_view(), saved);
}

TEST_F(Looking, AMovieMadeOfADocumentShowsItsShapesOnce)
{
    new_document(130, 20);
    draw_shape();
    const std::string before = checksums();
    answer_file_dialog("a.frm");
    answer_dialog(1);
    EXPECT_TRUE(make_movie_from_document(2));
    // The file already has the shape merged into frame 0 while the picture still has it as an
    // object. Equal checksums show that it isn't laid over its own merged copy.
    EXPECT_EQ(checksums(), before);
    EXPECT_EQ(stored(), Colors({half_black, white}));
}

TEST_F(Looking, ACloneSourceIsStoredOnlyWhereTheUserChangedIt)
{
    FrameStack& source = movie_of({white, white, white, white}, "source.frm");
    run("Set Movie Clone Source");
    draw_shape();
    FrameStack& target = new_movie(4);
    next_frame(target, false);
    // The source steps along with the target, so it is on frame 2 when it gets the fill.
    next_frame(target, false);
    activate_document(*source.document);
    ASSERT_TRUE(play("fill_3 with 0"));
    activate_document(*target.document);
    next_frame(target, false);
    const Colors changed = stored("source.frm");
    // Frames 1 and 3 were merely passed. White there shows that the shape from frame 0 wasn't
    // merged into them on the way.
    EXPECT_EQ(Colors({changed[0], changed[1], changed[3]}), Colors({half_black, white, white}));
    EXPECT_NE(changed[2], white);

    // Playback that stops on another frame is a step, too.
    first_frame(target);
    play_for(3, ',');
    EXPECT_EQ(target.current, 2);
    EXPECT_EQ(source.current, 2);
    activate_document(*source.document);
    EXPECT_TRUE(close_document());
    EXPECT_EQ(stored("source.frm"), changed);
}

TEST_F(Looking, AScriptDrawsOnceOnEachFrame)
{
    write("script.txt", std::string(half_black_shape));
    auto script = create_recording_stream(SessionKind::script);
    ASSERT_TRUE(play_text_script(file("script.txt"), *script));
    const int number = store_recorded_session(std::move(script), "Script");

    FrameStack& stack = movie_of({white, white, white});
    apply_script_to_movie(stack, number);
    // Had the script's shape come along from frame to frame, later frames would be darker than
    // half_black.
    EXPECT_EQ(stored(), Colors(3, half_black));
    EXPECT_TRUE(list_is_empty(current_picture->objects));

    movie_of({white, white, white}, "b.frm");
    next_frame(movie(), false);
    ASSERT_TRUE(play("make_shape type 101 top 0 left 0 bottom 20 right 30 flags 0\n"
                     "set_shape_attr recordlist 1 0 0 0 0 0 0 1 1 1 0 0 0\n"
                     "stroke 0\nfill 1\nfill_color red 0 green 0 blue 0\nfill_opacity 0.5\nend_shape_attributes"));
    apply_script_to_movie(movie(), number);
    // The user's own shape on frame 1 survives as the single object, and none of the script's
    // shapes is left beside it.
    EXPECT_EQ(list_count(current_picture->objects), 1);
    EXPECT_EQ(pixel(10, 10), half_black);
    last_frame(movie());
    EXPECT_EQ(stored("b.frm"), Colors(3, half_black));
    EXPECT_EQ(stored("b.frm", 10)[1], half_black);
}

TEST_F(Looking, AFileThatWasDeletedIsMadeAnew)
{
    movie_of({red, green});
    std::filesystem::remove(path("a.frm"));
    draw_shape();
    EXPECT_TRUE(save_document(*current_picture));
    // The green frame wasn't the current one, yet it has to be in the new file as well.
    EXPECT_EQ(stored(), Colors({0x7F0000, green}));
    last_frame(movie());
    paint(blue);
    EXPECT_TRUE(save_document(*current_picture));
    // The shape came along to the last frame and lies over the new blue, hence half of 0xFF.
    EXPECT_EQ(stored()[1], 0x00007Fu);

    // Another program's file stays there.
    write("new", "a letter");
    // Renaming puts a different file at this path; writing to a.frm directly would only have
    // changed the contents of the same one.
    std::filesystem::rename(path("new"), path("a.frm"));
    paint(red);
    answer_file_dialog("c.frm");
    EXPECT_TRUE(save_document(*current_picture));
    expect_message("Another program");
    EXPECT_EQ(bytes_of(path("a.frm")), "a letter");
    EXPECT_EQ(stored("c.frm")[1], red & 0x7F7F7F);
    EXPECT_EQ(movie().spec.name, "c.frm");

    std::filesystem::create_directory(path("folder"));
    movie_of({red}, "folder/b.frm");
    std::filesystem::remove_all(path("folder"));
    EXPECT_FALSE(save_document(*current_picture));
    expect_message("can't be written");
    EXPECT_FALSE(close_document());                     // the alert's Cancel
    expect_message("before closing");
    answer_alert(3);
    EXPECT_TRUE(close_document());
    take_messages();
}

TEST_F(Looking, KeysStepWhileATextIsTyped)
{
    movie_of({white, white, white});
    type(U"Hi");
    page(key_page_up, char_page_up);
    EXPECT_EQ(movie().current, 1);
    page(key_end, char_end);
    EXPECT_EQ(movie().current, 2);
    const int count = list_count(current_picture->objects);
    key(0, U'l');
    EXPECT_EQ(list_count(current_picture->objects), count + 1);
    page(key_home, char_home);
    EXPECT_EQ(movie().current, 0);
}

TEST_F(Looking, StraightLinesBeginAnewOnEachFrame)
{
    movie_of({white, white});
    select_tool(brush_tool);
    brush_draw_style = BrushDrawStyle::straight_lines;
    click({10, 10});
    next_frame(movie(), false);
    // If the line went on from the click at x 10 on the previous frame, it would cross x 50. The
    // next click, at x 20, does draw across it from x 100.
    click({100, 10});
    EXPECT_EQ(pixel(50, 10), white);
    click({20, 10});
    EXPECT_NE(pixel(50, 10), white);
}

TEST_F(Looking, AFrameOfGraysIsNotSelected)
{
    movie_of({white, white}, "a.frm", {10});
    ASSERT_TRUE(play("rectangle_selection top 0 left 0 bottom 20 right 20 style 0\nexpress_in_image"));
    next_frame(movie(), false);
    EXPECT_FALSE(query_selection(current_picture));
    EXPECT_FALSE(current_picture->selection.pixel_selection);
}

// Deleting others makes the room that a new frame needs.
TEST_F(Looking, FramesAreDeletedWhileANewOneDoesNotFit)
{
    movie_of({red, green, blue});
    next_frame(movie(), false);
    last_frame(movie());
    // Stepping past the last frame makes a fourth one, which isn't in the file until it is left.
    next_frame(movie(), false);
    paint(white);
    rlimit unlimited;
    getrlimit(RLIMIT_FSIZE, &unlimited);
    // Writing beyond RLIMIT_FSIZE raises SIGXFSZ, which ends the process by default. Ignored, it
    // lets the write fail with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit drops to the present size of three frames; the hard limit stays, so the
    // old value can be set again.
    const rlimit full = {std::filesystem::file_size(path("a.frm")), unlimited.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_FALSE(first_frame(movie()));
    EXPECT_EQ(take_messages().size(), 1u);
    // With red gone, the file needs three frames again, white included, which fits the limit
    // exactly.
    EXPECT_TRUE(delete_frames(movie(), 0, 1));
    EXPECT_EQ(pixel(0, 0), white);
    EXPECT_TRUE(first_frame(movie()));
    setrlimit(RLIMIT_FSIZE, &unlimited);
    EXPECT_EQ(stored(), Colors({green, blue, white}));
}
