/*
 * Feeds presses, keys and wheel turns to the program and checks what menus, dialogs, palettes and
 * a progress display make of them. Most input goes through Desktop, where it waits until the code
 * under test asks for events; a gesture that one call has to follow to its end is therefore put in
 * before that call. Other tests hand an Event straight to mtb_dialog_event. Desktop::ms is the
 * clock that press_slowly moves on.
 */
#include "support/whole_program.h"

#include "foundation/dialogs/messages.h"
#include "palettes/kit/palette.h"
#include "palettes/windows/typed_entry.h"
#include "platform/controls/look.h"
#include "platform/controls/menus.h"
#include "platform/dialogs/dialog_focus.h"

// What hands do to menus, dialogs, fields and windows, at the pace of a slow one: half a second
// for each press.

using namespace canvora;

namespace {

struct Gestures : WholeProgram {
    static void press_slowly(double h, double v)
    {
        // The clock moves after the press and again after the release, so two clicks in a row
        // begin a full second apart.
        Desktop::press(h, v);
        Desktop::ms += 500;
        Desktop::release(h, v);
        Desktop::ms += 500;
    }
};

}  // namespace

TEST_F(Gestures, ASlowClickOnlyOpensAMenu)
{
    Menu* menu = mtb_new_menu(999, "");
    for (const char* name : {"Normal", "Multiply", "Screen", "Luminosity"})
        append_menu_item(menu, {.text = name});
    const struct { const char* what; int h, v, row_top, item; } popups[] = {
        {"in the middle of the screen", 700, 500, 490, 1},
        {"at its lower edge, where the menu is pushed under the pointer", 700, 990, 980, 1},
    };
    for (const auto& popup : popups) {
        SCOPED_TRACE(popup.what);
        // Both clicks are waiting before the menu opens. The release of the first comes half a
        // second later over an item, which must not choose it; the second click then closes the
        // menu. In the first case the row begins at 490 and the pointer is at 500, so it lies on
        // the item from the start.
        press_slowly(popup.h, popup.v);
        press_slowly(10, 300);          // outside: nothing is chosen
        Event event;
        ASSERT_TRUE(mtb_get_next_event(event_bit(mouse_down), event));
        EXPECT_EQ(mtb_popup_menu_select(menu, popup.row_top, popup.h - 10, popup.item), MenuChoice{});
        Desktop::take_all();
    }
}

