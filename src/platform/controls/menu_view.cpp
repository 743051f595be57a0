/*
 * Measures, places and draws menus and the menu bar, and finds what lies under a point.
 * `open_menu` sizes the menu, fits its frame to the screen, gives it a layer and draws it; later
 * changes of scroll or choice redraw the whole menu into that layer. Rows count from 1, with 0 for
 * none, and drawing and hit testing share the same row heights and scroll offset, so they must
 * change together. Drawing uses coordinates of the layer, while `item_rect` and the hit tests use
 * global ones. The bar has one layer of its own, kept between calls.
 */
#include "platform/controls/menu_view.h"

#include "platform/base/bytes.h"
#include "platform/controls/control_drawing.h"
#include "platform/controls/look.h"
#include "platform/windows/windows.h"

#include <algorithm>

namespace canvora {

static constexpr int row_height = 22, line_height = 9, padding = 4;
static constexpr int text_left = 24, text_right = 30, keys_right = 14, keys_gap = 24;
static constexpr int outline = 1, shadow = 2;   // left and top; right and bottom
static constexpr int arrow_height = 14;         // at the ends of a menu that scrolls

static int height_of(const MenuItem& item)
{
    return item.text == "-" ? line_height : row_height;
}

static std::string key_text(const MenuItem& item)
{
    std::string text = "Ctrl+";
    append_utf8(text, item.key >= 'a' && item.key <= 'z' ? item.key - 32 : item.key);
    return text;
}

// The size excludes outline and shadow. Two text rows around a separator give a height of 8 + 22 +
// 9 + 22 = 61. With text 100 wide and keys 40 wide, the width is 24 + 100 + (24 + 40 + 14) = 202.
void mtb_calc_menu_size(Menu* menu)
{
    const PortScope scope(nullptr);
    mtb_text_font(0);
    mtb_text_size(0);
    text_bold(false);
    int text = 0, right = text_right;
    menu->height = 2 * padding;
    for (const MenuItem& item : menu->items) {
        text = std::max(text, mtb_string_width(item.text));
        if (item.key)
            right = std::max(right, keys_gap + mtb_string_width(key_text(item)) + keys_right);
        menu->height += height_of(item);
    }
    menu->width = text_left + text + right;
}

// Of row `item` below the first one; the number of rows + 1 gives the end.
static int row_top(const Menu* menu, int item)
{
    int top = padding;
    for (int i = 0; i + 1 < item; ++i)
        top += height_of(menu->items[size_t(i)]);
    return top;
}

static int inner_height(const OpenMenu& open)
{
    return rect_height(open.place) - outline - shadow;
}

// Zero when all rows fit; the arrows and the scrolling depend on this.
static int most_scroll(const OpenMenu& open)
{
    return std::max(0, open.menu->height - inner_height(open));
}

OpenMenu open_menu(Menu* menu, int top, int left, int item)
{
    mtb_calc_menu_size(menu);
    const Rect screen = screen_rect();
    const int upper = look::menu_bar_height - 1;    // the outline may lie on the bar's last row
    // Even on a very low screen, two rows of room are assumed.
    const int room = std::max(row_height * 2, screen.bottom - upper - outline - shadow);
    const int height = std::min(menu->height, room);
    const int width = menu->width + outline + shadow;
    OpenMenu open;
    open.menu = menu;
    // Where the frame would start if row `item` lay exactly at `top`.
    const int wanted = top - outline - (item > 0 ? row_top(menu, item) : 0);
    // The inner maximum keeps the upper limit from falling below the lower one, which `std::clamp`
    // doesn't allow.
    const int first = std::clamp(wanted, upper, std::max(upper, screen.bottom - height - outline - shadow));
    left = std::clamp<int>(left, 0, std::max(0, screen.right - width));
    open.place = make_rect(first, left, first + height + outline + shadow, left + width);
    // Scrolling makes up for a frame pushed down by the bar. For row 8 of 40 text rows at 100 on a
    // screen 600 high, `wanted` is 100 - 1 - 158 = -59 and `first` is 19, so the scroll is 78 and
    // the row lands at 19 + 1 + 158 - 78 = 100.
    open.scroll = std::clamp(first - wanted, 0, most_scroll(open));
    open.layer = std::make_unique<ScreenLayer>(open.place);
    draw_menu(open);
    return open;
}

// A tick of the menu's own size, drawn from the row's top left.
static void draw_check(int top, int left, uint32_t rgb)
{
    const SmoothPoint points[] = {{left + 7.5f, top + 11.5f}, {left + 10.2f, top + 14.2f}, {left + 15.5f, top + 7.5f}};
    draw_smooth_line(points, 1.8f, rgb);
}

static void draw_row(const OpenMenu& open, int item, int top)
{
    const MenuItem& row = open.menu->items[size_t(item) - 1];
    const int left = outline, right = outline + open.menu->width;
    if (row.text == "-") {
        fill_rect(make_rect(top + 4, left, top + 5, right), look::rule);
        return;
    }
    const bool chosen = item == open.chosen;
    if (chosen)
        fill_rect(make_rect(top, left, top + row_height, right), look::ink);
    const uint32_t ink = chosen ? look::white : mtb_is_menu_item_enabled(open.menu, item) ? look::black : look::dim;
    draw_menu_text(row.text, left + text_left, top + 15, ink);
    if (row.checked)
        draw_check(top, left, ink);
    // A row with a submenu shows the arrow in place of its keys.
    if (row.submenu) {
        draw_arrow(Arrow::right, top + 7, right - 13, 7, ink);
    } else if (row.key) {
        const std::string keys = key_text(row);
        draw_menu_text(keys, right - keys_right - mtb_string_width(keys), top + 15, ink);
    }
}

// An arrow over the rows that can still be scrolled to.
static void draw_scroll_ends(const OpenMenu& open)
{
    const int right = outline + open.menu->width, middle = (outline + right) / 2;
    const int bottom = outline + inner_height(open);
    if (open.scroll > 0) {
        // Covers the rows underneath, so this has to be drawn after them.
        fill_rect(make_rect(outline, outline, outline + arrow_height, right), look::panel);
        draw_arrow(Arrow::up, outline + 5, middle - 3, 7, look::black);
    }
    if (open.scroll < most_scroll(open)) {
        fill_rect(make_rect(bottom - arrow_height, outline, bottom, right), look::panel);
        draw_arrow(Arrow::down, bottom - 9, middle - 3, 7, look::black);
    }
}

void draw_menu(const OpenMenu& open)
{
    const PortScope scope(open.layer.get());
    const Rect all = open.layer->port_rect;
    const Rect inside = make_rect(outline, outline, all.bottom - shadow, all.right - shadow);
    mtb_clip_rect(all);
    // Filling everything first leaves the outline and the wider shadow visible around `inside`.
    fill_rect(all, look::line);
    fill_rect(inside, look::panel);
    // Rows scrolled out of view are drawn as well; the clip keeps them off the frame.
    mtb_clip_rect(inside);
    int top = outline + padding - open.scroll;
    for (int item = 1; item <= mtb_count_menu_items(open.menu); ++item) {
        draw_row(open, item, top);
        top += height_of(open.menu->items[size_t(item) - 1]);
    }
    draw_scroll_ends(open);
}

// The result can lie outside the frame when the row is scrolled away, so `item_at` tests the frame
// and the arrows first.
Rect item_rect(const OpenMenu& open, int item)
{
    const int top = open.place.top + outline + row_top(open.menu, item) - open.scroll;
    return make_rect(top, open.place.left, top + height_of(open.menu->items[size_t(item) - 1]), open.place.right);
}

// An end counts as an arrow only while there is something to scroll to; otherwise its rows can be
// chosen as usual.
int scroll_direction(const OpenMenu& open, Point global)
{
    if (!mtb_point_in_rect(global, open.place))
        return 0;
    if (open.scroll > 0 && global.v < open.place.top + outline + arrow_height)
        return -1;
    return open.scroll < most_scroll(open) && global.v >= open.place.bottom - shadow - arrow_height ? 1 : 0;
}

int item_at(const OpenMenu& open, Point global)
{
    if (!mtb_point_in_rect(global, open.place) || scroll_direction(open, global))
        return 0;
    for (int item = 1; item <= mtb_count_menu_items(open.menu); ++item) {
        if (mtb_point_in_rect(global, item_rect(open, item)))
            return item;
    }
    return 0;
}

void scroll_menu(OpenMenu& open, int units)
{
    const int scroll = std::clamp(open.scroll + units, 0, most_scroll(open));
    if (scroll == open.scroll)
        return;
    open.scroll = scroll;
    draw_menu(open);
}

void choose_item(OpenMenu& open, int item)
{
    if (item == open.chosen)
        return;
    open.chosen = item;
    if (item) {
        const int top = row_top(open.menu, item), end = top + height_of(open.menu->items[size_t(item) - 1]);
        // The range of scroll values that keep the row clear of both arrows. For text row 30 and
        // an inner height of 578, `end` is 664 and `lowest` is 664 + 14 - 578 = 100, which puts
        // the row's lower edge at 564, right above the arrow. In a very low menu `lowest` can
        // exceed `highest`; then the upper edge wins.
        const int highest = top - arrow_height, lowest = end + arrow_height - inner_height(open);
        open.scroll = std::clamp(std::clamp(open.scroll, std::min(lowest, highest), highest), 0, most_scroll(open));
    }
    draw_menu(open);
}

// Created by the first drawing of the bar; until then `menu_title_at` finds nothing.
static ScreenLayer* bar = nullptr;
static int16_t highlighted_menu = 0;

static int title_width(const Menu* menu)
{
    const PortScope scope(nullptr);
    mtb_text_font(0);
    mtb_text_size(0);
    text_bold(false);
    // Leaves 9 units on either side of the text, matching the offset used in drawing.
    return mtb_string_width(menu->title) + 18;
}

// Adds up the widths of the titles before it, so it follows changes in the bar without stored
// positions. A menu that isn't in the bar gets an empty rectangle.
Rect menu_title_rect(const Menu* menu)
{
    int left = 6;
    for (const Menu* before : menu_bar_menus()) {
        const int width = title_width(before);
        if (before == menu)
            return make_rect(0, left, look::menu_bar_height, left + width);
        left += width;
    }
    return {};
}

Menu* menu_title_at(Point global)
{
    for (Menu* menu : menu_bar_menus()) {
        if (bar && mtb_point_in_rect(global, menu_title_rect(menu)))
            return menu;
    }
    return nullptr;
}

void mtb_draw_menu_bar()
{
    const Rect place = make_rect(0, 0, look::menu_bar_height, screen_rect().right);
    // A change of screen width needs a layer of the new size.
    if (bar && bar->place != place) {
        delete bar;
        bar = nullptr;
    }
    if (!bar)
        bar = new ScreenLayer(place);
    const PortScope scope(bar);
    const int last_row = place.bottom - 1;
    fill_rect(place, look::panel);
    for (const Menu* menu : menu_bar_menus()) {
        const Rect title = menu_title_rect(menu);
        const bool open = menu->id == highlighted_menu;
        if (open)
            fill_rect(title, look::ink);
        text_bold(menu == menu_bar_menus().front());    // the program's own
        draw_menu_text(menu->title, title.left + 9, 14, open ? look::white : menu->enabled ? look::black : look::dim);
    }
    // Drawn last, since the highlight fills its title down to this row.
    fill_rect(make_rect(last_row, 0, last_row + 1, place.right), look::line);
}

// Zero removes the highlight. The bar is redrawn only on a change, so repeated calls cost nothing.
void mtb_highlight_menu(int16_t id)
{
    if (id == highlighted_menu)
        return;
    highlighted_menu = id;
    mtb_draw_menu_bar();
}

}  // namespace canvora
