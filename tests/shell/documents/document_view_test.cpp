/*
 * Sends simulated drags, clicks, wheel turns and a key to picture windows, then reads the outcome
 * from document.view, from global switches or from the desktop's pixels. Points are written
 * vertical first, so {200, 400} lies 200 down and 400 across. A 600 by 400 picture gets a content
 * area of just that size, with its middle at {200, 300}. Where a test sets view fields by hand, it
 * calls refresh_view_transform before it goes on, since conversions and drags work with the
 * refreshed view. Some tables run on a single document, so a case can start from what the one
 * before it left.
 */
#include "picture/document/picture.h"
#include "picture/view/canvas_overlays.h"
#include "platform/controls/look.h"
#include "shell/documents/tracing_paper.h"
#include "shell/documents/zoom.h"

#include "picture/feature_hooks.h"
#include "shell/document_fixture.h"

#include <numbers>

using namespace canvora;

namespace {

struct DocumentView : DocumentTest {
    // The grid, the tracing paper and the ruler hooks are globals that outlive the fixture, so
    // they are put back before the next test.
    ~DocumentView() override
    {
        canvas_grid_shown = tracing_paper_on = false;
        ruler_hooks = {};
    }
    // Calls the window object's wheel method directly, without going through the event queue. One
    // notch of the wheel is 120, and the place is converted from window to global coordinates
    // first.
    static void turn_wheel(const Picture& document, Point where, int v, uint16_t modifiers = 0)
    {
        Event event;
        event.kind = wheel_event;
        event.where = global(document, where.h, where.v);
        event.wheel_v = int16_t(v);
        event.modifiers = modifiers;
        WindowObject* object = window_object_of(document.window);
        object->wheel(object, event);
    }
};

}  // namespace

TEST_F(DocumentView, TheMagnifierShowsWhatIsFramed)
{
    Picture& document = open(600, 400);
    set_current_tool(magnifier_tool);
    // Index 0 is 1:1 and index 5 is six times. In "six times fits" the frame is 60 high and 90
    // wide; 400 / 60 and 600 / 90 both give 6.67, so six times is the most that still shows all of
    // it. From below right the frame is 90 high and 60 wide, and the smaller of 4.44 and 10 gives
    // four times, index 3. A movement of 9 pixels each way still counts as a click.
    const struct { const char* what; Point from, to; uint16_t keys; int from_zoom, zoom_index; } cases[] = {
        {"click", {100, 100}, {100, 100}, 0, 0, 1},
        {"click that trembles", {100, 100}, {109, 91}, 0, 0, 1},
        {"with Option", {100, 100}, {100, 100}, option_key, 0, -1},
        {"no further", {100, 100}, {100, 100}, 0, 8, 8},
        {"six times fits", {100, 100}, {160, 190}, 0, 0, 5},
        {"from below right", {190, 160}, {100, 100}, 0, 0, 3},
        {"too much for 1:1", {10, 10}, {390, 590}, 0, -1, -1},
    };
    // In the last case the window is at half size, so its frame of 380 by 580 covers 760 by 1160
    // picture pixels. That is more than 400 by 600 at 1:1, and the index stays at -1.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        set_document_zoom(c.from_zoom);
        // The case before may have moved the origin, so it goes back to the middle of the picture.
        document.view.scroll_origin = {300 * fixed_one, 200 * fixed_one};
        refresh_view_transform(document);
        // Taken before the drag, because the same window point means another picture point once
        // the zoom has changed.
        const FixedPoint middle = window_point_to_picture_fixed(
            document.view, {int16_t((c.from.v + c.to.v) / 2), int16_t((c.from.h + c.to.h) / 2)});
        drag(document, c.from, c.to, c.keys);
        EXPECT_EQ(document.view.zoom_index, c.zoom_index);
        if (c.zoom_index != c.from_zoom) {
            EXPECT_NEAR(document.view.scroll_origin.x, middle.x, 12 * fixed_one);
            EXPECT_NEAR(document.view.scroll_origin.y, middle.y, 12 * fixed_one);
        }
    }
    set_document_zoom(0);
    document.view.rotated = true;
    // A quarter turn. The frame is measured in the window, so the same drag of 60 by 90 must lead
    // to index 5 again.
    document.view.rotation = {0, fixed_one, -fixed_one, 0};
    refresh_view_transform(document);
    drag(document, {100, 100}, {160, 190});
    EXPECT_EQ(document.view.zoom_index, 5);                 // as upright
}

