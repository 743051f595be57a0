/*
 * Brings a picture into a certain state with script text, tools and menu commands, does one more
 * step, and checks what that step left behind. Where the screen is in question,
 * stale_part_of_screen() is called once before the step with its result dropped, and again after
 * it, when it must return an empty string. Where the recording is in question,
 * expect_same_replay() or play_tokens() repeats the steps, which fails if the first run relied on
 * something that was not recorded. Other cases compare pixels, labels or selections directly,
 * often after Undo. Answers to dialogs and alerts are set before the command that asks for them.
 */
#include "fileio/movies/frame_edits.h"
#include "fileio/movies/frame_stack.h"
#include "fileio/movies/movie_documents.h"
#include "foundation/basics/random.h"
#include "picture/feature_hooks.h"
#include "picture/view/canvas_redraw.h"
#include "script/recorder/recording.h"

#include "mixed/document_sums.h"
#include "mixed/screen_check.h"
#include "selection/fills/fill_source.h"
#include "selection/selected_picture.h"
#include "shell/documents/documents.h"
#include "shell/documents/zoom.h"
#include "shell/tools/view_tools.h"

#include <filesystem>
#include <numbers>

// What random_work_test.cpp has found, each in the few steps that it takes.

using namespace canvora;

namespace {

using FoundByChance = SelectedPicture;

// It ends in a line break, so that further steps can be appended directly. The rectangle is 60
// wide and 40 high, and a test that looks at the pixel 50, 40 looks inside it.
const std::string box = "rectangle_selection top 20 left 30 bottom 60 right 90 style 0\n";

}  // namespace

// Played steps are recorded again, so each script is the first half of its case. A command by hand may follow.
TEST_F(FoundByChance, ReplaysGiveTheSameBytes)
{
    // A case without a command is complete with its script, as the last one is. The flag asks
    // marks the commands that open a dialog.
    const struct { const char* what; std::string script; std::string_view command = {}; bool asks = false; } cases[] = {
        {"the whole picture floats although outlines are hidden", box + "sel_none", "Distort", true},
        {"hidden pixels are cleared", "generate_selection 4\nsel_none", "Clear Path"},
        {"a stored mask is cleared", "generate_mask 4", "Clear"},
        {"a shape is committed to be cleared", "new_tool 8\nmake_shape type 102 top 9 left 9 bottom 50 right 70 flags 0",
         "Clear", true},
        {"a group is dithered", "portfolio_place \"Daisy\" x 60 y 60\nconvert_to_floater"},
    };
    // A new picture for each case keeps the steps of one out of the replay of the next.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        new_colored_document();
        ASSERT_TRUE(play(c.script));
        // The answer has to be waiting before the command runs, because the dialog is opened and
        // answered within run().
        if (c.asks)
            answer_dialog(1);
        if (!c.command.empty())
            run(c.command);
        // This comes last, so that the command run by hand is part of what is repeated, not just
        // the script.
        expect_same_replay();
    }
}

TEST_F(FoundByChance, WhatLiesOverTheCanvasIsShownAfterPaint)
{
    // The label is put at 130, 100, while the pixel that it names is at 20, 30.
    const std::string note = "annotation source x 20 y 30 dest x 130 y 100";
    const std::string path = "new_tool 10\nmake_shape type 102 top 19 left 9 bottom 110 right 170 flags 0\ncontrol_point_scan";
    const std::string stroke = "stroke_start\npnt x 10 y 70 time 0 prs 1\npnt x 180 y 60 time 9 prs 1\nstroke_end";
    // Each case pairs something that is drawn over the canvas with a way of painting beneath it.
    // Strokes, automatic cloning and a played back stroke are separate cases, since a redraw after
    // one says nothing about the others.
    const struct { std::string over, paint; } cases[] = {
        {note, stroke}, {note, "auto_clone 30"}, {note, "auto_swirlen"}, {note, "stroke_playback x 60 y 60"}, {path, stroke},
        {"place_path \"Star\" x 0 y 0\nnew_tool 9", stroke},
    };
    for (const auto& [over, paint] : cases) {
        SCOPED_TRACE(over + " " + paint);
        new_colored_document();
        // The clone source is set in every case, although a plain stroke over a path may not need
        // it, so that all pairs can share this one setup. What lies over the canvas comes last in
        // the script and is in place before the screen is first looked at.
        ASSERT_TRUE(play("variant \"Canvora Brushes\" \"Cloners\" \"Short Strokes\"\nset_clone_source \"Untitled-1\"\n" + over));
        stale_part_of_screen();
        ASSERT_TRUE(play(paint));
        EXPECT_EQ(stale_part_of_screen(), "");
    }
}

