/*
 * Drives buttons, scroll bars and list boxes with scripted input and compares the part answered,
 * the new value and the pixels drawn. The mouse tests put a whole gesture into the event queue
 * first and then start the tracking, which finds the moves and the release waiting there. The list
 * tests call the key and click handlers directly, and the focus test compares copies of the
 * window's pixels.
 */
#include "platform/desktop.h"
#include "platform/controls/controls.h"

#include <gtest/gtest.h>

using namespace canvora;

namespace {

struct Controls : testing::Test {
    Desktop desk;
    // Declared after desk, because a window needs the screen that Desktop sets up; the destructor
    // of desk closes it again.
    Window* window = mtb_new_window({100, 100, 400, 500}, "", true, plain_box, nullptr, false, nullptr);
    Controls() { mtb_set_port(window); }

    // Positions are local.
    int track(int press_h, int press_v, int release_h, int release_v, void (*action)(Control*, int) = nullptr)
    {
        // The whole gesture is queued before tracking starts, since tracking keeps control until
        // the button is released. The 100 is the window's origin on the screen.
        desk.press(100 + press_h, 100 + press_v);
        desk.move(100 + release_h, 100 + release_v);
        desk.release(100 + release_h, 100 + release_v);
        Event down;
        mtb_get_next_event(event_bit(mouse_down), down);
        const Point at = {int16_t(press_v), int16_t(press_h)};
        Control* control = nullptr;
        // -1 tells "no control found" apart from 0, the answer for a release outside the pressed
        // part.
        const int part = mtb_find_control(at, window, control) ? mtb_track_control(control, at, action) : -1;
        desk.take_all();
        return part;
    }
};

}  // namespace

TEST_F(Controls, AnswerThePartOnlyWhenReleasedInside)
{
    Control* button = mtb_new_control(window, {10, 10, 34, 94}, "OK", true, 0, 0, 1, push_button_proc, nullptr);
    EXPECT_EQ(track(20, 20, 50, 25), in_button);
    EXPECT_EQ(track(20, 20, 200, 25), 0);
    EXPECT_EQ(button->highlight, 0);
    mtb_highlight_control(button, control_inactive);
    EXPECT_EQ(track(20, 20, 50, 25), -1) << "inactive ones aren't found";
}

TEST_F(Controls, ScrollBarsHaveFivePartsAndALiveThumb)
{
    // 200 long: boxes of 16, a thumb of 28, so 140 units of travel for 0 to 70.
    Control* bar = mtb_new_control(window, {50, 10, 66, 210}, "", true, 35, 0, 70, scroll_bar_proc, nullptr);
    const struct { int h; int part; } parts[] = {
        {12, in_up_button}, {30, in_page_up}, {100, in_thumb}, {150, in_page_down}, {205, in_down_button}};
    // Each value is worth 140 / 70 = 2 units, so 35 puts the thumb at 10 + 16 + 70 = 96 to 124,
    // and 100 hits it.
    for (const auto& [h, part] : parts) {
        Control* found = nullptr;
        EXPECT_EQ(mtb_find_control({58, int16_t(h)}, window, found), part) << "at " << h;
        EXPECT_EQ(found, bar);
    }
    // The release is already queued, so the action runs once: 35 becomes 36. The arrow part
    // changes nothing by itself.
    EXPECT_EQ(track(205, 58, 205, 58, [](Control* c, int part) {
        EXPECT_EQ(part, in_down_button);
        mtb_set_control_value(c, c->value + 1);
    }), in_down_button);
    EXPECT_EQ(bar->value, 36);
    // 20 units to the right are 10 values: 36 becomes 46.
    EXPECT_EQ(track(100, 58, 120, 58), in_thumb);
    EXPECT_EQ(bar->value, 46);
    EXPECT_EQ(track(120, 58, 2000, 58), 0) << "far away it goes back";
    EXPECT_EQ(bar->value, 46);
    set_control_range(bar, 0, 0);
    EXPECT_EQ(track(205, 58, 205, 58), -1) << "nothing to scroll";
}

TEST_F(Controls, ListsFollowTheKeyboardAndTheDoubleClick)
{
    ListBox list;
    list.owner = window;
    list.rect = {10, 10, 84, 150};      // four rows
    for (const char* row : {"Chalk", "Oil", "Ocker", "Pen", "Pencil", "Water"})
        list.rows.push_back(row);
    const auto key = [&](char32_t c) {
        Event event;
        event.kind = key_down;
        event.character = c;
        return list_key(event, list);
    };
    EXPECT_TRUE(key(char_end));
    EXPECT_EQ(list.selected, 5) << "also when no row was selected";
    list.selected = -1;
    // Four rows are visible, so End on row 5 scrolls to row 2, and Page Up goes from 5 to 5 - 4 =
    // 1, scrolling just far enough to show it. The clock stands still between 'p' and 'e', so they
    // join to "pe" and stay on Pen; no row begins with an e alone.
    const struct { char32_t key; int selected, top; } steps[] = {
        {char_down, 0, 0}, {char_up, 0, 0}, {char_end, 5, 2}, {char_page_up, 1, 1}, {'p', 3, 1}, {'e', 3, 1}, {char_home, 0, 0}};
    for (const auto& step : steps) {
        EXPECT_TRUE(key(step.key));
        EXPECT_EQ(list.selected, step.selected);
        EXPECT_EQ(list.top_row, step.top);
    }
    // Points are given as v, h. With the clock standing still, two clicks on a row make a double
    // click.
    EXPECT_FALSE(mtb_list_click({20, 20}, 0, list));
    EXPECT_TRUE(mtb_list_click({20, 20}, 0, list));
    EXPECT_FALSE(mtb_list_click({20, 20}, 0, list)) << "a third click begins anew";
    EXPECT_FALSE(mtb_list_click({40, 20}, 0, list)) << "another row";
    EXPECT_EQ(list.selected, 1);

    list.columns = 2;       // cells, two to a line
    list.selected = 0;
    key(char_down);
    EXPECT_EQ(list.selected, 2);
    key(char_right);
    EXPECT_EQ(list.selected, 3);
    // h 100 lies in the right half of 10 to 150, so this is the second cell of the first line.
    mtb_list_click({20, 100}, 0, list);
    EXPECT_EQ(list.selected, 1);
}

TEST_F(Controls, FocusLeavesNoTraces)
{
    // On a gray ground, a focus ring that was wiped away with white would show up as a difference.
    window->back = 0xCCCCCC;
    mtb_erase_rect(window->port_rect);
    const auto picture = [&] {
        return std::vector<uint8_t>(window->content.pixels,
                                    window->content.pixels + size_t(window->content.row_bytes) * 300);
    };
    for (const int16_t proc : {push_button_proc, check_box_proc, radio_button_proc, popup_proc}) {
        Control* control = mtb_new_control(window, {20, 20, 44, 120}, "Title", true, 1, 0, 1, proc, nullptr);
        const std::vector<uint8_t> before = picture();
        set_control_focus(control, true);
        EXPECT_NE(picture(), before) << proc;
        set_control_focus(control, false);
        EXPECT_EQ(picture(), before) << proc;
        // Pressing and releasing redraws the control over itself, which must give the same pixels
        // as drawing it once.
        mtb_highlight_control(control, in_button);
        mtb_highlight_control(control, 0);
        EXPECT_EQ(picture(), before) << "drawn twice: " << proc;
        mtb_dispose_control(control);
    }
}
