/*
 * Runs the menu bar, submenus, popups and title strips on queued input and checks which menu id
 * and item number come out. Selecting blocks until a choice is made or the menu closes, so each
 * test queues the clicks or keys first. For the mouse, the opening mouse_down is taken out of the
 * queue and its position handed to the call, while the rest stays for the menu to read. An empty
 * MenuChoice means nothing was chosen; items count from 1.
 */
#include "platform/desktop.h"
#include "platform/controls/menu_strips.h"
#include "platform/controls/menus.h"
#include "platform/windows/windows.h"

#include <gtest/gtest.h>

using namespace canvora;

namespace {

// File: New ^N, -, Save (off), More > (Web, Print ^P). Edit: 60 items.
struct Menus : testing::Test {
    Desktop desk;
    Menu* file = mtb_new_menu(500, "File");
    Menu* edit = mtb_new_menu(501, "Edit");
    Menu* more = mtb_new_menu(502, "More");

    Menus()
    {
        file->items = {{.text = "New", .key = 'N'}, {.text = "-"}, {.text = "Save", .key = 'S', .enabled = false},
                       {.text = "More", .submenu = 502}};
        more->items = {{.text = "Web"}, {.text = "Print", .key = 'P'}};
        for (int i = 1; i <= 60; ++i)
            edit->items.push_back({.text = "Item " + std::to_string(i)});
        // 0 appends the menu to the bar; -1 registers it without a title there, so that the item
        // with submenu 502 can find it.
        mtb_insert_menu(file, 0);
        mtb_insert_menu(edit, 0);
        mtb_insert_menu(more, -1);
        mtb_draw_menu_bar();
    }
    ~Menus() override
    {
        for (Menu* menu : {file, edit, more})
            mtb_dispose_menu(menu);
    }
};

}  // namespace

