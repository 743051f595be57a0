/*
 * Tests the movie commands through menus, dialogs, keys, scripts and the Frames window. Answers to
 * dialogs are queued before the command that asks for them, and results are read from the current
 * picture, the window's counters or the file itself. The helpers find the Frames window by its
 * title, inject clicks into it, and turn script text into strokes or stored sessions. File checks
 * rely on frames being written when they are left or saved, so a frame just painted may still
 * differ from its stored copy.
 */
#include "app/start_up.h"
#include "brush/nozzles/nozzle.h"
#include "brush/paper/paper.h"
#include "fileio/movies/frame_edits.h"
#include "fileio/movies/frame_navigation.h"
#include "fileio/movies/movie_fixture.h"
#include "fileio/movies/whole_movie.h"
#include "picture/view/canvas_tiles.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/script_text.h"
#include "shell/documents/document_scripts.h"
#include "shell/tools/clone_source.h"

using namespace canvora;

struct Movies : MovieTest {
    static void press(uint8_t code, char32_t character) { key(code, character); }
    static void page_up() { press(key_page_up, char_page_up); }
    // Returns null once the window is gone, as after the movie is closed. The other helpers use
    // the result unchecked, so they need a movie to be open.
    static Dialog* frames_window()
    {
        const auto found = std::ranges::find(window_list(), "Frames", &Window::title);
        return found == window_list().end() ? nullptr : static_cast<Dialog*>(*found);
    }
    // Only queues the press and release, 5 pixels inside the item. Playback tests need that, since
    // the click has to arrive while play_movie is running; click_item handles the events at once.
    static void send_click(int item, uint8_t modifiers = 0)
    {
        const Point origin = frames_window()->origin;
        const Rect rect = dialog_item(frames_window(), item).rect;
        for (const host::Kind kind : {host::Kind::down, host::Kind::up}) {
            host::Event event = Desktop::input(kind, origin.h + rect.left + 5, origin.v + rect.top + 5);
            event.modifiers = modifiers;
            host::inject(event);
        }
    }
    static void click_item(int item)
    {
        send_click(item);
        handle_events();
    }
    // The current frame, the total, and the numbers under the two thumbnails.
    static std::string counters()
    {
        std::string text;
        for (const int item : {1, 2, 10, 13})
            text += mtb_get_dialog_item_text(frames_window(), item) + ' ';
        return text;
    }
    // Composes the top left pixel as the window shows it, Tracing Paper included.
    static uint32_t seen()
    {
        return compose_canvas_tile(plan_canvas(*current_picture, 1), 0, 0, make_rect(0, 0, 1, 1)).pixels[0] & 0xFFFFFF;
    }
    // Plays the text into a recording stream and stores that as a session; the returned number is
    // what apply_script_to_movie takes.
    static int store_script(const std::string& text)
    {
        write("script.txt", text + '\n');
        auto script = create_recording_stream(SessionKind::script);
        EXPECT_TRUE(play_text_script(file("script.txt"), *script));
        return store_recorded_session(std::move(script), "Script");
    }
    // Both ends are included: from 10 to 120 by 10 makes 12 points at y 10. The time of a point
    // equals its x.
    static std::string stroke(int from, int to, int step)
    {
        std::string text = "stroke_start\n";
        for (int x = from; x <= to; x += step)
            text += "pnt x " + std::to_string(x) + " y 10 time " + std::to_string(x) + '\n';
        return text + "stroke_end\n";
    }
    // One mark for each stored frame, true where the pixel at x, y 10 differs from the paper
    // color.
    static std::vector<bool> painted(int x)
    {
        std::vector<bool> marks;
        for (const uint32_t color : stored("a.frm", x))
            marks.push_back(color != paper);
        return marks;
    }
};

TEST_F(Movies, ArePaintedFrameByFrameAndOpenAgain)
{
    new_movie(2);
    EXPECT_EQ(counters(), "1 2 --- 1 ");
    ASSERT_TRUE(play(stroke(10, 120, 10)));
    const Colors first = pixels();
    page_up();
    EXPECT_FALSE(is_enabled("Undo"));
    paint(green);
    // Paging up on the last frame adds a third one.
    page_up();
    EXPECT_EQ(counters(), "3 3 2 3 ");
    EXPECT_EQ(current_picture->window->title, "a.frm (frame 3 of 3)");
    EXPECT_EQ(stored().size(), 2u);         // a new frame is written when it is left
    paint(blue);
    // With clearing switched off, the next new frame starts as a copy of the one before, hence
    // blue twice in the file.
    run("Toggle Clear New Frames");
    page_up();
    EXPECT_EQ(open_document_file(file("a.frm")), Opening::was_open);
    ASSERT_TRUE(close_document());
    EXPECT_EQ(frames_window(), nullptr);
    // Read at the corner, away from the stroke on the first frame, so that frame still shows
    // paper.
    EXPECT_EQ(stored("a.frm", 0, 0), Colors({paper, green, blue, blue}));

    take_recorded();
    answer_dialog(1);
    EXPECT_TRUE(play("open \"" + path("a.frm") + '"'));
    EXPECT_EQ(take_recorded().find("open"), std::string::npos);
    EXPECT_EQ(pixels(), first);
}