// A floater is painted on beyond the picture's edge.
TEST_F(FoundByChance, LabelsBesideThePictureAreDrawnOnce)
{
    new_colored_document();
    set_document_zoom(-2);
    // The angle is in radians: 4.7 is just short of three quarter turns, which would be 4.712. The
    // view is therefore slightly askew, and rectangles of the picture do not map to upright
    // rectangles on the screen.
    rotate_view(*current_picture, 4.7);
    // The shape reaches from -20, -30 to 90, 60, so the floater made of it has a part to the left
    // of the picture and a part above it.
    ASSERT_TRUE(play("annotation source x 41 y 4 dest x 0 y 5\n"
                     "make_shape type 102 top -30 left -20 bottom 60 right 90 flags 0\nconvert_to_floater"));
    stale_part_of_screen();
    // The stroke starts inside the picture at 20, 40 and ends at -10, -40, which is even 10 above
    // the top of the floater.
    ASSERT_TRUE(play("stroke_start\npnt x 20 y 40 time 0 prs 1\npnt x -10 y -40 time 9 prs 1\nstroke_end"));
    EXPECT_EQ(stale_part_of_screen(), "");
}

TEST_F(FoundByChance, UndoRedrawsPathsBesideThePicture)
{
    new_colored_document();
    // Of the 94 pixels of the shape's width, 40 lie left of the picture. Without a fill there is
    // little but its outline to be seen there, so a redraw that is clipped to the picture would
    // miss it.
    ASSERT_TRUE(play("make_shape type 101 top 115 left -40 bottom 117 right 54 flags 0\nshape_fill is_on 0"));
    select_tool(delete_point_tool);
    // This is the step that Undo takes back. The screen is looked at between the two, so that only
    // the redraw by Undo counts.
    run("Deselect All Floaters");
    stale_part_of_screen();
    run("Undo");
    EXPECT_EQ(stale_part_of_screen(), "");
}

// A group of shapes has handles, and the new floater is as large.
TEST_F(FoundByChance, AnObjectThatIsSelectedInPlaceOfAnotherHasItsOwnMarks)
{
    new_colored_document();
    // The item is picked by its path before it is grouped, and the same path is played again at
    // the end.
    ASSERT_TRUE(play("make_shape type 102 top 40 left 50 bottom 90 right 120 flags 0\nitem_selection_path size 4\n string_data (0)~\n"
                     "floating_group_items\nnew_tool 8"));
    // The new floater takes the selection over from the group, so the marks on the screen are now
    // its own. Selecting the group again has to replace them.
    run("New Floater");
    stale_part_of_screen();
    ASSERT_TRUE(play("item_selection_path size 4\n string_data (0)~"));
    EXPECT_EQ(stale_part_of_screen(), "");
}

TEST_F(FoundByChance, ThePaintBucketShowsWhatItClonesAsItIsMapped)
{
    new_colored_document();
    set_fill_with(FillWith::clone_source);
    select_tool(paint_bucket_tool);
    // The source point is set before the screen is looked at, and the destination point after it.
    // The mapping thus changes with that last point alone.
    ASSERT_TRUE(play("set_clone_source \"Untitled-1\"\nclone_type 1\nclone_src_add X 8 Y 59"));
    stale_part_of_screen();
    ASSERT_TRUE(play("clone_dest_add X 3 Y 9"));
    EXPECT_EQ(stale_part_of_screen(), "");
}

// A cross shows what is cloned, and there it moves over the frame.
TEST_F(FoundByChance, CloningLeavesNoTraceInTheFrameOfAFloater)
{
    new_colored_document();
    // The placed item is there before the cloning tool is taken up, so its frame is on the screen
    // during the drag.
    ASSERT_TRUE(play("variant \"Canvora Brushes\" \"Cloners\" \"Oil Cloner\"\nset_clone_source \"Untitled-1\"\n"
                     "portfolio_place \"Leaf\" x 60 y 60\nnew_tool 4"));
    stale_part_of_screen();
    // The drag turns back twice, from 100, 140 to 30, 60 and then to 150, 20, so the cross has to
    // be wiped and drawn again on crossing paths around the item at 60, 60.
    drag({{10, 10}, {100, 140}, {30, 60}, {150, 20}});
    EXPECT_EQ(stale_part_of_screen(), "");
}

