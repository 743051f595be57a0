/*
 * Shows the outline in shown_script as a list of rows, and turns clicks into opening, selecting
 * and editing. Tokens are rows with a triangle if there is something to open, and fields are rows
 * whose value a double click edits. The outline and top_row are the shared state: whoever changes
 * the outline calls refresh_script_list afterwards, which corrects the scroll position and asks
 * for a redraw. The list procs registered at the end connect drawing, clicks and scrolling with
 * the palette.
 */
#include "palettes/scripts/script_list.h"

#include "foundation/dialogs/adjust_menus.h"
#include "palettes/controls/list_rows.h"
#include "palettes/kit/control_procs.h"
#include "palettes/scripts/field_values.h"
#include "palettes/scripts/script_outline.h"
#include "palettes/windows/palette_window.h"
#include "picture/feature_hooks.h"
#include "platform/controls/look.h"
#include "platform/drawing/drawing.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"
#include "script/sessions/script_library.h"
#include "script/sessions/session_file.h"
#include "shell/commands/announcements.h"

#include <algorithm>

namespace canvora {

// Like the palettes, never destroyed: its file must not be closed after the toolbox has gone.
ScriptOutline& shown_script = *new ScriptOutline;

namespace {

constexpr std::string_view binding = "Script List";
constexpr int script_list_page = 3;
constexpr uint32_t row_color = 0xAFC1AF;
constexpr int level_width = 16;

// May point past the end after rows have gone. Readers go through script_list_scroll, and
// refresh_script_list stores the corrected row.
int top_row = 0;

ListScroll script_list_scroll() { return scroll_of_list(binding, int(shown_script.rows.size()), top_row); }

bool has_triangle(const ScriptRow& row)
{
    // An open token keeps its triangle in any case, so that it can be closed again. A closed one
    // needs bytes beyond its header, or has to be a closed stroke.
    return row.is_token() && (row.open || row.size > token_header_size || is_closed_stroke(shown_script, row));
}

// Left of x, around the height y. Each side has its own gray, as if lit from the bottom right.
void draw_triangle(int x, int y, bool open)
{
    struct Corner { int h, v; uint32_t side; };     // the side that begins there
    static constexpr Corner down[] = {{-13, -1, 0x404040}, {-3, -1, 0xE0E0E0}, {-8, 4, 0x808080}};
    static constexpr Corner right[] = {{-11, -4, 0x808080}, {-6, 1, 0xE0E0E0}, {-11, 6, 0x404040}};
    const auto& corners = open ? down : right;
    // Adding a half aims at the middle of the pixel, so the painted face lines up with the pixel
    // lines drawn around it.
    const auto middle = [&](int i) { return SmoothPoint{x + corners[i].h + 0.5f, y + corners[i].v + 0.5f}; };
    const SmoothPoint face[] = {middle(0), middle(1), middle(2)};
    paint_polygon(face, open ? 0xB0FFB0 : 0xA0A0A0);
    mtb_move_to(x + corners[0].h, y + corners[0].v);
    // Each side runs from its corner to the next, and the remainder brings the third back to the
    // first, where the pen began.
    for (int i = 0; i < 3; ++i) {
        set_fore_color(corners[i].side);
        mtb_line_to(x + corners[(i + 1) % 3].h, y + corners[(i + 1) % 3].v);
    }
}

void draw_script_list(PaletteObject& list)
{
    draw_list_rows(list, script_list_scroll(), row_color, [&](int index, const Rect& rect) {
        const ScriptRow& row = shown_script.rows[size_t(index)];
        // The triangle lies left of x, in the column of the level above: at level 2, x is 32
        // pixels in and the triangle falls between 16 and 32. script_list_click looks for it in
        // that column.
        const int x = list.bounds.left + row.level * level_width;
        set_fore_color(row.selected ? chosen_row_color : row_color);
        mtb_paint_rect(rect);
        if (has_triangle(row))
            draw_triangle(x, rect.top + 6, row.open);
        set_fore_color(look::black);
        draw_row_name(rect, x, script_row_text(index), row.selected);
    });
}

// A row beside the selection joins it. Any other brings all rows between it and the first selected one.
void extend_selection(int row)
{
    const ScriptSelection selection = shown_script.selection;
    // With rows 2 to 4 selected, row 5 is added alone, row 7 brings 2 to 7, and row 1 brings 1 and
    // 2.
    const int from = row == selection.last + 1 ? row : selection.first;
    select_script_rows(shown_script, std::min(row, from), std::max(row, from), false);
}

void edit_row(int index)
{
    const ScriptRow row = shown_script.rows[size_t(index)];
    FieldValue value = value_of_row(shown_script, row);
    if (edit_field_value(field_of_row(shown_script, row), value))
        set_field_value(shown_script, index, value);
}

bool script_list_click(PaletteObject& list, Event& event)
{
    if (!shown_script.file)
        return true;
    const ListScroll scroll = script_list_scroll();
    // A part of a row may show at the bottom edge; a click there counts for the last full row.
    const int index = scroll.first_row +
                      std::min((event.where.v - list.bounds.top) / palette_list_row_height, scroll.visible_rows - 1);
    const bool twice = is_double_click_on_row(event, index), extends = event.modifiers & shift_key;
    // Below the last row a click clears the selection, but with shift it is kept.
    if (index >= scroll.rows) {
        if (!extends)
            deselect_script_rows(shown_script);
        refresh_script_list();
        return true;
    }
    // A copy, because toggling and selecting work on the outline and its rows, while this row is
    // still asked about further down.
    const ScriptRow row = shown_script.rows[size_t(index)];
    // Only the column just left of the name toggles. At level 2 that is column 1, 16 to 31 pixels
    // from the left edge.
    const bool toggles = has_triangle(row) && (event.where.h - list.bounds.left) / level_width == row.level - 1;
    // If the token can't be opened or closed, the selection stays as it was too.
    if (toggles && !toggle_token_expanded(shown_script, index))
        return true;
    // With nothing selected there is nothing to extend, so shift is ignored.
    if (!extends || shown_script.selection.count == 0)
        select_script_rows(shown_script, index, index, true);
    else
        extend_selection(index);
    refresh_script_list();
    // Only fields are edited. The list has been refreshed already, so the new selection is
    // announced before the dialog opens, and again after it for the new value.
    if (twice && !row.is_token()) {
        edit_row(index);
        refresh_script_list();
    }
    return true;
}

bool script_scroll_click(PaletteObject& bar, Event& event)
{
    return track_list_scroll_bar(bar, event, top_row, script_list_scroll().visible_rows - 1);
}

void show_page()
{
    // A page that was torn off is shown where it is now, rather than in the palette it came from.
    // If neither is found, nothing happens.
    PaletteRecord* torn_off = find_torn_off_page(objects_palette, script_list_page);
    if (PaletteRecord* palette = torn_off ? torn_off : find_palette(objects_palette)) {
        switch_palette_state(*palette, script_list_page, true);
        set_palette_visible(*palette, true);
    }
}

}  // namespace

std::string script_row_text(int index)
{
    const ScriptRow& row = shown_script.rows[size_t(index)];
    if (!row.is_token())
        return field_row_text(field_of_row(shown_script, row), value_of_row(shown_script, row));
    return token_label(token_of_row(shown_script, row));
}

void refresh_script_list()
{
    // Comes first, as the number of rows may have changed and the redraw must not start from a row
    // that is gone.
    top_row = script_list_scroll().first_row;
    announce_redraw(binding);
    adjust_menus();
}

void show_script_in_list(int number)
{
    mtb_set_cursor(get_cursor(busy_cursor));
    // The old script is dropped before the new one is opened, so if opening fails the list is left
    // empty.
    close_script_in_list();
    shown_script = open_script_outline(script_library.sessions, number);
    if (shown_script.file) {
        // Tokens carry their selection marks with them, so a script may arrive with rows still
        // marked.
        deselect_script_rows(shown_script);
        show_page();
    }
    refresh_script_list();
}

void close_script_in_list()
{
    shown_script = {};
    refresh_script_list();
}

void close_script_if_gone()
{
    if (!shown_script.file)
        return;
    const SessionEntry* entry = get_session_entry(*shown_script.file, shown_script.slot);
    // The slot number alone doesn't prove that it is the same script, since another may have taken
    // the slot. The library file and the time of creation have to match as well.
    if (shown_script.file != script_library.sessions || !entry || entry->created != shown_script.created)
        close_script_in_list();
}

void register_script_list()
{
    static constexpr ListProcs lists[] = {
        {binding, draw_script_list, script_list_click, script_list_scroll, script_scroll_click, [](int row) { top_row = row; }}};
    register_lists(lists);
    register_script_list_commands();
    palette_hooks.script_in_list = [] { return shown_script.slot; };
}

}  // namespace canvora