TEST_F(Movies, TheirStrokesStayOutOfOtherPicturesWhenTheSessionIsReplayed)
{
    new_movie(1);
    close_document();
    live_recording = create_memory_recording();
    live_recording->active = true;
    new_document(130, 20);
    record_stand_in();
    open_movie("a.frm");
    ASSERT_TRUE(play(stroke(10, 120, 10)));
    run("Make Nozzle From Movie");
    ASSERT_TRUE(play(stroke(10, 120, 10)));
    const std::string stored_movie = bytes_of(path("a.frm"));

    // The exchange ends the recording before its tokens are played, so the replay isn't recorded
    // too.
    ASSERT_TRUE(play_tokens(std::exchange(live_recording, nullptr)->tokens));
    std::vector<bool> changed;
    for (const Picture& document : list_items<Picture>(picture_list))
        changed.push_back(document.changed);
    // Three pictures come from the session and three from the replay. In each group the plain new
    // document is the one left unchanged; the strokes went to the movie and the nozzle.
    EXPECT_EQ(changed, std::vector<bool>({false, true, true, false, true, true}));
    EXPECT_EQ(bytes_of(path("a.frm")), stored_movie);
}

TEST_F(Movies, TheFramesWindowSteps)
{
    movie_of({red, green, blue});
    handle_events();
    // Items 9 and 12 are the thumbnails, 4 and 7 step back and forward, 3 and 8 go to the first
    // and last frame. Choosing a thumbnail keeps the pair: "3 3 2 3" becomes "2 3 2 3". Steps at
    // either end, and clicks on an empty thumbnail, stay where they are.
    const struct { int item; const char* counters; uint32_t color; } clicks[] = {
        {9, "1 3 --- 1 ", red}, {4, "1 3 --- 1 ", red}, {7, "2 3 1 2 ", green}, {8, "3 3 2 3 ", blue}, {12, "3 3 2 3 ", blue},
        {9, "2 3 2 3 ", green}, {4, "1 3 1 2 ", red}, {8, "3 3 3 --- ", blue}, {5, "3 3 3 --- ", blue}, {3, "1 3 1 2 ", red},
    };
    for (const auto& c : clicks) {
        click_item(c.item);
        EXPECT_EQ(counters(), c.counters) << c.item;
        EXPECT_EQ(pixel(0, 0), c.color);
    }
    FrameStack& behind = movie();
    new_document(10, 10);
    // A movie that isn't the current document ignores the window's buttons.
    click_item(8);
    EXPECT_EQ(behind.current, 0);
    EXPECT_FALSE(is_enabled("Add Frames"));
}

TEST_F(Movies, TracingPaperShowsTheNeighbors)
{
    movie_of({0xF00000, 0x00F000, 0x0000F0}, "three.frm", {4});
    paint(0x800000);
    run("Tracing Paper");
    // In red, 0x80 / 2 + 2 * (0xFF / 4) = 0x40 + 0x7E = 0xBE; green and blue get just the 0x7E.
    // Frames before the first count as white.
    EXPECT_EQ(seen(), 0xBE7E7Eu);       // half of what was just painted, and two quarters of white
    last_frame(movie());
    // A quarter of 0x80 is 0x20, a quarter of 0xF0 is 0x3C, and half of 0xF0 is 0x78.
    EXPECT_EQ(seen(), 0x203C78u);
    Picture& three = *current_picture;
    movie_of({0xF00000, 0x00F000}, "two.frm");
    // The setting is shared by the movies: this run switches it off and the next one on again. How
    // many neighbors show belongs to each movie, so two.frm mixes one neighbor at a half.
    run("Tracing Paper");
    previous_frame(*frame_stack_of(&three));
    run("Tracing Paper");
    last_frame(movie());
    EXPECT_EQ(seen(), 0x787800u);
    activate_document(three);
    // On the middle frame one neighbor is 0x800000 and the other is missing: red is 0x20 + 0x3F =
    // 0x5F, and green adds half of 0xF0 to 0x3F.
    EXPECT_EQ(seen(), 0x5F3F3Fu + 0x007800u);
}

