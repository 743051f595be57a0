/*
 * Opens windows on a simulated desktop and checks their order, frames, pixels, update regions and
 * places. Input for a drag is injected complete, release included, before the call that follows
 * it, because mtb_drag_window and mtb_grow_window run until the button is up. A change of screen
 * size takes effect in the next event call, even one with an empty mask. Screen positions in the
 * checks include the window's origin, while drawing and update regions use coordinates that begin
 * at 0 in its content.
 */
#include "platform/desktop.h"
#include "platform/controls/look.h"

#include <gtest/gtest.h>

using namespace canvora;

// Takes left and top first, while make_rect wants top and left. The rectangle is the content; the
// frame lies around it.
static Window* make_window(int left, int top, int right, int bottom, int16_t proc = document_proc)
{
    return mtb_new_window(make_rect(top, left, bottom, right), "Lake", true, proc, nullptr, true, nullptr);
}

// Filling between begin and end also settles the pending update, so that tests can then check that
// no new one is asked for.
static void paint(Window* window, uint32_t rgb)
{
    const PortScope port(window);
    mtb_begin_update(window);
    fill_rect(window->port_rect, rgb);
    mtb_end_update(window);
}

TEST(Windows, DialogsLieAbovePalettesAndThoseAboveDocuments)
{
    const Desktop desk;
    Window* dialog = make_window(100, 100, 200, 200, movable_dialog_proc);
    Window* palette = make_window(100, 100, 200, 200, palette_proc);
    Window* first = make_window(100, 100, 200, 200);
    Window* second = make_window(100, 100, 200, 200);
    EXPECT_EQ(window_list(), (std::vector{dialog, palette, second, first}));
    // Selecting brings a document to the front of the documents only; the palette and the dialog
    // stay above it.
    mtb_select_window(first);
    mtb_bring_to_front(palette);
    EXPECT_EQ(window_list(), (std::vector{dialog, palette, first, second}));
    mtb_send_behind(first, second);
    EXPECT_EQ(window_list(), (std::vector{dialog, palette, second, first}));
}

TEST(Windows, PartsOfTheFrame)
{
    const Desktop desk;
    Window* document = make_window(100, 100, 300, 200);
    mtb_select_window(document);
    Window* palette = make_window(400, 100, 500, 200, palette_zoom_proc);
    // The document's content begins at 100, so the points at v = 85 lie in its title bar. The
    // palette's bar begins at 84, as 83 is already outside. Its bottom right corner counts as
    // content: it has no grow box.
    const struct { int h, v, part; Window* window; } cases[] = {
        {5, 5, in_menu_bar, nullptr},
        {50, 50, in_nothing, nullptr},
        {110, 85, in_go_away, document},
        {200, 85, in_drag, document},
        {295, 85, in_zoom_out, document},
        {150, 150, in_content, document},
        {290, 190, in_grow, document},
        {405, 90, in_go_away, palette},
        {450, 84, in_drag, palette},
        {450, 83, in_nothing, nullptr},
        {499, 90, in_zoom_out, palette},
        {499, 199, in_content, palette},
    };
    for (const auto& c : cases) {
        Window* window = nullptr;
        EXPECT_EQ(mtb_find_window({int16_t(c.v), int16_t(c.h)}, window), c.part) << c.h << ", " << c.v;
        EXPECT_EQ(window, c.window) << c.h << ", " << c.v;
    }
    mtb_highlight_window(document, false);
    Window* window = nullptr;
    // The same point was in_go_away while the window was active.
    EXPECT_EQ(mtb_find_window({85, 110}, window), in_drag) << "an inactive window shows no boxes";
}

TEST(Windows, KeepTheirPixelsWhateverLiesAbove)
{
    const Desktop desk;
    Window* below = make_window(100, 100, 300, 200);
    paint(below, 0x112233);
    Window* above = make_window(150, 120, 250, 220, plain_box);
    paint(above, 0x445566);
    EXPECT_EQ(desk.pixel(120, 150), 0x112233u);
    EXPECT_EQ(desk.pixel(200, 150), 0x445566u);
    {
        const PortScope port(below);
        // At screen point 200, 150 the other window hides this color. It has to be stored all the
        // same, since moving the cover away must show it without an update event.
        fill_rect(make_rect(0, 0, 100, 200), 0x778899);     // also where it is covered
    }
    EXPECT_EQ(desk.pixel(120, 150), 0x778899u);
    EXPECT_EQ(desk.pixel(200, 150), 0x445566u);
    mtb_move_window(above, 400, 300, false);
    EXPECT_EQ(desk.pixel(200, 150), 0x778899u);
    EXPECT_EQ(desk.pixel(450, 350), 0x445566u);
    Event event;
    EXPECT_FALSE(mtb_event_available(event_bit(update_event), event)) << "nobody has to draw again";
    mtb_close_window(above);
    // Here the bare desktop shows again.
    EXPECT_EQ(desk.pixel(450, 350), 0x4A4A4Au);
}