// A label can lie far from the pixel whose color it names.
TEST_F(FoundByChance, UndoOfAFillShowsTheOldNameOfAColor)
{
    const Picture& document = new_colored_document();
    ASSERT_TRUE(play("annotation source x 20 y 30 dest x 150 y 100\ncolor red 255 green 0 blue 0"));
    // A copy of the text, not a reference, because the fill changes the label in place.
    const std::string label = document.annotations.front().label;
    select_tool(paint_bucket_tool);
    // The named pixel 20, 30 lies between the two corners of this drag, while the label at 150,
    // 100 is well outside them.
    drag({{10, 10}, {60, 60}});
    // Unless the fill has renamed the color, Undo would have nothing to bring back and the checks
    // below would pass for no reason.
    EXPECT_NE(document.annotations.front().label, label);
    stale_part_of_screen();
    run("Undo");
    EXPECT_EQ(document.annotations.front().label, label);
    EXPECT_EQ(stale_part_of_screen(), "");
}

// With Shift the brush shows its clone points, and other brushes have others.
TEST_F(FoundByChance, ClonePointsVanishWithTheirBrush)
{
    new_colored_document();
    select_tool(brush_tool);
    // A drag with a single point is a click. The clone points it shows are on the screen before
    // the other brush is chosen.
    drag({{60, 40}}, host::shift);
    stale_part_of_screen();
    ASSERT_TRUE(play("variant \"Canvora Brushes\" \"Pens\" \"Ink Pen\""));
    EXPECT_EQ(stale_part_of_screen(), "");
}

TEST_F(FoundByChance, TracingPaperShowsTheSourceAsItIsNow)
{
    // Not const, as its changed flag is written at the end of the test.
    Picture& source = new_colored_document();
    const Picture& traced = new_document(200, 150);
    // The second picture is current here, so it is the one that gets the first as its clone source
    // and shows it through the tracing paper.
    ASSERT_TRUE(play("set_clone_source \"Untitled-1\""));
    run("Tracing Paper");
    mtb_move_window(traced.window, 700, 300, false);
    // From here on the steps change the source, while the picture that shows it is in a window
    // behind. It has to be redrawn although nothing in it was changed.
    activate_document(source);
    stale_part_of_screen();
    // Undo comes last and takes back the posterizing, so the traced picture has to follow a change
    // in both directions.
    for (const char* change : {"stroke_start\npnt x 10 y 70 time 0 prs 1\npnt x 180 y 60 time 9 prs 1\nstroke_end",
                               "posterize levels 2", "undo"}) {
        ASSERT_TRUE(play(change));
        EXPECT_EQ(stale_part_of_screen(), "") << change;
    }
    // A picture that counts as unchanged can be closed without the question whether to save it,
    // for which no answer is set here.
    source.changed = false;
    run("Close");
    EXPECT_EQ(stale_part_of_screen(), "") << "The source was closed.";
}

TEST_F(FoundByChance, WetPaintGoesWithItsFrame)
{
    const FileSpec file = path_to_spec(std::filesystem::temp_directory_path().string() + "/wet.frm");
    // The movie needs a second frame, because the one that was painted on is deleted below and
    // another must remain to be shown.
    ASSERT_TRUE(begin_movie_document({file, 2}, {.width = 150, .height = 130}, 2));
    ASSERT_TRUE(go_to_frame(*current_frame_stack(), 1, true));
    ASSERT_TRUE(play("variant \"Canvora Brushes\" \"Water Colors\" \"Broad Wash\"\n"
                     "stroke_start\npnt x 20 y 20 time 0 prs 1\npnt x 120 y 100 time 99 prs 1\nstroke_end"));
    // The stroke runs from 20, 20 to 120, 100, so 70, 60 is exactly its middle. This first look
    // proves that there was paint to lose.
    EXPECT_NE(pixel(70, 60), 0xFFFFFFu);
    ASSERT_TRUE(delete_frames(*current_frame_stack(), 1, 1));
    // White again means that the wet paint did not stay behind on the frame that is shown after
    // the deletion.
    EXPECT_EQ(pixel(70, 60), 0xFFFFFFu);
}