TEST_F(DocumentView, TheWheelScrollsAndWithCommandZoomsAboutThePointer)
{
    Picture& document = open(600, 400);
    const Point pointer = {130, 250};
    // The notches take the index through 1, 4, 5, 3 and 2 back to 1. At each step the picture
    // point under the pointer may move by one pixel at most.
    for (const int step : {1, 3, 1, -2, -1, -1}) {
        const FixedPoint before = window_point_to_picture_fixed(document.view, pointer);
        turn_wheel(document, pointer, step * 120, command_key);
        const FixedPoint after = window_point_to_picture_fixed(document.view, pointer);
        EXPECT_NEAR(before.x, after.x, fixed_one) << document.view.zoom_index;
        EXPECT_NEAR(before.y, after.y, fixed_one) << document.view.zoom_index;
    }
    EXPECT_EQ(document.view.zoom_index, 1);
    // Small turns are added up: 4 * 30 = 120 makes one step. If the remainders were dropped, the
    // index would stay at 1.
    for (int i = 0; i < 4; ++i)
        turn_wheel(document, pointer, 30, command_key);     // of a touch pad
    EXPECT_EQ(document.view.zoom_index, 2);

    const LongRect seen = document.view.visible_scroll_rect;
    // Without Command one notch scrolls by 48. A negative turn moves the view down, and Shift
    // sends the turn sideways.
    turn_wheel(document, pointer, -120);
    EXPECT_EQ(document.view.visible_scroll_rect.top, seen.top + 48);
    turn_wheel(document, pointer, 120, shift_key);
    EXPECT_EQ(document.view.visible_scroll_rect.left, seen.left - 48);
}

TEST_F(DocumentView, ThePageTurnsAboutTheMiddle)
{
    Picture& document = open(600, 400);
    set_current_tool(rotate_page_tool);
    constexpr double turn = 2 * std::numbers::pi;
    // Each drag adds to the angle that the one before left, so the order of the cases matters.
    // Angles grow counterclockwise: from the right of the middle to below right takes an eighth
    // off, which leaves 7/8. The next drag takes off 42 degrees, and 315 - 42 = 273 snaps to 270,
    // or 3/4. Half a turn more makes 450 degrees, which wraps to 1/4.
    const struct { const char* what; Point from, to; uint16_t keys; double angle; } cases[] = {
        {"an eighth", {200, 400}, {300, 400}, 0, turn * 7 / 8},
        {"straight with Shift", {200, 400}, {290, 400}, shift_key, turn * 3 / 4},
        {"half way round", {200, 400}, {200, 200}, 0, turn / 4},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        drag(document, c.from, c.to, c.keys);
        EXPECT_TRUE(document.view.rotated);
        EXPECT_NEAR(document.view.angle / double(fixed_one), c.angle, 0.01);
    }
    // A drag this short counts as a click and sets the page upright. The second click shows that
    // an upright page stays so.
    drag(document, {50, 50}, {51, 52});                     // a quick click
    EXPECT_FALSE(document.view.rotated);
    EXPECT_EQ(document.view.rotation, ViewMatrix{});
    drag(document, {50, 50}, {50, 50});
    EXPECT_FALSE(document.view.rotated);
}

