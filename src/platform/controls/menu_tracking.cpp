/*
 * Runs an event loop of its own from the opening of a menu until a row is taken or the menus are
 * dismissed. The entry functions at the end fill a `Tracking`, open the first menu if there is one
 * and hand over to `track`, which passes events to the handlers and then lets `pass_time` scroll
 * or open submenus while the pointer rests. The handlers work on the stack `open`: the pointer
 * acts on the level beneath it, keys act on the last one. A handler ends the loop by setting
 * `done`; unless `answer` was called, the choice is still the initial one.
 */
#include "platform/base/time.h"
#include "platform/controls/menu_strips.h"
#include "platform/controls/menu_view.h"
#include "platform/windows/command_keys.h"
#include "platform/windows/input.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <utility>

// Follows pointer and keyboard through open menus. A drag chooses where it is released; a
// click leaves the menu open for the next one.

namespace canvora {

namespace {

// State of one run. `titles` is only a view, so the titles must outlive the run; `highlight` stays
// empty for popups.
struct Tracking {
    std::vector<OpenMenu> open;         // each the submenu of the one before
    std::span<const StripTitle> titles; // of the bar or a strip; none for popups
    std::function<void(const Menu*)> highlight;
    Menu* title = nullptr;              // the open one
    bool held = false;                  // the button
    bool opening = false;               // by the press that opened the menu
    bool title_was_open = false;        // when the button went down
    bool pointing = false;              // the pointer chose last, not the keyboard
    Point pointer;
    Point press;
    uint32_t rest_tick = 0;             // the pointer came to the row that it is on
    bool done = false;
    MenuChoice choice;
};

constexpr uint32_t submenu_delay = 12;      // ticks. A pointer on its way into a submenu may cross other rows

bool has_submenu(const OpenMenu& open, int item)
{
    return item && open.menu->items[size_t(item) - 1].submenu && mtb_is_menu_item_enabled(open.menu, item);
}

// Keeps the menus up to `level` and drops the deeper ones, last first. Clearing `submenu_item`
// lets `follow_submenu` open the same row again, since it returns early when that field equals the
// chosen row.
void close_submenus(Tracking& t, size_t level)
{
    while (t.open.size() > level + 1)
        t.open.pop_back();
    if (t.open.size() > level)
        t.open[level].submenu_item = 0;
}

// A menu that has no room below its strip lies over the titles.
Menu* title_at(const Tracking& t, Point pointer)
{
    if (std::ranges::any_of(t.open, [&](const OpenMenu& open) { return mtb_point_in_rect(pointer, open.place); }))
        return nullptr;
    for (const StripTitle& title : t.titles) {
        if (mtb_point_in_rect(pointer, title.place))
            return title.menu;
    }
    return nullptr;
}

// `title` must be null or one of `t.titles`, where its place is looked up. For the title that is
// already open nothing happens, so its chosen row and submenus survive while the pointer moves
// over it.
void open_title(Tracking& t, Menu* title)
{
    if (title == t.title)
        return;
    t.open.clear();
    t.title = title;
    t.highlight(title);
    if (title) {
        const Rect place = std::ranges::find(t.titles, title, &StripTitle::menu)->place;
        t.open.push_back(open_menu(title, place.bottom, place.left, 0));
    }
}

// Makes the submenu of the chosen row the open one, or none.
void follow_submenu(Tracking& t, size_t level)
{
    OpenMenu& parent = t.open[level];
    if (parent.submenu_item == parent.chosen)
        return;
    close_submenus(t, level);
    if (!has_submenu(parent, parent.chosen))
        return;
    const int16_t id = parent.menu->items[size_t(parent.chosen) - 1].submenu;
    Menu* menu = mtb_get_menu_handle(id);
    if (!menu)
        menu = mtb_get_menu(id);
    // A menu that is already open is not opened twice, so one that leads back to itself or to a
    // parent can't nest without end.
    const auto is_open = [&](const OpenMenu& open) { return open.menu == menu; };
    if (!menu || menu->items.empty() || std::ranges::any_of(t.open, is_open))
        return;
    parent.submenu_item = parent.chosen;
    const int top = item_rect(parent, parent.chosen).top;
    // The width decides the side below, before `open_menu` measures the menu itself.
    mtb_calc_menu_size(menu);
    const int right = parent.place.right - 4;
    const bool fits = right + menu->width + 3 <= screen_rect().right;
    // With a parent from 800 to 1000, a width of 200 and a screen ending at 1180, the right side
    // would need 996 + 200 + 3 = 1199. The submenu goes to 602 instead and ends at 805,
    // overlapping the parent's left edge.
    const int left = fits ? right : parent.place.left + 2 - menu->width;
    // Asking for row 1 at `top` puts the submenu's first row level with the parent's row. The
    // insertion may move the elements, so `parent` must not be used afterwards.
    t.open.push_back(open_menu(menu, top, left, 1));
}

// The topmost menu under the pointer, or the number of open ones.
size_t level_at(const Tracking& t, Point pointer)
{
    // Submenus overlap their parents, so the search starts with the last one opened.
    for (size_t level = t.open.size(); level-- > 0;) {
        if (mtb_point_in_rect(pointer, t.open[level].place))
            return level;
    }
    return t.open.size();
}

// Outside the menus only a title has an effect, apart from clearing the choice in the last menu;
// submenus stay open there.
void point_at(Tracking& t, Point pointer)
{
    t.pointer = pointer;
    t.pointing = true;
    const size_t level = level_at(t, pointer);
    if (level == t.open.size()) {
        if (Menu* title = title_at(t, pointer))
            open_title(t, title);
        else if (!t.open.empty())
            choose_item(t.open.back(), 0);
        return;
    }
    const int item = item_at(t.open[level], pointer);
    // Moves within the chosen row don't restart the rest, so a slightly shaking hand still gets
    // its submenu.
    if (item != t.open[level].chosen)
        t.rest_tick = mtb_tick_count();
    const bool selectable = item && mtb_is_menu_item_enabled(t.open[level].menu, item);
    choose_item(t.open[level], selectable ? item : 0);
    // On the way to a submenu the rows that led there stay highlighted.
    for (size_t above = 0; above < level; ++above)
        choose_item(t.open[above], t.open[above].submenu_item);
}

void answer(Tracking& t, size_t level, int item)
{
    t.choice = {t.open[level].menu->id, int16_t(item)};
    t.done = true;
}

// The row under the pointer was clicked or the button released over it.
void take_row(Tracking& t, Point pointer)
{
    const size_t level = level_at(t, pointer);
    if (level == t.open.size()) {
        t.done = true;
        return;
    }
    // `point_at` has just chosen this row, which is what `follow_submenu` goes by. A separator,
    // disabled row or scroll arrow does nothing and leaves the menu open.
    const int item = item_at(t.open[level], pointer);
    if (has_submenu(t.open[level], item))
        follow_submenu(t, level);
    else if (item && mtb_is_menu_item_enabled(t.open[level].menu, item))
        answer(t, level, item);
}

void button_down(Tracking& t, const Event& event)
{
    t.held = true;
    t.press = event.where;
    Menu* title = title_at(t, event.where);
    // Must be read before `point_at`, which may open this very title.
    t.title_was_open = title && title == t.title;
    point_at(t, event.where);
    t.done = !title && level_at(t, event.where) == t.open.size();
}

void button_up(Tracking& t, const Event& event)
{
    // A menu opened without the button can receive a release that belongs to no press seen here.
    if (!t.held)
        return;
    t.held = false;
    // Only the first release after opening counts as the opening one. If it stays within 3 units
    // of the press in both directions, the menu remains open, even when a popup has put a row
    // under the pointer.
    const bool opening = std::exchange(t.opening, false);
    point_at(t, event.where);
    const bool stayed = std::abs(event.where.h - t.press.h) < 4 && std::abs(event.where.v - t.press.v) < 4;
    if (title_at(t, event.where))
        t.done = t.title_was_open;
    else if (!opening || t.open.empty() || !stayed)     // a click only opens, however slow the hand is
        take_row(t, event.where);
}

// Returns false if no item can be chosen.
bool step_item(OpenMenu& open, int step)
{
    const int count = mtb_count_menu_items(open.menu);
    // Without a choice the search starts just outside the list: of 5 rows, a step of -1 goes from
    // 6 to 5. It wraps at the ends and comes back to the chosen row last.
    int item = open.chosen ? open.chosen : step > 0 ? 0 : count + 1;
    for (int i = 0; i < count; ++i) {
        item += step;
        item = item < 1 ? count : item > count ? 1 : item;
        if (mtb_is_menu_item_enabled(open.menu, item)) {
            choose_item(open, item);
            return true;
        }
    }
    return false;
}

void step_title(Tracking& t, int step)
{
    const auto place = std::ranges::find(t.titles, t.title, &StripTitle::menu);
    // Popups have no titles, so left and right end here.
    if (place == t.titles.end())
        return;
    const int count = int(t.titles.size());
    // Adding `count` keeps the remainder from going negative: from the first of 4 titles, -1 gives
    // (0 - 1 + 4) % 4 = 3, the last.
    open_title(t, t.titles[size_t((place - t.titles.begin() + step + count) % count)].menu);
    step_item(t.open[0], 1);
}

// If no submenu could be opened, the last menu is still the parent, whose row is chosen, and
// nothing changes.
void enter_submenu(Tracking& t)
{
    follow_submenu(t, t.open.size() - 1);
    if (t.open.back().chosen == 0)
        step_item(t.open.back(), 1);
}

void find_letter(OpenMenu& open, char32_t letter)
{
    const auto fold = [](char32_t c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; };
    const int count = mtb_count_menu_items(open.menu);
    for (int i = 1; i <= count; ++i) {
        // Starts behind the chosen row, so that repeating a letter walks through its matches. With
        // row 4 of 5 chosen the order is 5, 1, 2, 3, 4.
        const int item = (open.chosen + i - 1) % count + 1;
        const std::string& text = open.menu->items[size_t(item) - 1].text;
        if (mtb_is_menu_item_enabled(open.menu, item) && !text.empty() && fold(uint8_t(text[0])) == fold(letter)) {
            choose_item(open, item);
            return;
        }
    }
}

void press_key(Tracking& t, const Event& event)
{
    // Keeps `pass_time` from opening or closing submenus under a resting pointer while the keys
    // are in use.
    t.pointing = false;
    // Refers into `t.open`, so it is not to be used after a call that opens or closes menus.
    OpenMenu& last = t.open.back();
    switch (event_key_code(event)) {
    case key_down_arrow:
        step_item(last, 1);
        break;
    case key_up_arrow:
        step_item(last, -1);
        break;
    case key_right:
        if (has_submenu(last, last.chosen))
            enter_submenu(t);
        else if (t.open.size() == 1 || last.chosen || !step_item(last, 1))  // none is chosen where the pointer opened it
            step_title(t, 1);
        break;
    case key_left:
        if (t.open.size() > 1)
            close_submenus(t, t.open.size() - 2);
        else
            step_title(t, -1);
        break;
    case key_return: case key_enter: case key_space:
        if (has_submenu(last, last.chosen))
            enter_submenu(t);
        else if (last.chosen)
            answer(t, t.open.size() - 1, last.chosen);
        break;
    case key_escape:
        // Escape goes back one level at a time and ends the tracking only from the first menu.
        t.done = t.open.size() == 1;
        close_submenus(t, t.open.size() > 1 ? t.open.size() - 2 : 0);
        break;
    case key_option: case key_f10:
        t.done = true;
        break;
    default:
        find_letter(last, command_character(event));
    }
}

void roll_wheel(Tracking& t, const Event& event)
{
    const size_t level = level_at(t, event.where);
    // A wheel value of 120 scrolls 22 units, the height of a text row, toward the top.
    if (level < t.open.size())
        scroll_menu(t.open[level], -event.wheel_v * 22 / 120);
}

// What happens while the pointer rests. Returns the milliseconds until something may happen again.
int pass_time(Tracking& t, Point pointer)
{
    constexpr int long_rest = 60000, scroll_pause = 50;
    const size_t level = level_at(t, pointer);
    if (level == t.open.size())
        return long_rest;
    if (const int direction = scroll_direction(t.open[level], pointer)) {
        scroll_menu(t.open[level], direction * 11);
        return scroll_pause;
    }
    // A plain row keeps `submenu_item` at 0, so resting on it also gets past this test and closes
    // a submenu left open by another row.
    if (!t.pointing || t.open[level].submenu_item == t.open[level].chosen)
        return long_rest;
    const uint32_t rested = mtb_tick_count() - t.rest_tick;
    // After 5 ticks of rest, (12 - 5) * 17 = 119 milliseconds remain to wait.
    if (rested < submenu_delay)
        return int(submenu_delay - rested) * 17;
    follow_submenu(t, level);
    return long_rest;
}

// The desktop wants something of the program, which an open menu would hold up. Gaining
// the focus is no reason: the click that opens a menu often brings it.
bool is_interrupted(size_t handled)
{
    // Events that were already waiting when the tracking began are skipped, or they would close
    // the menu at once.
    return std::any_of(input.app_events.begin() + ptrdiff_t(handled), input.app_events.end(),
                       [](const host::Event& e) { return e.kind != host::Kind::focus || !e.active; });
}

MenuChoice track(Tracking& t)
{
    constexpr uint16_t mask = event_bit(mouse_down) | event_bit(mouse_up) | event_bit(key_down) | event_bit(auto_key) |
                              event_bit(wheel_event);
    const size_t waiting = input.app_events.size();
    // A pointer that merely rests where it was must not count as a move, or it would override a
    // row chosen by keyboard.
    t.pointer = pointer_position();
    Event event;
    int pause = 0;
    while (!t.done && !quit_requested && !is_interrupted(waiting)) {
        wait_for_input(mask, event, pause);
        switch (event.kind) {
        case mouse_down:
            button_down(t, event);
            break;
        case mouse_up:
            button_up(t, event);
            break;
        case key_down: case auto_key:
            if (!t.open.empty())
                press_key(t, event);
            break;
        case wheel_event:
            roll_wheel(t, event);
            break;
        default:
            if (event.where != t.pointer)
                point_at(t, event.where);
        }
        pause = pass_time(t, event.where);
    }
    // The menus and the highlight go before the screen is presented, so the caller's next work
    // doesn't run with a menu still showing.
    t.open.clear();
    if (t.highlight)
        t.highlight(nullptr);
    present_screen();
    return t.choice;
}

std::vector<StripTitle> bar_titles()
{
    std::vector<StripTitle> titles;
    for (Menu* menu : menu_bar_menus())
        titles.push_back({menu, menu_title_rect(menu)});
    return titles;
}

void highlight_in_bar(const Menu* menu) { mtb_highlight_menu(menu ? menu->id : 0); }

MenuChoice track_titles(std::span<const StripTitle> titles, Menu* first, Point press,
                        const std::function<void(const Menu*)>& highlight)
{
    Tracking t;
    t.titles = titles;
    t.highlight = highlight;
    // Called while the button is down, so the coming release belongs to `press`. `first` may be
    // null; then a title opens once the pointer reaches it.
    t.held = t.opening = true;
    t.press = press;
    open_title(t, first);
    return track(t);
}

}  // namespace

MenuChoice mtb_menu_select(Point global)
{
    before_menu_use();
    // Has to come before `menu_title_at`, which finds no title until the bar has been drawn once.
    mtb_draw_menu_bar();
    return track_titles(bar_titles(), menu_title_at(global), global, highlight_in_bar);
}

MenuChoice menu_strip_select(std::span<const StripTitle> titles, Point press,
                             const std::function<void(const Menu*)>& highlight)
{
    if (titles.empty())
        return {};
    before_menu_use();
    // Relies on the order from left to right. With titles at 10 to 60 and 70 to 120, a press at 65
    // opens the second, one at 5 the first and one at 200 the last.
    const auto pressed = std::ranges::find_if(titles, [&](const StripTitle& title) { return press.h < title.place.right; });
    return track_titles(titles, pressed == titles.end() ? titles.back().menu : pressed->menu, press, highlight);
}

MenuChoice menu_select_by_keyboard()
{
    if (menu_bar_menus().empty())
        return {};
    before_menu_use();
    mtb_draw_menu_bar();
    // Kept in a variable because `t.titles` only points to it.
    const std::vector<StripTitle> titles = bar_titles();
    Tracking t;
    t.titles = titles;
    t.highlight = highlight_in_bar;
    open_title(t, menu_bar_menus().front());
    step_item(t.open[0], 1);
    return track(t);
}

MenuChoice mtb_popup_menu_select(Menu* menu, int top, int left, int item)
{
    if (!menu || menu->items.empty())
        return {};
    Tracking t;
    // If the button is already up, no release is awaited and the next press makes the choice.
    t.held = t.opening = mtb_still_down();
    t.press = pointer_position();
    t.open.push_back(open_menu(menu, top, left, std::clamp(item, 0, mtb_count_menu_items(menu))));
    if (item > 0 && mtb_is_menu_item_enabled(menu, item))
        choose_item(t.open[0], item);
    return track(t);
}

}  // namespace canvora