TEST_F(FoundByChance, AHiddenObjectThatRevertShowsIsMarkedAsAWhole)
{
    const FileSpec file = path_to_spec(std::filesystem::temp_directory_path().string() + "/reverted.frm");
    ASSERT_TRUE(begin_movie_document({file, 2}, {.width = 150, .height = 130}, 2));
    select_tool(text_tool);
    // The text is typed before the change of frames, so that Revert has an object to bring back.
    click({40, 80});
    key(0, 'B');
    key(0, 'i');
    ASSERT_TRUE(go_to_frame(*current_frame_stack(), 1, true));
    // The object is hidden by its attributes, not deleted. Revert then has to show it again.
    ASSERT_TRUE(play("floater_list_attributes open 0 visible 0 item_size 4\n string_data (0)~"));
    answer_alert(1);
    run("Revert");
    // Takes away any message from Revert, so that it does not linger into the steps below.
    take_messages();
    select_tool(shape_selection_tool);
    stale_part_of_screen();
    // The drag covers 100, 90 to 130, 120, to the right of where the text was begun at 40, 80.
    // What it selects must be marked in full, also outside the dragged rectangle.
    drag({{100, 90}, {130, 120}});
    EXPECT_EQ(stale_part_of_screen(), "");
}

// A floater hides the selection, and where painting is limited to.
TEST_F(FoundByChance, UndoShowsWherePaintingIsLimitedTo)
{
    new_colored_document();
    // The corners 0, 0 and 1, 1 span a single pixel, yet the floater is made from the path that
    // was placed before.
    ASSERT_TRUE(play("place_path \"Star\" x 0 y 0\nfloat_selection top 0 left 0 bottom 1 right 1\nfloating_feather 0"));
    run("Reselect");
    stale_part_of_screen();
    // Three steps back and the same three forward pass through the same states from both sides.
    // The screen is checked after each, since a later redraw could hide what an earlier one left
    // out.
    for (const char* command : {"Undo", "Undo", "Undo", "Redo", "Redo", "Redo"}) {
        run(command);
        EXPECT_EQ(stale_part_of_screen(), "") << command;
    }
}

TEST_F(FoundByChance, TheFringeShowsInAllWetPaint)
{
    const Picture& wet = new_document(200, 150);
    ASSERT_TRUE(play("variant \"Canvora Brushes\" \"Water Colors\" \"Broad Wash\"\n"
                     "stroke_start\npnt x 20 y 20 time 0 prs 1\npnt x 150 y 120 time 99 prs 1\nstroke_end"));
    // Without wet paint in the first picture, the slider would have nothing to change there and
    // the test would prove nothing.
    ASSERT_TRUE(wet.wet.holds_paint);
    mtb_move_window(wet.window, 700, 300, false);
    // The new picture becomes the current one, so the slider is moved while the wet paint is in
    // another window.
    new_document(200, 150);
    stale_part_of_screen();
    ASSERT_TRUE(play("wet_fringe_slider 0.9"));
    EXPECT_EQ(stale_part_of_screen(), "");
}

TEST_F(FoundByChance, TheBucketShowsTheCloneSourceAsItIsNow)
{
    new_colored_document();
    // The picture is its own clone source. Each change to it therefore also changes what the
    // bucket has to show as its fill.
    ASSERT_TRUE(play("set_clone_source \"Untitled-1\"\nnew_tool 11"));
    set_fill_with(FillWith::clone_source);
    stale_part_of_screen();
    for (const char* change : {"posterize levels 2", "undo"}) {
        ASSERT_TRUE(play(change));
        EXPECT_EQ(stale_part_of_screen(), "") << change;
    }
}

TEST_F(FoundByChance, FloatingThePictureLeavesNothingSelectedBehind)
{
    const Picture& document = new_colored_document();
    // The floater is made for the command before the dialog is answered, and it is still there
    // afterwards, as the check for a current object shows.
    answer_dialog(2);
    run("Distort");
    ASSERT_NE(document.current_cruiser, nullptr);
    // The low three bytes are white, the color left where the picture was lifted off. A top byte
    // of 255 means not selected, as the margins in OutlinesSelectTheMarginsThatTheyReachInto show.
    EXPECT_EQ(stored(document, 10, 10), 0xFFFFFFFF);
}

TEST_F(FoundByChance, UndoOfMakeSelectionBringsBackHiddenPixels)
{
    new_colored_document();
    // The selection is made and then dropped, which leaves its pixels hidden while a shape becomes
    // the current object. Making a selection of that shape replaces them, and Undo must know what
    // they were.
    ASSERT_TRUE(play("generate_selection 4\nsel_none\nmake_shape type 102 top 9 left 9 bottom 50 right 70 flags 0"));
    // The command is passed as a callable, so that the helper can look at the picture both before
    // and after it.
    expect_one_step([] { run("Make Selection"); });
}

