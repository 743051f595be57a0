/*
 * Gives palette lists their scrolling, click tests and row drawing. The scroll position stays with
 * each list's owner and is reached through its ListProcs: `scroll` reports it, `scroll_to` changes
 * it. Both the scroll bar and the wheel limit a new position to the rows there are, then announce
 * a redraw for the list's binding.
 */
#include "palettes/controls/list_rows.h"

#include "foundation/sliders/palette_font.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/control_procs.h"
#include "platform/controls/controls.h"
#include "platform/controls/look.h"
#include "platform/controls/text_lines.h"
#include "platform/drawing/drawing.h"
#include "shell/commands/announcements.h"

#include <algorithm>

namespace canvora {

ListScroll scroll_of_list(std::string_view binding, int rows, int first_row)
{
    // Only whole rows count as visible, and an unbound list has none. With 20 rows and 8 visible,
    // first_row stays within 0 to 12; with 5 rows it is 0.
    const PaletteObject* list = find_bound_list(binding);
    const int visible = list ? rect_height(list->bounds) / palette_list_row_height : 0;
    return {rows, visible, std::clamp(first_row, 0, std::max(0, rows - visible))};
}

bool track_list_scroll_bar(PaletteObject& bar, Event& event, int& first_row, int page_rows)
{
    // The callback `step` captures nothing, so what it needs is kept here. One bar is tracked at a
    // time, and the bar's binding must have list procs.
    static struct { PaletteObject* bar; int* first_row; int page_rows; } tracked;
    tracked = {&bar, &first_row, page_rows};
    const auto step = [](Control* control, int part) {
        const ListScroll scroll = find_list_procs(tracked.bar->binding)->scroll();
        const int most = std::max(0, scroll.rows - scroll.visible_rows);
        // Without page_rows, 20 rows with 8 visible give a page of min(7, 6) = 6. With 10 rows it
        // would be 1, which is raised to 2.
        const int page = tracked.page_rows > 0 ? tracked.page_rows : std::max(2, std::min(scroll.visible_rows - 1, most / 2));
        const int rows = part == in_up_button ? -1 : part == in_down_button ? 1 : part == in_page_up ? -page
                       : part == in_page_down ? page : 0;
        *tracked.first_row = std::clamp(control->value + rows, 0, most);
        announce_redraw(tracked.bar->binding);
        // Repaints at once, so that the list moves while the mouse button is still down.
        repaint_palettes();
    };
    Control* control = nullptr;
    if (!mtb_find_control(event.where, bar.palette->window, control))
        return false;
    mtb_track_control(control, event.where, step);
    step(control, no_part);     // to where the thumb was left
    return true;
}

void scroll_shown_list(const PaletteRecord& palette, int rows)
{
    if (!palette.current_state)
        return;
    for (const auto& control : palette.current_state->objects) {
        const ListProcs* procs = control->kind == ControlKind::list ? find_list_procs(control->binding) : nullptr;
        if (!procs || !procs->scroll_to)
            continue;
        const ListScroll scroll = procs->scroll();
        // At either end the clamped row equals the old one, and then nothing is set or redrawn.
        if (const int row = scroll_of_list(control->binding, scroll.rows, scroll.first_row + rows).first_row;
            row != scroll.first_row) {
            procs->scroll_to(row);
            announce_redraw(control->binding);
        }
    }
}

bool is_double_click_on_row(const Event& event, int row)
{
    static Event last;
    static int last_row = -1;
    // Both remembered values are replaced before the first test can fail, so each call compares
    // with the one just before. A third quick click therefore counts as double again.
    const Event before = std::exchange(last, event);
    return std::exchange(last_row, row) == row && event.when - before.when <= mtb_get_double_click_time()
        && std::abs(event.where.h - before.where.h) < 3 && std::abs(event.where.v - before.where.v) < 3;
}

void draw_list_rows(PaletteObject& list, const ListScroll& scroll, uint32_t ground,
                    const std::function<void(int row, const Rect& rect)>& draw_row)
{
    const Rect& bounds = list.bounds;
    set_fore_color(ground);
    mtb_paint_rect(bounds);
    set_palette_font();
    // Stops at the last row, so a short list leaves plain ground below.
    for (int i = 0; i < std::min(scroll.visible_rows, scroll.rows - scroll.first_row); ++i) {
        const int top = bounds.top + i * palette_list_row_height, bottom = top + palette_list_row_height;
        // The rectangle starts one pixel lower because the line under the previous row lies there.
        draw_row(scroll.first_row + i, make_rect(top + 1, bounds.left + 1, bottom, bounds.right - 1));
        set_fore_color(row_line_color);
        if (bottom < bounds.bottom)         // a line beyond the list would stay when the row goes
            mtb_paint_rect(make_rect(bottom, bounds.left, bottom + 1, bounds.right));
    }
    // The frame goes last, over the ends of the row lines.
    set_fore_color(look::black);
    mtb_frame_rect(bounds);
}

void draw_eye(const Rect& row, int left, bool open)
{
    const float x = left + 8.f, y = (row.top + row.bottom) / 2.f;
    // A closed eye is a flat bar 12 wide and 2 high, around the same center as the open one.
    if (!open)
        return paint_smooth_oval(y - 0.5f, x - 6, y + 1.5f, x + 6, row_line_color, row_line_color);
    paint_smooth_oval(y - 4, x - 6.5f, y + 4, x + 6.5f, look::white, look::black);
    paint_smooth_oval(y - 2.5f, x - 2.5f, y + 2.5f, x + 2.5f, look::black, look::black);
}

void draw_row_name(const Rect& row, int left, std::string_view name, bool bold)
{
    if (left + 12 > row.right)
        return;
    // Bold has to be set before the name is shortened, as bold letters are wider.
    text_bold(bold);
    mtb_move_to(left, row.bottom - 3);
    mtb_draw_string(shorten_text(name, row.right - left - 3));
    text_bold(false);
}

}  // namespace canvora