TEST(Windows, AskForWhatIsNewOrInvalid)
{
    const Desktop desk;
    Window* window = make_window(100, 100, 300, 200);
    Event event;
    ASSERT_TRUE(mtb_get_next_event(event_bit(update_event), event));
    EXPECT_EQ(event.window, window);
    EXPECT_EQ(window->update_region.bounds, window->port_rect);
    paint(window, 0x112233);
    EXPECT_FALSE(mtb_get_next_event(event_bit(update_event), event));

    mtb_size_window(window, 250, 100, true);
    // Widening from 200 to 250 makes just the new strip invalid. What was drawn before stays.
    EXPECT_EQ(window->update_region.bounds, make_rect(0, 200, 100, 250));
    EXPECT_EQ(desk.pixel(250, 150), 0x112233u);
    mtb_begin_update(window);
    {
        const PortScope port(window);
        fill_rect(window->port_rect, 0x445566);
        // Invalidating during an update must not be lost when the update ends: it is left over for
        // the following one.
        mtb_invalidate_rect(make_rect(0, 0, 10, 10));       // for the next time
    }
    mtb_end_update(window);
    // Screen 250 is column 150, in the old part, and keeps its color. Screen 320 is column 220, in
    // the new strip, and takes the new one.
    EXPECT_EQ(desk.pixel(250, 150), 0x112233u) << "an update draws only what was invalid";
    EXPECT_EQ(desk.pixel(320, 150), 0x445566u);
    EXPECT_EQ(window->update_region.bounds, make_rect(0, 0, 10, 10));
}

TEST(Windows, TellWhoIsActive)
{
    const Desktop desk;
    // Gives the window and whether it became active (1) or inactive (0). No event gives null and
    // -1.
    const auto next = [] {
        Event event;
        return mtb_get_next_event(event_bit(activate_event), event) ? std::pair(event.window, event.modifiers & active_flag)
                                                                    : std::pair<Window*, int>(nullptr, -1);
    };
    Window* document = make_window(100, 100, 300, 200);
    make_window(400, 100, 500, 200, palette_proc);
    EXPECT_EQ(next(), (std::pair<Window*, int>(document, 1)));
    // The palette that was opened last causes no activation; the document stays the active one.
    EXPECT_EQ(next().second, -1);
    Window* dialog = make_window(100, 100, 200, 200, dialog_proc);
    EXPECT_TRUE(dialog->highlighted);
    // The old window is told first that it is inactive, and then the new one that it is active.
    EXPECT_EQ(next(), (std::pair<Window*, int>(document, 0)));
    EXPECT_EQ(next(), (std::pair<Window*, int>(dialog, 1)));
    mtb_close_window(dialog);
    EXPECT_EQ(next(), (std::pair<Window*, int>(document, 1)));
}

TEST(Windows, FollowADragAndStayInReach)
{
    const Desktop desk;
    Window* window = make_window(100, 100, 300, 200);
    paint(window, 0x112233);
    desk.press(200, 85);
    desk.move(250, 130);
    desk.release(220, 95);
    // The pointer goes on after the release. The drag must end at 220, 95, which is 20 right and
    // 10 down from the press, so the origin goes from 100, 100 to h 120, v 110.
    desk.move(10, 400);
    Event event;
    mtb_get_next_event(event_bit(mouse_down), event);
    mtb_drag_window(window, event.where, screen_rect());
    EXPECT_EQ(window->origin, (Point{110, 120}));
    EXPECT_FALSE(mtb_event_available(event_bit(mouse_up), event)) << "the drag took its release";

    desk.press(200, 95);
    // Far beyond the lower left corner. The window is held back so that a piece of its title bar
    // remains at the last row, 599, where it can be grabbed.
    desk.release(-500, 2000);
    mtb_get_next_event(event_bit(mouse_down), event);
    mtb_drag_window(window, event.where, screen_rect());
    Window* under = nullptr;
    EXPECT_EQ(mtb_find_window({599, 0}, under), in_drag);

    Window* palette = make_window(590, 100, 790, 200, palette_proc);
    host::Event smaller = desk.input(host::Kind::resize, 300, 200);
    host::inject(smaller);
    mtb_get_next_event(0, event);
    const Rect frame = window_frame(window);
    EXPECT_LE(frame.top, 200 - 23);
    EXPECT_GE(frame.right, 40);
    // The palette ended at 790, 10 short of the 800 wide screen. On 300 it ends at 290 and, being
    // 200 wide, begins at 90.
    EXPECT_EQ(palette->origin.h, 90) << "palettes at the edge go with it";
}