TEST_F(FoundByChance, DrawingADissolvedFloaterLeavesTheRandomSequenceAlone)
{
    new_colored_document();
    ASSERT_TRUE(play("portfolio_place \"Leaf\" x 60 y 60\nfloating_opacity 0.5\ncompositing_method 9"));
    const int32_t before = random_seed();
    // Each call draws the picture anew. Equal results show that the dissolve falls on the same
    // pixels both times, and the seed below shows that no random number was used up for it.
    EXPECT_TRUE(pixels() == pixels());
    EXPECT_EQ(random_seed(), before);
}

TEST_F(FoundByChance, NoObjectStaysCurrentBesideANewSelection)
{
    const Picture& document = new_colored_document();
    // The shape is current when the selection is generated, so the selection has to let go of it.
    ASSERT_TRUE(play("make_shape type 102 top 9 left 9 bottom 50 right 70 flags 0\ngenerate_selection 4"));
    EXPECT_EQ(document.current_cruiser, nullptr);
    run("Undo");
    // Makes the shape current by hand between Undo and Redo. Redo then has to let go of it itself
    // and cannot rely on Undo having left nothing current.
    run("Select All Floaters");
    ASSERT_NE(document.current_cruiser, nullptr);
    run("Redo");
    EXPECT_EQ(document.current_cruiser, nullptr);
}

TEST_F(FoundByChance, UndoOfAFeatherBringsBackTheEdgeOfAScaledFloater)
{
    new_colored_document();
    ASSERT_TRUE(play("place_path \"Star\" x 0 y 0\nfloat_selection top 0 left 0 bottom 1 right 1\n"
                     "scale_selection xfactor 140 yfactor 50"));
    // The request for 3 pixels is more than the scaled floater has room for, yet the step still
    // counts as played. Undo has to restore the edge even so.
    expect_one_step([] { EXPECT_TRUE(play("floating_feather 3")); });
    // Exactly one message is expected, so the limit was met once and nothing else was reported.
    EXPECT_EQ(take_messages(), Texts{"This floater has room for a feather of at most 0.0 pixels."});
}

TEST_F(FoundByChance, OutlinesSelectTheMarginsThatTheyReachInto)
{
    const Picture& document = new_colored_document();
    run("Select All");
    answer_dialog(1);
    run("Widen Selection");             // by 10 pixels
    // The 20 new rows push the old top edge down to y = 20. The selection had been widened by 10
    // beyond that edge, so it should now begin at y = 10.
    ASSERT_TRUE(play("canvas_size add_top 20 add_left 0 add_bottom 0 add_right 0"));
    // Row 15 is 5 pixels above the old edge and thus within the widened outline, where the top
    // byte is 0 for selected. Row 5 is 15 above it, out of reach, and stays at 255.
    EXPECT_EQ(top_byte(document, 100, 15), 0);
    EXPECT_EQ(top_byte(document, 100, 5), 255);
}

TEST_F(FoundByChance, TheBrushBeforeAVariantDoesNotWetTheReplay)
{
    new_colored_document();
    ASSERT_TRUE(play("variant \"Canvora Brushes\" \"Water Colors\" \"Broad Wash\"\nnew_tool 6\nwet_paint off\n"
                     "variant \"Canvora Brushes\" \"Pencils\" \"Soft Pencil\""));
    // Taken before the second picture is made, so that only the steps above are played into it.
    const std::vector<uint8_t> tokens = take_recorded_tokens();
    const Picture& replayed = new_colored_document();
    ASSERT_TRUE(play_tokens(tokens));
    // The script passes through a wet brush on its way to the pencil. A replay that applied it in
    // full would leave a wet plane here, although the first run ended with wet paint off.
    EXPECT_FALSE(replayed.wet.plane.table);
}

TEST_F(FoundByChance, UndoOfAChangedMaskBringsBackTheSelectionThatItEnded)
{
    // Ends just before the value of destination, so that each use can append its own: 1 for the
    // clicks, 0 before the selection is generated.
    static constexpr std::string_view wand = "magic_wand_options tolerance 8 feather 0 antialias 0 destination ";
    // The word wand is no script. It stands for a click with the tool and is told apart below.
    for (const std::string_view change : {"generate_mask 5", "color_mask hf 0.2 he 1 sf 1 se 1 vf 1 ve 1 red 0 green 0 blue 0 inv 0", "wand"}) {
        SCOPED_TRACE(change);
        const Picture& document = new_colored_document();
        ASSERT_TRUE(play(std::string(wand) + "1"));
        select_tool(magic_wand_tool);
        click({10, 10});
        // The mask is made current and the marquee shown again, so that a selection and a stored
        // mask exist side by side when the mask is changed.
        ASSERT_TRUE(play(std::string(wand) + "0\ngenerate_selection 4\nselect_mask mask_type 2 index 1\nshow_marquee"));
        // Kept as text, so that the whole selection can be compared after Undo, not just whether
        // there is one.
        const std::string selected = selected_in_words();
        ASSERT_TRUE(document.selection.marquee_shown);
        if (change == "wand") {
            ASSERT_TRUE(play(std::string(wand) + "1"));
            click({90, 90});
        } else {
            ASSERT_TRUE(play(std::string(change)));
        }
        // The change must really have ended the selection, or Undo would not be tested at all.
        EXPECT_FALSE(document.selection.marquee_shown);
        run("Undo");
        EXPECT_EQ(selected_in_words(), selected);
    }
}

