/*
 * Lays out buttons in cells of 41 pixels and fits the window around them. Nothing about the grid
 * is stored: rows and columns are worked out from the buttons' bounds by integer division. Placing
 * a new button only sets its bounds and reports whether the window must grow, which is left to the
 * caller, whereas moving one also invalidates both places and fits the window if needed.
 */
#include "palettes/custom/button_places.h"

#include "foundation/basics/rects.h"
#include "palettes/windows/free_places.h"
#include "palettes/windows/palette_window.h"

#include <algorithm>

namespace canvora {

namespace {

// The two insets from the top differ, but both divide back to the same row: in row 1 an icon
// starts at 46 and a push button at 54, and either divided by 41 is 1.
constexpr int cell = 41, icon_inset = 5, command_top = 13, margin = 12;

bool is_command(const ControlDefinition& button) { return button.kind == ControlKind::push_button; }
int top_in_cell(const ControlDefinition& button) { return is_command(button) ? command_top : icon_inset; }
// Integer division drops the rest: 100 / 41 is 2, so the cell starts at 82.
int cell_start(int coordinate) { return coordinate / cell * cell; }
Point snap_to_palette_cell(Point local) { return {to_coordinate(cell_start(local.v)), to_coordinate(cell_start(local.h))}; }

// Where the next button of the row may begin, less the inset.
int right_end(const ControlDefinition& button)
{
    // An icon uses up its whole cell, a push button only its own width. A right edge at 36 gives
    // 41 for an icon, while one at 77 stays 77 for a push button.
    return is_command(button) ? button.bounds.right : cell_start(button.bounds.right) + cell;
}

void put_at(ControlDefinition& button, int top, int left)
{
    constexpr int outline = 2;
    button.bounds = make_rect(top, left, top + rect_height(button.bounds), left + rect_width(button.bounds));
    button.visible_bounds = button.marker_bounds = button.bounds;
    mtb_inset_rect(button.visible_bounds, -outline, -outline);
}

void move_to(PaletteObject& button, int top, int left)
{
    // Needed on both sides of put_at, so that the old place is redrawn as well as the new one.
    invalidate_control(button);
    put_at(button, top, left);
    invalidate_control(button);
}

bool lies_outside(const ControlDefinition& button, const PaletteRecord& palette)
{
    return button.bounds.right > palette.width || button.bounds.bottom > palette.height;
}

// One row grows to the right and one column downwards. Other palettes are filled row by row.
bool place_at_end(ControlDefinition& button, const PaletteRecord& palette)
{
    // After the loop these are the lowest row in use and the right end of its buttons. A lower row
    // starts the measure again from 0, so the order of the objects doesn't matter.
    int last_row = 0, row_end = 0;
    bool only_commands = is_command(button);
    for (const auto& other : palette.objects) {
        const int row = other->bounds.top / cell;
        if (row >= last_row) {
            row_end = std::max(row > last_row ? 0 : row_end, right_end(*other));
            last_row = row;
        }
        only_commands = only_commands && is_command(*other);
    }
    const int columns = custom_palette_extent(palette).right / cell, left = row_end + icon_inset;
    const bool fits_screen = left + rect_width(button.bounds) + margin <= rect_width(screen_rect());
    // A push button takes two cells, so a palette of nothing but push buttons is still a single
    // column when it is two cells wide.
    const bool is_column = columns == 1 || (columns == 2 && only_commands);
    // In row 0 only the screen ends the row. Further down, with three columns, a row holding one
    // icon goes on at 41 + 5 = 46, which is column 1; a left of 128 would be column 3, so a new
    // row begins.
    if (last_row == 0 ? !fits_screen : is_column || left / cell >= columns) {
        put_at(button, (last_row + 1) * cell + top_in_cell(button), icon_inset);
        return true;
    }
    put_at(button, last_row * cell + top_in_cell(button), left);
    return last_row == 0 || lies_outside(button, palette);
}

void resize_custom_palette_window(PaletteRecord& palette, int width, int height)
{
    if (width == palette.width && height == palette.height)
        return;
    palette.width = to_coordinate(width);
    palette.height = to_coordinate(height);
    size_palette_window(palette);
    invalidate_window(palette.window);      // the grow box has moved
}

}  // namespace

bool place_custom_palette_control(ControlDefinition& button, const PaletteRecord& palette, std::optional<Point> drop)
{
    if (!drop || is_command(button))
        return place_at_end(button, palette);
    const Point corner = snap_to_palette_cell(*drop);
    // Only a trial: if another button is in the way, place_at_end overwrites these bounds.
    put_at(button, corner.v + icon_inset, corner.h + icon_inset);
    const auto is_in_the_way = [&](const auto& other) { return rects_intersect(other->visible_bounds, button.bounds); };
    return std::ranges::any_of(palette.objects, is_in_the_way) ? place_at_end(button, palette) : lies_outside(button, palette);
}

bool move_custom_palette_control(PaletteObject& button, Point to)
{
    PaletteRecord& palette = *button.palette;
    const Point corner = snap_to_palette_cell(to);
    const int left = corner.h + icon_inset;
    // As wide as the button and down to the end of the cell, so a push button needs room in both
    // its cells, and buttons of either kind are found despite their different tops.
    const Rect target = make_rect(corner.v + icon_inset, left, corner.v + cell, left + rect_width(button.bounds));
    const auto is_there = [&](const auto& other) { return rects_intersect(other->bounds, target); };
    const auto found = std::ranges::find_if(palette.objects, is_there);
    if (found == palette.objects.end()) {
        move_to(button, corner.v + top_in_cell(button), left);
    } else if (PaletteObject& other = **found; &other != &button && other.kind == button.kind) {
        // Kept because the first move overwrites the bounds that the other button is to take.
        const Rect before = button.bounds;
        move_to(button, other.bounds.top, other.bounds.left);
        move_to(other, before.top, before.left);
    } else {
        // Also reached when the first button found is this one, as after a drop in its own cell.
        return false;
    }
    if (lies_outside(button, palette))
        fit_custom_palette_window(palette);
    return true;
}

Rect custom_palette_extent(const PaletteRecord& palette)
{
    int width = smallest_custom_side, height = smallest_custom_side;
    for (const auto& button : palette.objects) {
        // An icon whose right edge is at 77 is visible to 79 and needs a width of 91.
        width = std::max(width, button->visible_bounds.right + margin);
        height = std::max(height, button->visible_bounds.bottom + margin);
    }
    return make_rect(0, 0, height, width);
}

void fit_custom_palette_window(PaletteRecord& palette)
{
    const Rect extent = custom_palette_extent(palette);
    resize_custom_palette_window(palette, extent.right, extent.bottom);
    move_onto_desktop(*palette.window);
}

bool point_in_grow_box(const PaletteRecord& palette, Point local)
{
    constexpr int side = 10;
    const Rect& content = palette.window->port_rect;
    return palette.resizable && local.h >= content.right - side && local.v >= content.bottom - side;
}

bool grow_custom_palette(PaletteRecord& palette, Point press)
{
    const Rect extent = custom_palette_extent(palette);
    mtb_local_to_global(press);
    // The rectangle holds limits: top and left are the least height and width, bottom and right
    // the greatest. The extent as least size keeps buttons from being cut off. A width of 0 means
    // that the size stays.
    const WindowSize size =
        mtb_grow_window(palette.window, press, make_rect(extent.bottom, extent.right, largest_custom_side, largest_custom_side));
    if (size.width)
        resize_custom_palette_window(palette, size.width, size.height);
    return size.width != 0;
}

}  // namespace canvora