TEST_F(Movies, FramesAreAddedDeletedAndErased)
{
    FrameStack& stack = movie_of({red, green, blue});
    go_to_frame(stack, 1);
    paint(0x111111);
    answer_dialog(4);
    answer_numbers({{3, 1001}, {8, 2}});        // these two only beep
    // 1001 frames are too many, and position 4 lies outside a movie of three. The dialog stays
    // open, so the third answer goes to it as well.
    answer_numbers({{3, 2}, {8, 4}});
    answer_numbers({{3, 2}, {8, 2}});
    run("Add Frames");
    EXPECT_EQ(stored(), Colors({red, paper, paper, 0x111111, blue}));
    EXPECT_EQ(pixel(0, 0), paper);

    answer_numbers({{3, 4}});
    run("Go To Frame");
    answer_numbers({{3, 1}, {4, 2}});
    run("Delete Frames");
    // Frames 1 and 2, red and the first paper one, are gone. The current frame moves from index 3
    // to 1 and remains the same picture.
    EXPECT_EQ(stored(), Colors({paper, 0x111111, blue}));
    EXPECT_EQ(stack.current, 1);

    paint(green);
    answer_dialog(1);
    run("Erase Frames");
    // The accepted defaults erase the current frame. It becomes white, not the paper color.
    EXPECT_EQ(stored(), Colors({paper, white, blue}));
    EXPECT_EQ(pixel(0, 0), white);

    EXPECT_FALSE(delete_frames(stack, 0, 3));
    expect_message("must remain");
    EXPECT_TRUE(delete_frames(stack, 1, 2));
    EXPECT_EQ(stack.current, 0);
    // A header of 20 bytes and one frame of four bytes for each pixel: the file shrinks when
    // frames are deleted.
    EXPECT_EQ(std::filesystem::file_size(path("a.frm")), 20u + 130 * 20 * 4);
}

TEST_F(Movies, FloatersAreFlattenedOnlyIntoFramesThatWereVisited)
{
    FrameStack& stack = movie_of({red, green, blue});
    ASSERT_TRUE(play("rectangle_selection top 0 left 0 bottom 20 right 20 style 0"));
    run("Float");
    ASSERT_FALSE(list_is_empty(current_picture->objects));
    // The new paper frame becomes the current one, and the floater comes along to it.
    EXPECT_TRUE(add_frames(stack, 1, 0));
    EXPECT_EQ(stored(), Colors({paper, red, green, blue}));
    go_to_frame(stack, 2);
    go_to_frame(stack, 3);
    // Frames 0 and 2 were left with the floater on them, so it is merged there. Frame 1 was red
    // from the start, and frame 3 hasn't been left yet.
    EXPECT_EQ(stored("a.frm", 5), Colors({red, red, red, blue}));
}

TEST_F(Movies, AFrameWithoutSelectionTakesPaint)
{
    new_movie(2);
    ASSERT_TRUE(play("rectangle_selection top 0 left 0 bottom 20 right 20 style 0"));
    page_up();
    EXPECT_FALSE(query_selection(current_picture));
    ASSERT_TRUE(play(stroke(60, 120, 10)));
    EXPECT_NE(pixel(90, 10), paper);
}

TEST_F(Movies, OnlyAMatchingMovieIsInserted)
{
    movie_of({white}, "gray.frm", {10});
    movie_of({green, green}, "b.frm");
    paint(blue);
    FrameStack& stack = movie_of({red, red});
    EXPECT_FALSE(insert_movie(stack, file("gray.frm"), 0));
    expect_message("colors");
    // The link has another name but leads to the same file, so comparing names wouldn't be enough.
    std::filesystem::create_symlink(path("a.frm"), path("link.frm"));
    EXPECT_FALSE(insert_movie(stack, file("link.frm"), 0));
    expect_message("itself");
    answer_dialog(4);
    answer_dialog(1);
    answer_open_dialog("b.frm");
    run("Insert Movie");
    // The blue frame comes from b.frm while it is open and unsaved; the insert takes it as
    // painted, not as last written.
    EXPECT_EQ(stored(), Colors({red, blue, green, red}));
}

