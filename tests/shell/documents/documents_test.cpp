/*
 * Follows documents from opening to closing: the size of their windows, the question about unsaved
 * work, which document is current, screen mode, titles, and the names of new pictures. The tests
 * act through globals such as current_picture and clone_source_picture, and put small lambdas into
 * the hooks to see what the program calls. Those lambdas capture nothing, so what they record is
 * kept in static variables. Since closing applies to the current picture, the order in which
 * documents are opened and activated decides which one goes.
 */
#include "shell/documents/documents.h"

#include "picture/document/picture.h"
#include "shell/documents/screen_mode.h"
#include "shell/documents/zoom.h"

#include "picture/feature_hooks.h"
#include "shell/document_fixture.h"

using namespace canvora;

using Documents = DocumentTest;

TEST_F(Documents, AWindowFitsItsPictureAndTheDesktop)
{
    // The scroll bars add 15 to each side, and neither side of the port is less than 100. So 84 +
    // 15 = 99 is raised to 100, while 85 + 15 = 100 just fits.
    const struct { const char* what; int width, height, port_width, port_height; } cases[] = {
        {"the picture and its scroll bars", 300, 200, 315, 215},
        {"too narrow for the frame", 84, 200, 100, 215},
        {"just wide enough", 85, 85, 100, 100},
        {"larger than the desktop", 2000, 3000, 798, 556},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const Picture& document = open(c.width, c.height);
        EXPECT_EQ(rect_width(document.window->port_rect), c.port_width);
        EXPECT_EQ(rect_height(document.window->port_rect), c.port_height);
        EXPECT_EQ(first_document_window(), document.window);
        // Starts as 0, so that a read which delivers nothing can't pass for white paper.
        uint32_t pixel = 0;
        read_tiled_row(document.image, 0, 0, {&pixel, 1});
        EXPECT_EQ(pixel, 0xFFFFFFFF);               // paper, and not selected
    }
    // No case closes its document, so all of them are still in the list.
    EXPECT_EQ(list_count(picture_list), int(std::size(cases)));
}

TEST_F(Documents, TheZoomBoxShowsAllOfThePictureOrOfTheDesktop)
{
    Picture& document = open(300, 200);
    WindowObject* object = window_object_of(document.window);
    const auto size = [&] { return std::pair(rect_width(document.window->port_rect), rect_height(document.window->port_rect)); };
    // This smaller size is what zooming back in has to restore.
    mtb_size_window(document.window, 150, 120, true);
    object->zoom(object, true);
    EXPECT_EQ(size(), std::pair(315, 215));
    object->zoom(object, false);
    EXPECT_EQ(size(), std::pair(150, 120));
    // Enlarged, the picture no longer fits the desktop, so the window takes what there is. Less 15
    // for each scroll bar, 796 by 552 leaves a content of 781 by 537.
    set_document_zoom(4);
    object->zoom(object, true);
    EXPECT_EQ(size(), std::pair(796, 552));
    EXPECT_EQ(document.view.content, make_rect(0, 0, 537, 781));
}