TEST_F(DocumentView, TheFrameScrollsAndSwitches)
{
    Picture& document = open(600, 400);
    const Rect port = document.window->port_rect;
    const auto top = [&] { return document.view.visible_scroll_rect.top; };
    int before = top();
    click(document, port.right - 8, port.top + 35);         // the upper arrow
    EXPECT_EQ(top(), before - 8);
    // The view is 400 high, so half a page adds 200 to a top that the arrow has already moved by
    // -8.
    click(document, port.right - 8, port.bottom - 40);      // below the thumb: half a page
    EXPECT_EQ(top(), before - 8 + 200);
    before = document.view.visible_scroll_rect.left;
    click(document, port.right - 25, port.bottom - 8);
    EXPECT_EQ(document.view.visible_scroll_rect.left, before + 8);

    // Grid and tracing paper exclude each other.
    Picture& source = open(600, 400);
    // Opening source made it current, and a click into a window behind would just bring that
    // window to the front.
    activate_document(document);
    const auto click_cell = [&](int top) { click(document, port.right - 7, top); };
    click_cell(7);
    EXPECT_FALSE(tracing_paper_on);                         // there is nothing to trace
    // With a source set, the upper cell at 7 can switch the tracing paper on; the cell at 22
    // switches the grid. Turning one on must turn the other off.
    clone_source_picture = &source;
    click_cell(22);
    EXPECT_TRUE(canvas_grid_shown);
    click_cell(7);
    EXPECT_TRUE(is_traced(document) && !canvas_grid_shown);
    EXPECT_FALSE(is_traced(source));                        // its menu item isn't checked there
    click_cell(22);
    EXPECT_TRUE(!tracing_paper_on && canvas_grid_shown);
    clone_source_picture = nullptr;
}

TEST_F(DocumentView, ARedrawGivesWayToTheUser)
{
    const Picture& document = open(600, 400);
    const auto pixel = [&](int h, int v) {
        const Point at = global(document, h, v);
        return Desktop::pixel(at.h, at.v) & 0xFFFFFF;
    };
    // A waiting key makes the redraw stop after the frame and the bare background. All of the
    // content stays in the update region, so that a later redraw can still finish it.
    Desktop::key(1, 'x');
    repaint_window_object(document.window);
    EXPECT_EQ(document.window->update_region.bounds, make_rect(0, 0, 400, 600));
    EXPECT_EQ(pixel(10, 10), look::desk);
    EXPECT_EQ(pixel(602, 1), look::panel);                  // the frame is there
    // With the queue empty the same call draws the white paper too and uses up the update region.
    Desktop::take_all();
    repaint_window_object(document.window);
    EXPECT_TRUE(mtb_empty_region(document.window->update_region));
    EXPECT_EQ(pixel(10, 10), look::white);
}

TEST_F(DocumentView, APictureOfOddSizeIsShownWhole)
{
    // A side of 201 has its middle at 100.5, so rounding there could shift the view by a pixel or
    // cut off an edge.
    for (const auto& [width, height] : {std::pair{200, 150}, {201, 150}, {200, 151}, {201, 151}}) {
        const Picture& document = open(width, height);
        EXPECT_EQ(document.view.content, make_rect(0, 0, height, width));
        EXPECT_EQ(document.view.visible_picture, document.view.content);
        EXPECT_EQ(window_point_to_picture_point(document.view, {}), Point{});
    }
}

TEST_F(DocumentView, FitsTheScreen)
{
    // 3000 pixels are still 1000 wide at a third, more than the desktop has, so index -3 is
    // needed. The turned picture is 600 by 300 at half size and fits; upright it would be 600 high
    // and would not. 32000 pixels are too wide even at the smallest zoom, a twelfth, and the index
    // stays at 0.
    const struct { const char* what; int width, height; Fixed turned; int zoom_index; } cases[] = {
        {"small", 60, 40, 0, 8},
        {"large", 3000, 1000, 0, -3},
        {"on its side", 600, 1200, fixed_one, -1},
        {"at no zoom", 32000, 100, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Picture& document = open(c.width, c.height);
        if (c.turned) {
            document.view.rotated = true;
            document.view.rotation = {0, fixed_one, -fixed_one, 0};
            refresh_view_transform(document);
        }
        run_zoom_to_fit_screen();
        EXPECT_EQ(document.view.zoom_index, c.zoom_index);
        const Rect frame = window_frame(document.window), desktop = mtb_get_desktop_region().bounds;
        Rect inside;
        // A frame that equals its own intersection with the desktop lies wholly inside it.
        mtb_intersect_rect(frame, desktop, inside);
        EXPECT_EQ(inside, frame);
        EXPECT_TRUE(close_document());
    }
}