TEST_F(Movies, TheFileOfAnOpenOneIsNotReplaced)
{
    movie_of({red});
    new_document(10, 10);
    script_options.play_on_movie_frames = true;
    answer_file_dialog("a.frm");
    answer_alert(1);
    EXPECT_FALSE(play("delay 1"));
    EXPECT_NE(take_messages().at(1).find("is open"), std::string::npos);
    EXPECT_EQ(stored(), Colors({red}));
}

TEST_F(Movies, PlaybackStopsOnTheOldFrameOrOnTheShownOne)
{
    static std::function<void()> stop;
    static int ticks;
    FrameStack& stack = movie_of({red, green, blue});
    handle_events();
    // The clock moves only while playback waits. After 27 ticks the sixth frame shows, which is the third.
    set_tick_source([] { return uint32_t(ticks); }, [](uint32_t) {
        if (++ticks == 27) {
            EXPECT_FALSE(quit_application());
            stop();
        }
    });
    const struct { std::function<void()> stop; int frame; } cases[] = {
        {[] { Desktop::key(0x2F, '.', host::control); }, 1}, {[] { Desktop::key(0x2B, ',', host::control); }, 2},
        {[] { send_click(5); }, 1}, {[] { send_click(5, host::alt); }, 2},
    };
    for (const auto& c : cases) {
        go_to_frame(stack, 1);
        stop = c.stop;
        ticks = 0;
        play_movie(stack);
        EXPECT_EQ(stack.current, c.frame);
        EXPECT_EQ(pixel(0, 0), c.frame == 1 ? green : blue);
    }
    EXPECT_EQ(stored(), Colors({red, green, blue}));
    EXPECT_TRUE(is_enabled("Add Frames"));
}

TEST_F(Movies, ACloneMovieStepsAlong)
{
    FrameStack& source = movie_of({red, green, blue}, "source.frm");
    go_to_frame(source, 1);
    // Pairs the source's current frame, 1, with frame 0 of a target, so target frame n goes with
    // source frame n + 1.
    run("Set Movie Clone Source");
    FrameStack& target = new_movie(4);
    next_frame(target, false);
    EXPECT_EQ(source.current, 2);
    next_frame(target, false);
    // Target frame 2 would need source frame 3, which doesn't exist. The target steps all the same
    // and the source stays.
    expect_message("clone source");
    EXPECT_EQ(target.current, 2);
    first_frame(target);
    EXPECT_EQ(source.current, 1);
    next_frame(new_movie(2, "other.frm"), false);
    EXPECT_EQ(source.current, 2);
    activate_document(*target.document);        // its strokes take the colors of the frame that goes with it
    EXPECT_EQ(source.current, 1);
    // A plain image as clone source ends the pairing, so further steps leave the movie where it
    // is.
    set_clone_source_image(source.document);
    next_frame(target, false);
    EXPECT_EQ(source.current, 1);
}

TEST_F(Movies, AScriptIsAppliedToEveryFrameWithMovingGrain)
{
    static std::vector<int> columns;
    FrameStack& stack = new_movie(3);
    go_to_frame(stack, 1);
    answer_dialog(5);
    answer_numbers({{6, 7}});
    run("Set Grain Position");
    // The watcher runs for each token. Removing neighboring duplicates leaves one origin for each
    // frame: 0, 7 and 14.
    token_watcher = [](const Token&, TokenOutcome) { columns.push_back(current_paper.origin_column); };
    apply_script_to_movie(stack, store_script(stroke(10, 60, 10)));
    columns.erase(std::unique(columns.begin(), columns.end()), columns.end());
    EXPECT_EQ(columns, std::vector({0, 7, 14}));
    EXPECT_EQ(current_paper.origin_column, 0);
    EXPECT_EQ(painted(30), std::vector(3, true));
    EXPECT_EQ(stack.current, 1);

    apply_script_to_movie(stack, store_script(stroke(80, 120, 10) + "close"));
    expect_message("frames of a movie");
    // The "close" stops the run on the first frame, after its stroke, and the other frames are
    // never reached.
    EXPECT_EQ(painted(100), std::vector({true, false, false}));
}