TEST(Windows, GoBackWhenTheScreenHasRoomAgain)
{
    const Desktop desk;
    const auto resize = [&](int16_t width, int16_t height) {
        host::inject(desk.input(host::Kind::resize, width, height));
        Event event;
        mtb_get_next_event(0, event);
    };
    // Compares the whole frame, not just the content, with the area left for windows.
    const auto lies_inside = [](const Window* window) {
        const Rect frame = window_frame(window), desktop = mtb_get_desktop_region().bounds;
        return frame.left >= desktop.left && frame.top >= desktop.top && frame.right <= desktop.right && frame.bottom <= desktop.bottom;
    };
    Window* document = make_window(300, 100, 780, 500);
    Window* dialog = make_window(550, 400, 750, 550, dialog_proc);
    // The second round shows that restoring doesn't use up or shift the remembered places.
    for (int time = 0; time < 2; ++time) {
        resize(400, 300);
        // A second, smaller size must not replace the remembered place with the squeezed one from
        // the first.
        resize(350, 250);
        EXPECT_TRUE(lies_inside(document) && lies_inside(dialog));
        EXPECT_EQ(dialog->port_rect, make_rect(0, 0, 150, 200)) << "a dialog can't shrink";
        resize(800, 600);
        EXPECT_EQ(document->origin, (Point{100, 300}));
        EXPECT_EQ(document->port_rect, make_rect(0, 0, 400, 480));
        EXPECT_EQ(dialog->origin, (Point{400, 550}));
    }
    // From 500 the dialog's 150 rows reach to 650, below the screen. The user put it there, so
    // growing the screen back must restore this place and not pull it inside.
    mtb_move_window(dialog, 550, 500, false);
    resize(400, 600);
    EXPECT_LE(window_frame(dialog).right, 400);
    resize(800, 600);
    EXPECT_EQ(dialog->origin, (Point{500, 550})) << "pushed outside by the user";
    resize(400, 300);
    // A size set on the small screen replaces the remembered one, so the document doesn't return
    // to 480 by 400.
    mtb_size_window(document, 200, 100, true);
    resize(800, 600);
    EXPECT_EQ(document->port_rect, make_rect(0, 0, 100, 200)) << "chosen meanwhile";

    mtb_move_window(document, 500, 400, false);
    // Zooming remembers the place at 500, 400. It lies outside the 400 by 300 screen, so zooming
    // back has to find another one.
    mtb_zoom_window(document, in_zoom_out, false);
    resize(400, 300);
    EXPECT_TRUE(document->zoomed);
    mtb_zoom_window(document, in_zoom_in, false);
    EXPECT_TRUE(lies_inside(document)) << "its place of before has gone";

    resize(800, 600);
    mtb_move_window(document, 500, 400, false);
    // The same for full screen: the place to return to has gone in the meantime.
    set_full_screen(document);
    resize(400, 300);
    set_full_screen(nullptr);
    EXPECT_TRUE(lies_inside(document));
}

TEST(Windows, AnOutlineLeavesNoTrace)
{
    const Desktop desk;
    const uint32_t before = desk.pixel(100, 101);
    Region outline;
    mtb_set_rect_region(outline, 100, 100, 200, 200);
    show_drag_outline(outline);
    EXPECT_NE(desk.pixel(100, 101), before);
    EXPECT_EQ(desk.pixel(150, 151), before) << "only its edge shows";
    hide_drag_outline();
    EXPECT_EQ(desk.pixel(100, 101), before);
}

TEST(Windows, GrowWithinLimitsAndZoomBack)
{
    const Desktop desk;
    Window* window = make_window(100, 100, 300, 200);
    // Drags from the grow box to h, v and returns the size asked for. The window itself isn't
    // resized, so each call starts again from 200 by 100.
    const auto grow = [&](int h, int v) {
        desk.press(295, 195);
        desk.release(h, v);
        Event event;
        mtb_get_next_event(event_bit(mouse_down), event);
        return mtb_grow_window(window, event.where, make_rect(32, 32, 400, 500));
    };
    WindowSize size = grow(345, 215);
    // The pointer went 50 right and 20 down from 295, 195.
    EXPECT_EQ(size.width, 250);
    EXPECT_EQ(size.height, 120);
    size = grow(-900, 5000);
    // The limits give the smallest height and width, 32 and 32, and then the largest, 400 and 500.
    // Far left and far down therefore end at 32 wide and 400 high.
    EXPECT_EQ(size.width, 32);
    EXPECT_EQ(size.height, 400);
    // A release where the press was gives 0, which means no change.
    EXPECT_EQ(grow(295, 195).width, 0);

    mtb_zoom_window(window, in_zoom_out, true);
    EXPECT_EQ(window_frame(window), mtb_get_desktop_region().bounds);
    mtb_zoom_window(window, in_zoom_in, true);
    EXPECT_EQ(window->origin, (Point{100, 100}));
    EXPECT_EQ(window->port_rect, make_rect(0, 0, 100, 200));

    set_full_screen(window);
    EXPECT_EQ(window->port_rect, make_rect(0, 0, 600 - look::menu_bar_height, 800)) << "without a frame";
    set_full_screen(nullptr);
    EXPECT_EQ(window->port_rect, make_rect(0, 0, 100, 200));

    mtb_zoom_window(window, in_zoom_out, true);
    // Full screen on top of a zoomed window: leaving it must return to the zoomed state, not to
    // the place before the zoom.
    set_full_screen(window);
    set_full_screen(nullptr);
    EXPECT_TRUE(window->zoomed) << "the next click on its zoom box takes it back";
}