TEST_F(FoundByChance, ADroppedMaskIsNoLongerTheRectangleThatWasSelectedBefore)
{
    for (const char* floater : {"portfolio_place \"Leaf\" x 140 y 90", "create_floater x 140 y 90 width 9 height 9"}) {
        SCOPED_TRACE(floater);
        const Picture& document = new_colored_document();
        // The rectangle is selected first and the floater then placed away from it at 140, 90.
        // Dropping it with its mask replaces the one by the other.
        ASSERT_TRUE(play(box + floater));
        run("Drop Floater With Mask");
        // An empty mask selects nothing, so the expected result depends on the floater. Reading it
        // from the bounds lets one set of checks serve both cases.
        const bool selects = !mtb_empty_rect(document.selection.selection_bounds);
        ASSERT_TRUE(play("frisket_draw_mode 2\nnegative"));
        EXPECT_EQ(query_selection(&document).exists, selects);
        EXPECT_FALSE(query_selection(&document).unmasked);
        // The pixel lies in the old rectangle but not in the dropped mask. If the mask selects
        // something, negative leaves the pixel alone; if not, the whole picture is inverted and
        // the pixel with it. The top byte is cut off because it holds the mask, not color.
        EXPECT_EQ((stored(document, 50, 40) & 0xFFFFFF) == color_at(50, 40), selects);
    }
}

TEST_F(FoundByChance, ARecordingThatBeginsLeavesTheOthersTrue)
{
    new_colored_document();
    ASSERT_TRUE(play("variant \"Canvora Brushes\" \"Sprays\" \"In Turn\"\nnozzle_scale_slider 1.0\n"
                     "stroke_start\npnt x 20 y 30 time 0\nstroke_end"));
    {
        // The block ends the life of this recording before the second stroke. Writing the brush's
        // state into it must not make the recording of the document believe that it already has
        // that state.
        const auto other = create_memory_recording();
        brush_hooks.put_state(*other);
    }
    ASSERT_TRUE(play("stroke_start\npnt x 120 y 80 time 0\nstroke_end"));
    expect_same_replay();
}

TEST_F(FoundByChance, AScriptBeginsWithTheSettingsOfItsSteps)
{
    const std::string wand = "magic_wand_options tolerance 8 feather 0 antialias 0 destination ";
    // Each case plays settings, records step under them, and then plays others, which sets the
    // same things differently. The replay can match only if the script brings its own settings
    // along.
    const struct { std::string settings, step, others; Tool tool = brush_tool; } cases[] = {
        {"drop_with_mask checked\n", "portfolio_place \"Leaf\" x 60 y 60\ndrop_command", "drop_with_mask unchecked"},
        {wand + '0', "negative", wand + '1', magic_wand_tool},
        {wand + '1', "negative", wand + '0', magic_wand_tool},
        {wand + '1', "", wand + '0', magic_wand_tool},              // between two clicks
        {"weaving \"Canvora Settings\" \"Tartan\"\nh_scale_slider 9\nv_thick_slider 30 percent\nfiber_type checked\n",
         "fill_3 with 3", "weaving \"Canvora Settings\" \"Denim\""},
        {"paint_bucket_options_5 layer 1 with 0 tolerance 0 feather 0 antialias 0\nmask_threshold_slider 60 percent\n",
         box + "feather_selection feather 8", "mask_threshold_slider 0 percent", paint_bucket_tool},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.settings);
        new_colored_document();
        ASSERT_TRUE(play(c.settings));
        // The tool is selected in every case; the condition is only about the click. That click
        // happens before the recording is active, so the recording begins between two clicks.
        if (select_tool(c.tool); c.step.empty())
            click({50, 50});
        const auto script = create_memory_recording();
        script->active = true;
        // Writes the settings in force to the front of the script, before any step is recorded.
        // This has to come after active is set and before the step is played.
        brush_hooks.put_state(*script);
        ASSERT_TRUE(play(c.step));
        // Cases with a tool of their own also click after their step, since it is the click that
        // uses the options.
        if (c.tool != brush_tool)
            click({150, 100});
        // Stopped here, so that neither the second picture nor the differing settings get into the
        // script.
        script->active = false;
        const std::vector<uint32_t> before = contents();
        new_colored_document();
        ASSERT_TRUE(play(c.others));
        ASSERT_TRUE(play_tokens(script->tokens));
        EXPECT_TRUE(contents() == before);
    }
}