TEST_F(Movies, ASelectionChangesNothingOfWhatAScriptPaints)
{
    const struct { const char* what; std::string select; } cases[] = {
        {"rectangle", "rectangle_selection top 0 left 0 bottom 20 right 50 style 0"},
        {"outline", "incremental_frisket_selection op 0\nfrisket points 4 holes 0 name \"A\" winding\nfrisket_start_points\n"
                    "fpnt x 0 y 0\nfpnt x 50 y 0\nfpnt x 50 y 20\nfpnt x 0 y 20\nfrisket_end_points\nend_frisket\n"
                    "frisket_selection_end\nfrisket_draw_mode 2"},
    };
    for (const auto& c : cases) {
        // The selection is made once on the frame where the script begins and once on a later one.
        // It spans columns 0 to 50, so x 30 lies inside and x 100 outside.
        for (const int frame : {0, 1}) {
            SCOPED_TRACE(c.what + std::to_string(frame));
            std::filesystem::remove(path("a.frm"));
            FrameStack& stack = new_movie(3);
            go_to_frame(stack, frame);
            ASSERT_TRUE(play(c.select));
            apply_script_to_movie(stack, store_script(stroke(10, 120, 10)));
            EXPECT_EQ(painted(30), std::vector(3, true));
            EXPECT_EQ(painted(100), std::vector(3, true));
            EXPECT_FALSE(query_selection(current_picture));
            current_picture->changed = false;
            ASSERT_TRUE(close_document());
        }
    }
}

TEST_F(Movies, AScriptPlayedOnFramesMakesAMovieOfItsProgress)
{
    new_document(130, 20, paper);
    script_options.play_on_movie_frames = true;
    answer_file_dialog("a.frm");
    answer_dialog(1);
    script_options.frame_interval = 0;      // a frame after every point
    EXPECT_TRUE(play(stroke(10, 120, 10)));
    // The stroke runs from left to right, so x 20 is painted in more of the frames than x 100.
    EXPECT_GT(std::ranges::count(painted(20), true), std::ranges::count(painted(100), true));
    EXPECT_TRUE(painted(20).back() && painted(100).back());
}

TEST_F(Movies, AScriptMakesTheSameFilmAtAnySpeed)
{
    // 4 strokes of 2 seconds, played in no time
    std::string strokes;
    // Each stroke lasts 1020 - 900 = 120 ticks, 480 in all. One frame for every 60 ticks makes 8,
    // and the first frame makes 9.
    for (int i = 0; i < 4; ++i)
        strokes += "stroke_start\npnt x 10 y 10 time 900\npnt x 60 y 10 time 960\npnt x 120 y 10 time 1020\nstroke_end\n";
    script_options.play_on_movie_frames = true;
    script_options.frame_interval = 60;
    new_document(130, 20, paper);
    answer_file_dialog("a.frm");
    answer_dialog(1);
    ASSERT_TRUE(play(strokes));
    EXPECT_EQ(painted(5).size(), 9u) << "the first frame, and one for each second";
}

TEST_F(Movies, AStrokeIsSpreadOverTheFrames)
{
    EXPECT_EQ(stroke_part_of_frame(100, 10, 0), (PointRange{0, 11}));
    EXPECT_EQ(stroke_part_of_frame(100, 10, 9), (PointRange{87, 100}));
    new_document(130, 20);
    ASSERT_TRUE(play("stroke_record\n" + stroke(4, 124, 4)));
    new_movie(3);
    ASSERT_TRUE(play("rectangle_selection top 0 left 0 bottom 20 right 5 style 0"));
    run("Apply Brush Stroke To Movie");
    // The 31 points from x 4 to 124 are split among three frames, and each probed x lies near the
    // middle of one third. The selection of columns 0 to 5 must not hold the stroke back.
    EXPECT_EQ(painted(15), std::vector({true, false, false}));
    EXPECT_EQ(painted(64), std::vector({false, true, false}));
    EXPECT_EQ(painted(112), std::vector({false, false, true}));
    run("Reselect");
    EXPECT_TRUE(query_selection(current_picture)) << "the frame still has it, as after a visit to another one";
}

TEST_F(Movies, BecomeNozzles)
{
    movie_of({1, 2, 3, 4, 5, 6, 7});
    paint(red);
    run("Make Nozzle From Movie");
    // Seven frames go in rows of four: 4 * 130 wide and 2 * 20 high. The eighth cell, from x 390,
    // y 20, stays 0.
    EXPECT_EQ(whole_picture(*current_picture), make_rect(0, 0, 40, 4 * 130));
    EXPECT_EQ(Colors({pixel(0, 0), pixel(3 * 130, 19), pixel(0, 20), pixel(3 * 130 - 1, 39), pixel(3 * 130, 20)}),
              Colors({red, 4, 5, 7, 0}));
    EXPECT_EQ(current_picture->note, "IMAGE NOZZLE 7 ITEMS (HEIGHT 20, WIDTH 130)");
}