TEST_F(Menus, AnswerADragAndAClick)
{
    // Rows of the File menu: New at 24, line at 46, Save at 55, More at 77.
    const struct { const char* what; std::vector<std::pair<int, int>> releases; MenuChoice choice; } cases[] = {
        {"dragged to New", {{20, 35}}, {500, 1}},
        {"dragged to a line", {{20, 50}, {600, 500}}, {}},
        {"dragged outside", {{600, 500}}, {}},
        {"clicked, then New", {{20, 10}, {20, 35}}, {500, 1}},
        {"clicked, then Save, which is off, then outside", {{20, 10}, {20, 65}, {600, 500}}, {}},
        {"clicked twice", {{20, 10}, {20, 10}}, {}},
        {"clicked, then More, then Print", {{20, 10}, {20, 85}, {170, 110}}, {502, 2}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        bool first = true;
        // This press belongs to the first release. Later releases get a press of their own, which
        // makes them clicks in a menu that stayed open.
        desk.press(20, 10);
        for (const auto& [h, v] : c.releases) {
            if (!first)
                desk.press(h, v);
            desk.release(h, v);
            first = false;
        }
        Event event;
        // The mask takes out the opening press and leaves the other events for the menu's own
        // loop.
        mtb_get_next_event(event_bit(mouse_down), event);
        EXPECT_EQ(mtb_menu_select(event.where), c.choice);
        desk.take_all();
    }
}

TEST_F(Menus, AnItemThatCoversItsTitleCanBeClicked)
{
    const int bottom = screen_rect().bottom;
    // The title ends 4 above the screen's bottom, so there is no room below it for two rows of 22
    // and the menu has to lie over it. The second click then hits Print, and must not count as a
    // second click on the title, which would close the menu.
    const StripTitle titles[] = {{more, make_rect(bottom - 24, 100, bottom - 4, 160)}};
    Event event;
    desk.click(120, bottom - 16);
    mtb_get_next_event(event_bit(mouse_down), event);
    desk.click(130, bottom - 16);
    EXPECT_EQ(menu_strip_select(titles, event.where, [](const Menu*) {}), (MenuChoice{502, 2}));
}

TEST_F(Menus, FollowTheKeyboard)
{
    // A menu opened by keyboard starts on its first item. In the second case Down goes from New
    // past the line and Save to More, Right enters the submenu on Web, Down reaches Print and
    // Return answers 502, 2.
    const struct { const char* what; std::vector<uint16_t> keys; MenuChoice choice; } cases[] = {
        {"first", {key_return}, {500, 1}},
        {"down passes lines and what is off", {key_down_arrow, key_right, key_down_arrow, key_return}, {502, 2}},
        {"up goes round", {key_up_arrow, key_return, key_return}, {502, 1}},
        {"the next menu, from its end", {key_right, key_up_arrow, key_return}, {501, 60}},
        {"Escape leaves one level, then all", {key_up_arrow, key_right, key_escape, key_escape}, {}},
        {"Option again", {key_option}, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        for (uint16_t key : c.keys)
            desk.key(key);
        EXPECT_EQ(menu_select_by_keyboard(), c.choice);
        // Keys left in the queue would reach the program after the menu has closed.
        EXPECT_TRUE(mtb_get_event_queue().empty());
    }
    desk.key(0x2E, 'm');
    desk.key(key_right);
    desk.key(0x23, 'p');
    desk.key(key_enter);
    EXPECT_EQ(menu_select_by_keyboard(), (MenuChoice{502, 2})) << "letters find items";

    // Item 0 stands for the whole menu. Up goes round to More, and the two Rights lead past its
    // submenu to the first item of Edit.
    mtb_disable_menu_item(more, 0);
    for (const uint16_t key : {key_up_arrow, key_right, key_right, key_return})
        desk.key(key);
    EXPECT_EQ(menu_select_by_keyboard(), (MenuChoice{501, 1})) << "a submenu without choice is no dead end";
}

TEST_F(Menus, CommandKeysFindWhatIsOn)
{
    EXPECT_EQ(mtb_menu_key('n'), (MenuChoice{500, 1}));
    EXPECT_EQ(mtb_menu_key('P'), (MenuChoice{502, 2}));
    EXPECT_EQ(mtb_menu_key('s'), MenuChoice{});
    EXPECT_EQ(mtb_menu_key('x'), MenuChoice{});
    mtb_disable_menu_item(file, 0);
    EXPECT_EQ(mtb_menu_key('n'), MenuChoice{});
    mtb_delete_menu(502);
    EXPECT_EQ(mtb_menu_key('p'), MenuChoice{});
}

TEST_F(Menus, APopupOpensOnItsItemAndScrolls)
{
    Event event;
    desk.click(300, 300);
    mtb_get_next_event(event_bit(mouse_down), event);
    // Item 40 opens with its top at 290, so the second click at the same place chooses it.
    desk.click(300, 300);
    EXPECT_EQ(mtb_popup_menu_select(edit, 290, 290, 40), (MenuChoice{501, 40}));
    desk.take_all();

    host::Event wheel = desk.input(host::Kind::wheel, 300, 300);
    // Large enough to scroll from item 40 back to the start, which brings Item 1 under the click
    // at 30.
    wheel.wheel_y = 100;
    host::inject(wheel);
    desk.click(300, 30);
    EXPECT_EQ(mtb_popup_menu_select(edit, 290, 290, 40), (MenuChoice{501, 1}));
}

TEST_F(Menus, StayOpenWhenTheirClickBringsTheFocus)
{
    host::Event focus = desk.input(host::Kind::focus);
    // The focus event comes between the click that opens the menu and the one on New. Gaining the
    // focus leaves the menu open; losing it closes the menu without a choice, and take_all then
    // drops the unread click.
    for (bool gained : {true, false}) {
        desk.click(20, 10);
        Event event;
        mtb_get_next_event(event_bit(mouse_down), event);
        focus.active = gained;
        host::inject(focus);
        desk.click(20, 35);
        EXPECT_EQ(mtb_menu_select(event.where), (gained ? MenuChoice{500, 1} : MenuChoice{})) << gained;
        desk.take_all();
    }
}

TEST_F(Menus, EndWithTheProgram)
{
    // No input is queued, so without a look at this flag both calls would wait for ever. Desktop
    // resets it afterwards.
    quit_requested = true;
    EXPECT_EQ(mtb_menu_select({10, 20}), MenuChoice{});
    EXPECT_EQ(mtb_popup_menu_select(edit, 290, 290, 40), MenuChoice{});
}
