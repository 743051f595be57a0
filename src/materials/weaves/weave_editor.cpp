/*
 * Runs the dialog for the current weave on copies: the texts live in the dialog's fields and the
 * tie-up in a TieUpGrid owned by its item. Each turn of the loop refreshes the symbol counts and
 * waits for a hit, while clicks on the grid go to click_tieup, which changes the copy and redraws
 * single cells. Only an OK with four good texts gathers everything into a WeaveDraft and hands it
 * to set_weave_draft.
 */
#include "materials/weaves/weave_editor.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/sliders/palette_font.h"
#include "materials/weaves/pattern_language.h"
#include "materials/weaves/weave_library.h"
#include "platform/controls/control_drawing.h"
#include "platform/controls/look.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr int16_t editor_dialog = 4;
// The numbers left out, 4, 6, 8 and 10, are the items that show_counts writes to as field + 1. The
// thread fields must stay numbered below the color fields, because alphabet_of tells them apart
// that way.
enum Item {
    ok = 1, cancel, warp_threads, weft_threads = 5, warp_colors = 7, weft_colors = 9, copy_threads = 11, copy_colors, tieup_item,
};

// In the order of WeaveDraft. The item after a field shows how many symbols its text has.
constexpr struct { Item item; int context; } fields[] = {{warp_threads, 448}, {weft_threads, 450}, {warp_colors, 449}, {
    weft_colors, 451},
};

// Owned by its item. Treadles run across and shafts down.
struct TieUpGrid {
    TieUp tieup;
    int treadles, shafts;
    Point corner;
    int cell_size;

    Rect cell(int treadle, int shaft) const
    {
        const int top = corner.v + shaft * cell_size, left = corner.h + treadle * cell_size;
        return make_rect(top, left, top + cell_size, left + cell_size);
    }
};

TieUpGrid& grid_of(Dialog* dialog) { return *static_cast<TieUpGrid*>(dialog_item(dialog, tieup_item).owned.get()); }

void draw_cell(const TieUpGrid& grid, int treadle, int shaft)
{
    // The frame reaches one pixel past the cell, so neighbors share their lines. A cell of 10
    // pixels gets a frame of 11 and an inside of 9.
    Rect cell = grid.cell(treadle, shaft);
    fill_rect(make_rect(cell.top, cell.left, cell.bottom + 1, cell.right + 1), look::rule);
    fill_rect(make_rect(cell.top + 1, cell.left + 1, cell.bottom, cell.right),
              grid.tieup[size_t(treadle)][size_t(shaft)] == 1 ? look::ink : look::field);
}

void draw_tieup(Dialog* dialog, int item)
{
    constexpr int smallest_numbered_cell = 8;
    const TieUpGrid& grid = grid_of(dialog);
    const StyleScope style;
    fill_rect(dialog_item(dialog, item).rect, look::panel);
    for (int treadle = 0; treadle < grid.treadles; ++treadle)
        for (int shaft = 0; shaft < grid.shafts; ++shaft)
            draw_cell(grid, treadle, shaft);
    set_readout_font();
    set_fore_color(look::black);
    const auto draw_symbol = [](int i, int h, int v) {
        mtb_move_to(h, v);
        // Symbol 0 of the alphabet is skipped, since treadle and shaft 0 are written with the
        // symbol at position 1.
        mtb_draw_string(thread_alphabet.substr(size_t(i) + 1, 1));
    };
    const int middle = grid.cell_size / 2;
    for (int i = 0; grid.cell_size >= smallest_numbered_cell && i < max_shafts; ++i) {
        if (i < grid.treadles)
            draw_symbol(i, grid.cell(i, 0).left + middle - 2, grid.corner.v - 2);
        if (i < grid.shafts)
            draw_symbol(i, grid.corner.h - 8, grid.cell(0, i).top + middle + 4);
    }
}