TEST_F(Documents, OnlyTheUserGivesUpUnsavedWork)
{
    static bool saved = false, can_save = true;
    file_hooks.save = [](Picture&) { return saved = can_save; };
    // Answer 1 saves, 2 cancels and 3 closes without saving. The unchanged document is given the
    // answer 2, so it would stay open if the question were asked after all.
    const struct { const char* what; bool changed, works; int answer; bool asks, closes; } cases[] = {
        {"unchanged",  false, true,  2, false, true},
        {"save",       true,  true,  1, true,  true},
        {"save fails", true,  false, 1, true,  false},
        {"cancel",     true,  true,  2, true,  false},
        {"don't save", true,  true,  3, true,  true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Picture& document = open(100, 100);
        document.changed = c.changed;
        // The flag is static and would otherwise still hold the result of the case before.
        saved = false;
        can_save = c.works;
        answer = c.answer;
        alerts.clear();
        EXPECT_EQ(close_document(), c.closes);
        EXPECT_EQ(alerts, c.asks ? std::vector<int>{900} : std::vector<int>{});
        EXPECT_EQ(saved, c.works && c.answer == 1);
        // The document is still open here. Marking it unchanged lets it close without a question,
        // so that the next case starts with none.
        if (!c.closes) {
            ASSERT_EQ(current_picture, &document);
            document.changed = false;
            EXPECT_TRUE(close_document());
        }
        EXPECT_EQ(current_picture, nullptr);
    }
    // With no document open there is nothing to close, and the result is false.
    EXPECT_FALSE(close_document());
}

TEST_F(Documents, TheCurrentOneIsInFront)
{
    static std::vector<Picture*> heard;
    add_document_listener([](Picture* document) { heard.push_back(document); });
    Picture& first = open(300, 200);
    Picture& second = open(300, 200);
    Picture& third = open(300, 200);
    // Set so that closing this picture can be seen to clear the pointer; otherwise it would point
    // to a picture that is gone.
    clone_source_picture = &third;
    heard.clear();

    static int presses = 0;
    tool_actions[brush_tool].press = [](Event&) { return ++presses != 0; };
    // The windows open on top of each other, so this one is moved aside to let the click reach it.
    mtb_move_window(first.window, 400, 100, false);
    click(first, 50, 50);                           // brings it to the front and paints nothing
    EXPECT_EQ(presses, 0);
    EXPECT_EQ(current_picture, &first);
    EXPECT_EQ(first_document_window(), first.window);
    EXPECT_TRUE(first.window->highlighted);
    EXPECT_FALSE(third.window->highlighted);

    // Closing hands over to the newest document left, so third comes before second. Listeners hear
    // of each change, and of nullptr once the last one is closed.
    EXPECT_TRUE(close_document());                  // the youngest follows
    EXPECT_EQ(current_picture, &third);
    EXPECT_TRUE(close_document());
    EXPECT_EQ(clone_source_picture, nullptr);
    EXPECT_TRUE(second.window->highlighted);
    EXPECT_TRUE(close_document());
    EXPECT_EQ(heard, (std::vector<Picture*>{&first, &third, &second, nullptr}));
}

TEST_F(Documents, ScreenModeEndsBeforeAnythingElse)
{
    Picture& first = open(300, 200);
    // A copy of the size before screen mode, which has to come back when the mode ends.
    const Rect port = first.window->port_rect;
    run_toggle_screen_mode();
    EXPECT_EQ(window_frame(first.window), mtb_get_desktop_region().bounds) << "below the menu bar";
    EXPECT_EQ(first.view.content, first.window->port_rect) << "no scroll bars";
    Picture& second = open(100, 100);
    EXPECT_FALSE(in_screen_mode());
    EXPECT_EQ(first.window->port_rect, port);

    // Now second fills the screen, and activating another document ends the mode. After that first
    // fills it, and closing it must end the mode as well.
    run_toggle_screen_mode();
    activate_document(first);
    EXPECT_FALSE(in_screen_mode());
    run_toggle_screen_mode();
    EXPECT_TRUE(close_document());
    EXPECT_FALSE(in_screen_mode());
    EXPECT_EQ(current_picture, &second);
}

TEST_F(Documents, TheTitleTellsNameAndZoom)
{
    Picture& document = open(100, 100);
    // The percent sign in the name shows that the name isn't used as a format, where %s would be
    // replaced.
    document.file.spec.name = "100 %s.rif";
    // Whole percentages carry no decimals and others carry one: a twelfth is 8.33 and is shown as
    // 8.3%.
    const struct { int zoom_index; const char* title; } cases[] = {
        {0, "100 %s.rif @ 100%"}, {8, "100 %s.rif @ 1200%"}, {-1, "100 %s.rif @ 50%"},
        {-2, "100 %s.rif @ 33.3%"}, {-6, "100 %s.rif @ 12.5%"}, {-8, "100 %s.rif @ 8.3%"}};
    for (const auto& c : cases) {
        set_document_zoom(c.zoom_index);
        EXPECT_EQ(document.window->title, c.title);
    }
    // 9 is beyond the last zoom index, 8, so the call changes nothing.
    set_document_zoom(9);
    EXPECT_EQ(document.view.zoom_index, -8);

    // For a movie the clip's name and the frame take the place of both file name and zoom.
    movie_hooks.is_movie = [](const Picture&) { return true; };
    movie_hooks.frame = [](const Picture&) { return MovieFrame{"Waves", 3, 12}; };
    update_document_title(document);
    EXPECT_EQ(document.window->title, "Waves (frame 3 of 12)");
}

TEST_F(Documents, NewOnesTakeNoNameOfAnOpenPicture)
{
    Picture& document = open(30, 20);
    // Each call uses up a number, so the test counts from the one it gets here. "Untitled-" has
    // nine characters, and the number follows them.
    const int last = std::stoi(untitled_file().name.substr(9));
    const auto name = [&](int after) { return "Untitled-" + std::to_string(last + after); };
    // The next number now belongs to an open picture, so it is skipped. Closing that picture
    // doesn't free it: the following call gives 3, not 1.
    document.file.spec.name = name(1);              // as after a crash
    EXPECT_EQ(untitled_file().name, name(2));
    ASSERT_TRUE(close_document());
    EXPECT_EQ(untitled_file().name, name(3)) << "it never goes back";
}

TEST_F(Documents, LibrariesAreNotOpenedAsDocuments)
{
    static std::string opened;
    // Paths are appended, so a call for the library would show up in front of the expected one.
    // The second path doesn't exist and is still passed on, as it isn't a library.
    file_hooks.open = [](const std::string& path) { opened += path; };
    const std::string library = user_data_folder() + "Wood.PAP";
    ASSERT_TRUE(mtb_create_res_file(library));
    open_startup_document(library);
    open_startup_document("/nowhere/picture.rif");
    EXPECT_EQ(opened, "/nowhere/picture.rif");
}