TEST_F(FoundByChance, OldBucketOptionsReplayWhateverItWasFilledWith)
{
    new_colored_document();
    set_fill_with(FillWith::gradation);
    // Drops what was recorded so far, so that the choice of a gradation above is not part of what
    // is replayed.
    take_recorded();
    ASSERT_TRUE(play("gradation_options type 2 order 0 angle 30 spirality 1\n"
                     "paint_bucket_options what 1 with 2 direction 1\nfill_3 with 1"));
    const std::string recorded = take_recorded();
    const std::vector<uint32_t> before = contents();
    new_colored_document();
    // The replay starts with a plain color where the first run had a gradation. The old form of
    // the options has to select the fill by itself.
    set_fill_with(FillWith::color);
    ASSERT_TRUE(play(recorded));
    EXPECT_TRUE(contents() == before);
}

TEST_F(FoundByChance, ARectangleThatWasClearedUnderAFloaterStaysAway)
{
    const Picture& document = new_colored_document();
    ASSERT_TRUE(play(box + "float_selection top 0 left 0 bottom 1 right 1"));
    // The rectangle is cleared while its pixels float, and dropping the floater must not bring it
    // back. Asking for the marquee last would show it if it were still remembered.
    for (const char* command : {"Clear Path", "Drop All Floaters", "Toggle Selection Marquee"})
        run(command);
    EXPECT_FALSE(query_selection(&document));
}

TEST_F(FoundByChance, TheWandBeginsAnewWhenItIsTakenUpAgain)
{
    new_colored_document();
    select_tool(magic_wand_tool);
    click({50, 50});
    run("Deselect");
    // The wand is already held, but selecting it again ends the series of clicks. The click that
    // follows is then a step of its own, which Undo takes back, and the replay has to divide the
    // clicks in the same place.
    select_tool(magic_wand_tool);
    click({120, 90});
    run("Undo");
    expect_same_replay();
}

TEST_F(FoundByChance, AWrongPathOfAnObjectSelectsNothingOnItsWay)
{
    new_colored_document();
    ASSERT_TRUE(play("make_shape type 102 top 9 left 9 bottom 50 right 70 flags 0\n" + box));
    // The path has two parts, though the picture has a single object. The step must fail as a
    // whole: if the first part were selected on the way, the softening below would go to the shape
    // and not to the rectangle.
    EXPECT_FALSE(play("floating_select \"/0,1\""));
    take_messages();
    ASSERT_TRUE(play("soften radius 4"));
    expect_same_replay();
}

TEST_F(FoundByChance, AReplayConvertsTheOutlinesThatWerePicked)
{
    for (const bool last : {false, true}) {
        Picture& document = new_colored_document();
        ASSERT_TRUE(play(box + "rectangle_selection top 70 left 100 bottom 120 right 180 style 1"));
        FrisketList& outlines = document.selection.friskets;
        ASSERT_EQ(outlines.size(), 2u);
        // The flag is first cleared in both outlines and then set in one. It is written directly,
        // not by a recorded step, so the replay can learn which outline was meant only from what
        // the command records.
        for (Frisket& outline : outlines)
            outline.flags &= ~frisket_selected;
        (last ? outlines.back() : outlines.front()).flags |= frisket_selected;
        run("Convert Selection to Shape");
        // One shape, not two, shows that the other outline was left out.
        EXPECT_EQ(list_count(document.objects), 1);
        expect_same_replay();
    }
}

