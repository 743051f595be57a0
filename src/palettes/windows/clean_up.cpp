/*
 * Puts the palettes into a plain, hidden state and lays five of them out anew. Folding comes
 * first, because the layout uses the folded heights and because move_and_show brings up what is
 * hidden. The palettes are stacked downwards at the right edge, with further columns to the left
 * of it, while Controls goes to the bottom left with the color set above.
 */
#include "palettes/windows/clean_up.h"

#include "materials/color_sets/color_set_window.h"
#include "palettes/drawers/drawer.h"
#include "palettes/windows/palette_window.h"
#include "palettes/windows/torn_off_pages.h"
#include "platform/controls/look.h"
#include "shell/events/hidden_palettes.h"

namespace canvora {

static constexpr int margin = 4;

static void fold_palette(PaletteRecord& palette)
{
    // A palette on another page is taken back to page 0 and keeps its fold; one that is there
    // already is folded. Brushes gets both, and Tools is unfolded.
    const bool left_a_page = palette.current_state && palette.palette_id != controls_palette;
    if (left_a_page)
        switch_palette_state(palette, 0, true);
    if (palette.palette_id == tools_palette)
        palette.collapsed = false;
    else if (palette.collapsed_height > 0 && (!left_a_page || palette.palette_id == brushes_palette))
        palette.collapsed = true;
    size_palette_window(palette);
}

void fold_all_palettes()
{
    hide_all_palettes();
    for (PaletteRecord* palette : all_palettes()) {
        if (palette->is_torn_off_page)
            redock_palette_state(*palette);
        else if (!palette->is_custom)
            fold_palette(*palette);
    }
}

static void move_and_show(WindowObject& object, int left, int top)
{
    // Moved while still hidden, so it doesn't appear at its old place first. The toggle would hide
    // an object that is visible.
    mtb_move_window(object.window, left, top, false);
    if (!object.visible)
        object.toggle_shown(&object);
}

// The color set stands above it.
static void place_controls_palette(PaletteRecord& palette, const Rect& screen)
{
    const int left = screen.left + margin, top = screen.bottom - rect_height(palette.window->port_rect) - margin;
    move_and_show(palette.window_object, left, top);
    show_color_set_palette();
    for (WindowObject& object : list_items<WindowObject>(window_ring)) {
        if (window_object_is_class(&object, color_set_class))
            return move_and_show(object, left, top - look::palette_title_height - margin - rect_height(object.window->port_rect));
    }
}

void run_clean_up_palettes()
{
    constexpr int first_top = 40;
    fold_all_palettes();
    const Rect screen = screen_rect();
    int column = 1, y = screen.top + first_top;
    for (const int id : {tools_palette, brushes_palette, art_materials_palette, controls_palette, objects_palette}) {
        PaletteRecord* palette = find_palette(id);
        if (!palette)
            continue;
        if (id == controls_palette) {
            place_controls_palette(*palette, screen);
            continue;
        }
        const int height = id == brushes_palette ? rect_height(palette->window->port_rect) : palette->height;
        y += look::palette_title_height;
        // On a screen 600 high, a palette of height 120 at y = 500 would need 621, so it starts
        // the next column, just below the menu bar and its own title.
        if (y + height + 1 > rect_height(screen)) {
            ++column;
            y = look::menu_bar_height + look::palette_title_height;
        }
        // The offset counts columns in this palette's own width: 200 wide in column 2, it stands
        // 408 from the right edge.
        move_and_show(palette->window_object, screen.right - (palette->width + margin) * column, y);
        y += height + 1;
    }
}

}  // namespace canvora