// The first cell is toggled; those that the mouse then passes become like it.
bool click_tieup(Dialog* dialog, int, Point where)
{
    TieUpGrid& grid = grid_of(dialog);
    std::optional<uint8_t> value;
    const auto touch = [&] {
        const int treadle = (where.h - grid.corner.h) / grid.cell_size, shaft = (where.v - grid.corner.v) / grid.cell_size;
        // The mouse is compared with the corner itself, because the division rounds toward zero
        // and would put a point just left of or above the grid into cell 0.
        if (where.h < grid.corner.h || where.v < grid.corner.v || treadle >= grid.treadles || shaft >= grid.shafts)
            return;
        uint8_t& entry = grid.tieup[size_t(treadle)][size_t(shaft)];
        // Only the first cell touched decides the value, the opposite of its own; later calls keep
        // it. Any entry other than 1 counts as lowered and so becomes 1.
        value = value.value_or(entry != 1);
        if (std::exchange(entry, *value) != *value)
            draw_cell(grid, treadle, shaft);
    };
    touch();
    // A press that misses the cells leaves the value empty, so there is no drag. Otherwise touch
    // runs once more after the button is up, with the last mouse position.
    for (bool down = value.has_value(); down; touch()) {
        down = mtb_still_down();
        mtb_get_mouse(where);
    }
    return value.has_value();
}

void add_grid(Dialog* dialog, const Weave& weave)
{
    constexpr int left_margin = 8, top_margin = 10;
    DialogItem& item = dialog_item(dialog, tieup_item);
    // Cells are square, so the tighter direction decides. The 1 leaves room for the closing line:
    // a width of 265 and 8 treadles allow (265 - 8 - 1) / 8 = 32 pixels. The lower limit of 1
    // below keeps click_tieup from dividing by 0.
    const int cell_size = std::min((rect_width(item.rect) - left_margin - 1) / weave.treadles,
                                   (rect_height(item.rect) - top_margin - 1) / weave.shafts);
    const Point corner = {int16_t(item.rect.top + top_margin), int16_t(item.rect.left + left_margin)};
    item.owned = std::make_shared<TieUpGrid>(weave.tieup, weave.treadles, weave.shafts, corner, std::max(cell_size, 1));
    item.draw = draw_tieup;
    item.click = click_tieup;
}

std::string_view alphabet_of(Item field) { return field < warp_colors ? thread_alphabet : current_weave().color_alphabet; }

void show_counts(Dialog* dialog)
{
    for (const auto& field : fields) {
        const std::optional<std::string> symbols = getpat(mtb_get_dialog_item_text(dialog, field.item), alphabet_of(field.item));
        mtb_set_dialog_item_text(dialog, field.item + 1, symbols ? std::to_string(symbols->size()) : "!");
    }
}

// Reports the first mistake, and selects its text.
bool texts_are_good(Dialog* dialog)
{
    // all_of stops at the first text that fails, so one OK brings up at most one report.
    return std::ranges::all_of(fields, [dialog](const auto& field) {
        const bool good =
            getpat_reporting(mtb_get_dialog_item_text(dialog, field.item), alphabet_of(field.item), field.context).has_value();
        if (!good)
            select_dialog_text(dialog, field.item);
        return good;
    });
}

}  // namespace

void edit_current_weave()
{
    Dialog* dialog = open_dialog(editor_dialog);
    if (!dialog)
        return;
    WeaveDraft draft = draft_of(current_weave());
    const WeaveDraft defaults = draft_of(new_weave());
    for (size_t i = 0; i < draft.texts.size(); ++i) {
        dialog_item(dialog, fields[i].item).max_bytes = max_weave_text;
        // An empty text is replaced by that of a new weave, so the field starts with a pattern
        // that can be edited.
        mtb_set_dialog_item_text(dialog, fields[i].item, draft.texts[i].empty() ? defaults.texts[i] : draft.texts[i]);
    }
    add_grid(dialog, current_weave());
    select_dialog_text(dialog, warp_threads);
    mtb_show_window(dialog);
    int item = 0;
    do {
        show_counts(dialog);
        item = next_dialog_hit();
        if (item == copy_threads)
            mtb_set_dialog_item_text(dialog, weft_threads, mtb_get_dialog_item_text(dialog, warp_threads));
        if (item == copy_colors)
            mtb_set_dialog_item_text(dialog, weft_colors, mtb_get_dialog_item_text(dialog, warp_colors));
    } while (item > cancel || (item == ok && !texts_are_good(dialog)));

    for (size_t i = 0; i < draft.texts.size(); ++i)
        draft.texts[i] = mtb_get_dialog_item_text(dialog, fields[i].item);
    // The grid belongs to the dialog's item, so it has to be copied before the dialog is disposed
    // of.
    draft.tieup = grid_of(dialog).tieup;
    mtb_dispose_dialog(dialog);
    if (item == ok)
        set_weave_draft(draft);
}

}  // namespace canvora