TEST_F(FoundByChance, AnOvalSelectionLetsGoOfPointsAlsoInAReplay)
{
    const Picture& document = new_colored_document();
    // The added point lies on the ellipse that fits the rectangle: its center is 50, 40 and its
    // radii are 30 and 20, so at 45 degrees x is 50 + 21.2 and y is 40 - 14.1.
    ASSERT_TRUE(play("make_shape type 102 top 20 left 20 bottom 60 right 80 flags 0\n"
                     "control_point_add x 71.2 y 25.9 view_pixel 1"));
    // Five points show that one was really added. The list's head is no object, so its next is the
    // first one.
    ASSERT_EQ(shape_of(static_cast<Cruiser*>(document.objects.next))->points.size(), 5u);
    select_tool(oval_selection_tool);
    drag({{100, 80}, {150, 120}});
    // The added point was selected until the oval was drawn. If a replay kept it selected, this
    // would delete it there and not in the first run.
    ASSERT_TRUE(play("delete_control_points sever 0"));
    expect_same_replay();
}

// Undo selects again what the step had let go of, and the next step works on that.
TEST_F(FoundByChance, AReplayTakesANewSelectionBackAsTheUserDid)
{
    // These tools are tried one by one, since each has its own way of making a selection and
    // recording it.
    for (const Tool tool : {rectangle_selection_tool, oval_selection_tool, lasso_tool}) {
        SCOPED_TRACE(tool);
        new_colored_document();
        ASSERT_TRUE(play("portfolio_place \"Leaf\" x 40 y 40"));
        select_tool(tool);
        // Four corners give the lasso an area to enclose; the other two tools can use the same
        // drag.
        drag({{120, 80}, {150, 90}, {170, 140}, {130, 120}});
        run("Undo");
        ASSERT_TRUE(play("negative"));
        expect_same_replay();
    }
}

TEST_F(FoundByChance, AReplayLeavesALockedPathAlone)
{
    for (const Tool tool : {pen_tool, quick_curve_tool, delete_point_tool}) {
        SCOPED_TRACE(tool);
        new_colored_document();
        select_tool(quick_curve_tool);
        drag({{20, 20}, {30, 40}, {50, 30}});
        // Locks the curve while it is still the current object. The shape that follows then takes
        // its place, so the lock is on something that is no longer current.
        run("Toggle Floater Lock");
        ASSERT_TRUE(play("make_shape type 101 top 30 left 50 bottom 60 right 90 flags 0"));
        select_tool(tool);
        // The drag starts at 50, 30, where the locked curve ends and where the new shape has the
        // corner of its bounds. A replay that ignored the lock could take hold of the curve there.
        drag({{50, 30}, {70, 90}, {90, 60}});
        expect_same_replay();
    }
}

// A stored mask that is current has no part in what Scale and its like float.
TEST_F(FoundByChance, AReplayFloatsOnceWhateverMaskIsCurrent)
{
    new_colored_document();
    // The mask is made after the rectangle, and the marquee brings the rectangle back while the
    // mask is current. The scaling needs a floater, which it makes from the selection.
    ASSERT_TRUE(play(box + "generate_mask 4 inverted\nshow_marquee\nscale_selection xfactor 30 yfactor 120"));
    expect_same_replay();
}

TEST_F(FoundByChance, AReplayCutsOutWhatIsLeftOfAContractedRectangle)
{
    new_colored_document();
    ASSERT_TRUE(play(box));
    // The dialog of the contraction is answered beforehand. The outline that Cut works on is
    // therefore no longer the rectangle of the script.
    answer_dialog(1);
    run("Contract Selection");
    run("Cut");
    run("Paste Normal");
    expect_same_replay();
}

// Each pixel is drawn by itself, so none helps its neighbor.
TEST_F(FoundByChance, ATurnedViewShowsAllOfAChangedPixel)
{
    for (const int zoom : {-1, 1, 2, 3}) {
        for (const int quarters : {1, 2, 3}) {
            const Picture& document = new_colored_document();
            // The scale and the turn both decide where a pixel's edges fall on the screen, so
            // every zoom is tried with every turn. A new picture each time starts from a clean
            // state.
            set_document_zoom(zoom);
            rotate_view(*current_picture, quarters * std::numbers::pi / 2);
            stale_part_of_screen();
            const std::vector<uint32_t> black(1, 0xFF000000);
            for (int i = 0; i < document.height; i += 4) {
                // Written straight into the image, so the screen learns of it only through the
                // next call. That call is given exactly one pixel, for i = 4 from 4, 4 to 5, 5,
                // and has to round outward by itself.
                ASSERT_TRUE(write_tiled_row(current_picture->image, i, i, black));
                draw_changed_rect(*current_picture, make_rect(i, i, i + 1, i + 1));
            }
            EXPECT_EQ(stale_part_of_screen(), "") << "zoom " << zoom << ", turned by " << quarters;
        }
    }
}