TEST_F(Gestures, WhatIsDoneDuringLongWorkIsForgotten)
{
    new_document(100, 60);
    const Point origin = current_picture->window->origin;
    const struct { const char* what; std::function<void()> act; size_t left; bool cancels; } cases[] = {
        {"a drag over the picture", [&] { press_slowly(origin.h + 20, origin.v + 20); }, 0, false},
        {"a letter", [] { Desktop::key(0x05, 'g'); }, 0, false},
        {"Escape", [] { Desktop::key(key_escape, char_escape); }, 0, true},
        {"Ctrl and period", [] { Desktop::key(0, '.', host::control); }, 0, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        begin_progress_ex("Work", false);
        c.act();
        // Escape and Ctrl with period count as a wish to stop, while a click or a plain letter
        // does not; none of the four may be left in the queue after end_progress.
        EXPECT_EQ(update_progress(100), c.cancels);
        end_progress();
        EXPECT_EQ(mtb_get_event_queue().size(), c.left);
        // Otherwise the next case would begin with the cancellation of this one.
        user_abort = false;
    }

    Desktop::press(origin.h + 20, origin.v + 20);
    Event event;
    // Takes the press out of the queue before the work begins, so the release that comes during
    // the work belongs to a drag already under way and has to survive end_progress.
    mtb_get_next_event(event_bit(mouse_down), event);
    begin_progress_ex("Work", false);
    Desktop::release(origin.h + 30, origin.v + 20);
    end_progress();
    EXPECT_TRUE(mtb_get_next_event(event_bit(mouse_up), event)) << "a drag that began before must end";
}

TEST_F(Gestures, EditingKeysGoToTheNumberThatIsTyped)
{
    new_document(100, 60);
    drag({{20, 30}, {80, 30}});
    const uint32_t painted = pixel(50, 30);
    ASSERT_NE(painted, 0xFFFFFFu);
    PaletteRecord& controls = *find_palette(controls_palette);
    const auto slider = std::ranges::find_if(controls.current_state->objects,
                                             [](const auto& control) { return control->kind == ControlKind::slider; });
    ASSERT_NE(slider, controls.current_state->objects.end());
    // While the entry is open, Ctrl+Z and Ctrl+A belong to its text: the stroke stays and nothing
    // in the picture gets selected. After Escape has closed it, the same Ctrl+Z undoes the stroke
    // and the pixel is white again.
    start_slider_entry(**slider, Event());
    constexpr uint8_t key_z = 0x06, key_a = 0x00;
    key(key_z, 'z', host::control);
    EXPECT_EQ(pixel(50, 30), painted);
    key(key_a, 'a', host::control);
    EXPECT_FALSE(is_enabled("Deselect")) << "the picture isn't selected";
    key(key_escape, char_escape);
    key(key_z, 'z', host::control);
    EXPECT_EQ(pixel(50, 30), 0xFFFFFFu);
}

TEST_F(Gestures, TheWheelScrollsAListInADialog)
{
    constexpr int16_t open_dialog_id = 1600;
    constexpr int files = 5;
    Dialog* dialog = mtb_new_dialog_from_resource(open_dialog_id, nullptr);
    ListBox& list = *dialog_item(dialog, files).list;
    list.rows.resize(10000);
    mtb_show_window(dialog);
    Event wheel;
    wheel.kind = wheel_event;
    wheel.where = {int16_t(dialog->origin.v + list.rect.top + 20), int16_t(dialog->origin.h + list.rect.left + 20)};
    Dialog* hit = nullptr;
    int item = 0;
    // Two turns down and one up have to leave row 3 at the top. The turn of 600 is five times 120,
    // more than the rows left above, and must stop at row 0. For the turns down, the second check
    // alone says something, because the first compares top_row with itself.
    for (const int turn : {-120, -120, 120, 600}) {
        wheel.wheel_v = int16_t(turn);
        mtb_dialog_event(wheel, hit, item);
        EXPECT_EQ(list.top_row, turn == 600 ? 0 : turn == 120 ? 3 : list.top_row);
        EXPECT_TRUE(turn > 0 || list.top_row > 0);
    }
    mtb_dispose_dialog(dialog);
}

TEST_F(Gestures, APaletteStaysBelowTheMenuBar)
{
    Window* tools = find_palette(tools_palette)->window;
    // One row above the contents is the lowest row of the title bar, where the window can be
    // grabbed. The release at 0 would pull the frame over the menu bar if nothing held it.
    const int h = tools->origin.h + 30, lowest_row = tools->origin.v - 1;
    Desktop::press(h, lowest_row);
    Desktop::move(h, 100);
    Desktop::release(h, 0);
    handle_events();
    EXPECT_EQ(window_frame(tools).top, look::menu_bar_height);
}

TEST_F(Gestures, TabGoesInTheOrderOfTheScreen)
{
    const struct { const char* what; int16_t dialog; std::vector<int> order; } cases[] = {
        {"Grid Options: fields, then popups, a check box and the buttons", 102, {5, 6, 3, 7, 8, 9, 12, 2, 1, 4}},
        {"Color Overlay has no fields", 17, {6, 7, 2, 1, 6}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Dialog* dialog = mtb_new_dialog_from_resource(c.dialog, nullptr);
        std::vector<int> order;
        for (size_t i = 0; i < c.order.size(); ++i) {
            move_dialog_focus(dialog, 1);
            // Fields are counted from 0 and items from 1, hence the 1 added. Without an active
            // field, edit_field is negative and focus_item has the number. The second list ends
            // with its first item, 6, to show that Tab starts over.
            order.push_back(dialog->edit_field >= 0 ? dialog->edit_field + 1 : dialog->focus_item);
        }
        EXPECT_EQ(order, c.order);
        mtb_dispose_dialog(dialog);
    }
}

TEST_F(Gestures, AFieldTakesAsMuchAsItMayHold)
{
    constexpr int16_t save_dialog_id = 1601;
    constexpr int name = 8;
    Dialog* dialog = mtb_new_dialog_from_resource(save_dialog_id, nullptr);
    select_dialog_text(dialog, name);
    dialog_item(dialog, name).max_bytes = 300;
    // 255 is the most that a length of one byte can express. The field may hold 300, so the letter
    // typed at the end has to make it 256.
    mtb_set_dialog_item_text(dialog, name, std::string(255, 'x'));
    mtb_show_window(dialog);
    Event key;
    key.kind = key_down;
    key.character = 'y';
    Dialog* hit = nullptr;
    int item = 0;
    mtb_text_edit_set_select(255, 255, *dialog->edit);
    mtb_dialog_event(key, hit, item);
    EXPECT_EQ(mtb_get_dialog_item_text(dialog, name).size(), 256u);
    mtb_dispose_dialog(dialog);
}
