/*
 * Shows rows of text or a grid of cells, scrolls them and selects by mouse, arrow keys or typed
 * letters. The state lives in the ListBox: top_row counts lines, while `selected` counts cells,
 * and the two differ by the factor `columns`, which must be at least 1. Selection goes through
 * select_row, which scrolls the row into view and redraws. The scroll bar is a temporary Control;
 * during a click it points back to the list through ref_value, and scroll_by_part copies its value
 * into top_row.
 */
#include "platform/base/bytes.h"
#include "platform/base/time.h"
#include "platform/controls/control_drawing.h"
#include "platform/controls/look.h"
#include "platform/controls/text_lines.h"
#include "platform/files/name_order.h"

#include <algorithm>
#include <utility>

namespace canvora {

static int line_count(const ListBox& list)
{
    // Rounds up, so that a partly filled last line counts: 7 cells in 3 columns make 3 lines.
    return (int(list.rows.size()) + list.columns - 1) / list.columns;
}

static int visible_lines(const ListBox& list)
{
    // Counts whole lines inside the frame: a height of 100 and rows of 18 give 98 / 18 = 5. At
    // least 1, because the clamping in scroll_list_to_selection needs its lower bound not to pass
    // the upper one.
    return std::max(1, (rect_height(list.rect) - 2) / list.row_height);
}

static int last_top_row(const ListBox& list) { return std::max(0, line_count(list) - visible_lines(list)); }

static Rect inside_of(const ListBox& list)
{
    const Rect& r = list.rect;
    return make_rect(r.top + 1, r.left + 1, r.bottom - 1, r.right - look::scroll_bar_width);
}

// The bar is made when it is needed; the list's top row is its value.
static Control scroll_bar_of(const ListBox& list)
{
    Control bar;
    bar.owner = list.owner;
    bar.rect = list.rect;
    bar.rect.left = int16_t(list.rect.right - look::scroll_bar_width);
    bar.proc = scroll_bar_proc;
    bar.max = last_top_row(list);
    // top_row may lie past the end after rows were removed; the clamp corrects the bar, not the
    // list.
    bar.value = std::clamp(list.top_row, 0, bar.max);
    bar.highlight = list.enabled ? 0 : control_inactive;
    return bar;
}

Rect list_row_rect(const ListBox& list, int row)
{
    const Rect inside = inside_of(list);
    const int width = rect_width(inside) / list.columns;
    const int top = inside.top + (row / list.columns - list.top_row) * list.row_height;
    const int left = inside.left + row % list.columns * width;
    return make_rect(top, left, top + list.row_height, list.columns == 1 ? inside.right : left + width);
}

static void draw_rows(const ListBox& list)
{
    const Rect inside = inside_of(list);
    fill_rect(inside, list.enabled ? look::field : look::panel);

    Region old_clip, clip;
    mtb_get_clip(old_clip);
    mtb_rect_region(clip, inside);
    // Cuts off the last line where it fits only in part, without drawing outside the clip that the
    // caller had. StyleScope doesn't cover the clip, so the loop must reach the mtb_set_clip after
    // it.
    mtb_intersect_region(clip, old_clip, clip);
    mtb_set_clip(clip);
    const int first = list.top_row * list.columns;
    for (int row = first; row < int(list.rows.size()); ++row) {
        const Rect cell = list_row_rect(list, row);
        if (cell.top >= inside.bottom)
            break;
        const bool selected = row == list.selected;
        if (list.draw_row) {
            list.draw_row(list, row, cell, selected);
            continue;
        }
        const bool inked = selected && list.enabled;
        if (inked)
            fill_rect(cell, look::ink);
        const uint32_t text = !list.enabled ? look::dim : inked ? look::white : look::black;
        draw_menu_text(shorten_text(list.rows[size_t(row)], rect_width(cell) - 8), cell.left + 6,
                       cell.top + (list.row_height - text_line_height) / 2 + text_baseline, text);
    }
    mtb_set_clip(old_clip);
}

void draw_list(const ListBox& list)
{
    StyleScope style;
    mtb_text_font(0);
    mtb_text_size(0);
    text_bold(false);
    // Fills the whole rectangle, so it has to come before the rows and the bar.
    draw_field_frame(list.rect, list.enabled);
    draw_rows(list);
    draw_scroll_bar(scroll_bar_of(list));
    if (list.focused)
        draw_focus_frame(list.rect);
}

static void redraw(const ListBox& list)
{
    if (!list.owner)
        return;
    PortScope port(list.owner);
    draw_list(list);
}

static bool select_row(ListBox& list, int row)
{
    if (row < 0 || row >= int(list.rows.size()))
        return false;
    const int old_row = list.selected, old_top = list.top_row;
    list.selected = row;
    scroll_list_to_selection(list);
    // When the list has scrolled, scroll_list_to_selection has redrawn it already; this avoids a
    // second drawing.
    if (list.selected != old_row && list.top_row == old_top)
        redraw(list);
    return true;
}

void scroll_list_to_selection(ListBox& list)
{
    const int old_top = list.top_row;
    if (list.selected >= 0) {
        const int line = list.selected / list.columns;
        list.top_row = std::clamp(list.top_row, line - visible_lines(list) + 1, line);
    }
    list.top_row = std::clamp(list.top_row, 0, last_top_row(list));
    if (list.top_row != old_top)
        redraw(list);
}

void scroll_list(ListBox& list, int lines)
{
    const int old_top = std::exchange(list.top_row, std::clamp(list.top_row + lines, 0, last_top_row(list)));
    if (list.top_row != old_top)
        redraw(list);
}

static void scroll_by_part(Control* bar, int part)
{
    ListBox& list = *static_cast<ListBox*>(bar->ref_value);
    // A page leaves one line of the old view in sight: 5 visible lines move by 4.
    const int page = std::max(1, visible_lines(list) - 1);
    const int step = part == in_up_button ? -1 : part == in_down_button ? 1 : part == in_page_up ? -page
                   : part == in_page_down ? page : 0;
    // For the thumb the step is 0, as the tracking has already changed the bar's value.
    if (step)
        mtb_set_control_value(bar, bar->value + step);
    if (list.top_row == bar->value)
        return;
    list.top_row = bar->value;
    StyleScope style;
    mtb_text_font(0);
    mtb_text_size(0);
    // The bar draws itself when its value changes, so the rows are enough. This draws in the
    // current port and doesn't switch to the owner's as redraw does.
    draw_rows(list);
}

bool mtb_list_click(Point local, uint16_t, ListBox& list)
{
    list.double_clicked = false;
    if (!list.enabled || !mtb_point_in_rect(local, list.rect))
        return false;
    if (local.h >= list.rect.right - look::scroll_bar_width) {
        Control bar = scroll_bar_of(list);
        bar.ref_value = &list;
        track_scroll_bar(bar, local, scroll_by_part, true);
        return false;
    }
    const Rect inside = inside_of(list);
    const int line = list.top_row + (local.v - inside.top) / list.row_height;
    const int column = (local.h - inside.left) / std::max(1, rect_width(inside) / list.columns);
    const int row = line * list.columns + column;
    if (local.v < inside.top || column >= list.columns || row >= int(list.rows.size())) {
        list.click_tick = 0;
        return false;
    }
    const uint32_t now = mtb_tick_count();
    // Compared before select_row changes the selection. A click_tick of 0 means that no first
    // click is waiting, so a real tick 0 is stored as 1, and a double click resets it so that a
    // third click starts anew.
    list.double_clicked = row == list.selected && list.click_tick != 0
                       && now - list.click_tick <= mtb_get_double_click_time();
    list.click_tick = list.double_clicked ? 0 : std::max(now, 1u);
    select_row(list, row);
    return list.double_clicked;
}

static bool type_letter(ListBox& list, char32_t letter)
{
    if (letter < ' ' || letter == char_delete)
        return false;
    constexpr uint32_t pause = 60;      // ticks after which a new word begins
    const uint32_t now = mtb_tick_count();
    if (now - list.typed_tick > pause)
        list.typed.clear();
    // "s" and "e" typed within 60 ticks look for "se", after a longer pause for "e" alone. Letters
    // that match no row stay in `typed` and still count as handled.
    list.typed_tick = now;
    append_utf8(list.typed, letter);
    const std::string wanted = folded_name(list.typed);
    const auto starts = [&](const std::string& row) { return folded_name(row).starts_with(wanted); };
    const auto found = std::find_if(list.rows.begin(), list.rows.end(), starts);
    if (found != list.rows.end())
        select_row(list, int(found - list.rows.begin()));
    return true;
}

bool list_key(const Event& event, ListBox& list)
{
    const int last = int(list.rows.size()) - 1;
    if (!list.enabled || last < 0 || event.modifiers & (command_key | control_key))
        return false;
    const int page = visible_lines(list) * list.columns, now = list.selected;
    // Without a selection the keys that use this go to row 0; End goes straight to the last row.
    const auto go = [&](int row) { return select_row(list, now < 0 ? 0 : std::clamp(row, 0, last)); };
    switch (event_character(event)) {
    // Stays put when there is no cell a line above, where clamping would jump sideways to cell 0.
    case char_up: return go(now - list.columns < 0 ? now : now - list.columns);
    case char_down: return go(now + list.columns > last ? now : now + list.columns);
    // Returns false with one column, so the caller may use the key otherwise.
    case char_left: return list.columns > 1 && go(now - 1);
    case char_right: return list.columns > 1 && go(now + 1);
    case char_home: return go(0);
    case char_end: return select_row(list, last);
    case char_page_up: return go(now - page);
    case char_page_down: return go(now + page);
    default: return type_letter(list, event_character(event));
    }
}

}  // namespace canvora
