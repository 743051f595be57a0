/*
 * Adds copies of controls from other palettes to one page of the Controls palette, as chosen by
 * option bits in the brush, and runs the dialog that edits those bits. The table `extras` ties
 * each bit to the binding by which the original is found and, for most, to a check box. A rebuild
 * first strips the earlier copies and restores the page's own width, then appends columns of
 * three. The dialog works on a copy of the bits and, on OK, stores them in the brush before it
 * calls for the rebuild.
 */
#include "palettes/custom/controls_extras.h"

#include "brush/looks/look_library.h"
#include "brush/settings/brush_controls.h"
#include "brush/settings/brush_settings.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/construction.h"
#include "palettes/register_palettes.h"
#include "palettes/windows/palette_window.h"

#include <algorithm>
#include <utility>

namespace canvora {

namespace {

using Options = decltype(BrushDabSettings::controls_options);

constexpr int brush_page = 4;
constexpr int column_width = 190, first_row = 7, row_height = 19, rows_in_column = 3, groove = 2;

// The pages of the dialog, in the order of its popup.
enum Page { no_page, bristle_page, cloning_page, nozzle_page, rake_page, random_page, spacing_page, water_page, well_page };

// In the order in which they stand on the palette. The bits are stored in variants.
constexpr struct Extra {
    // Index into the brush's controls_options; `bit` is the mask within that word. Since variants
    // store these bits, changing a pair would make stored variants show other controls.
    size_t word;
    uint32_t bit;
    std::string_view binding;
    Page page = no_page;
    int item = 0;                       // its check box in the dialog
} extras[] = {
    {0, 0x80000000, "Dab Spacing Size", spacing_page, 27},
    {0, 0x40000000, "Dab Min Spacing", spacing_page, 28},
    {0, 0x20000000, "Bristle Number", spacing_page, 29},
    {0, 0x10000000, "Dab Location Randomness", random_page, 22},
    {0, 0x8000000, "Clone Location Randomness", random_page, 23},
    {0, 0x4000000, "Clone How Often Randomness", random_page, 24},
    {0, 0x2000000, "Brush Grain Random", random_page, 25},
    {0, 0x1000000, "Clone Source Random", random_page, 26},
    {0, 0x800000, "Bristle Thickness", bristle_page, 6},
    {0, 0x400000, "Bristle Clumpiness", bristle_page, 7},
    {0, 0x200000, "Bristle Hair Scale", bristle_page, 8},
    {0, 0x100000, "Bristle Scale Size", bristle_page, 9},
    {0, 0x80000, "Rake Contact Angle", rake_page, 17},
    {0, 0x40000, "Rake Brush Scale", rake_page, 18},
    {0, 0x20000, "Rake Turn Amount", rake_page, 19},
    {0, 0x10000, "Rake Spread Bristles", rake_page, 20},
    {0, 0x8000, "Rake Soften Bristle Edge", rake_page, 21},
    {0, 0x4000, "Brush Resaturation", well_page, 32},
    {0, 0x2000, "Brush Bleed", well_page, 33},
    {0, 0x1000, "Brush Dryout", well_page, 34},
    {0, 0x800, "Wet Brush Diffusion", water_page, 30},
    {0, 0x400, "Wet Brush Fringe", water_page, 31},
    {0, 0x200, "Color Variability Hue"},
    {0, 0x100, "Color Variability Saturation"},
    {0, 0x80, "Color Variability Value"},
    {0, 0x40, "Use Clone Color"},
    {0, 0x20, "Nozzle Scale", nozzle_page, 14},
    {0, 0x10, "Nozzle Use Brush Grid", nozzle_page, 16},
    {0, 0x8, "Nozzle Add To Mask", nozzle_page, 15},
    {0, 0x4, "Clone Type", cloning_page, 10},
    {0, 0x2, "Obey Source Selection", cloning_page, 11},
    {0, 0x1, "Copy Source Selection", cloning_page, 12},
    {1, 0x1000000, "4-Point Tiling", cloning_page, 13},
};

// The masked word converts to true for any bit, also the highest.
bool is_set(const Options& options, const Extra& extra) { return options[extra.word] & extra.bit; }

// The palette

// Never one of the Controls palette itself.
const PaletteObject* find_original(std::string_view binding)
{
    using enum ControlKind;
    // Skipping the Controls palette keeps an earlier copy from serving as the original. The first
    // slider, popup or check box with the binding is taken; other kinds don't fit the layout of
    // the copies.
    for (const PaletteObject* control : bound_controls(binding)) {
        if (control->palette->palette_id != controls_palette &&
            (control->kind == slider || control->kind == popup || control->kind == check_box))
            return control;
    }
    return nullptr;
}

// Undoes add_to_controls_palette: the flag tells copies and grooves from the page's own controls.
// A `saved_width` of 0 means that nothing was added, and it is set back to 0 so that the next
// first copy saves the width anew.
void clear_controls_palette(PaletteState& page)
{
    std::erase_if(page.objects, [](const auto& control) { return control->flags & control_added; });
    if (page.saved_width > 0)
        page.width = std::exchange(page.saved_width, 0);
    page.collapsed = false;
}

void add_groove(PaletteState& page, ControlKind kind, const Rect& bounds)
{
    ControlDefinition line;
    line.kind = kind;
    // Without the flag the groove would outlive the next clearing.
    line.flags = control_added;
    line.bounds = line.visible_bounds = bounds;
    build_palette_object(line, *page.palette, &page);
}

// Narrower than its original. `left` is that of the column.
ControlDefinition copy_control_for_controls_palette(const PaletteObject& original, int top, int left)
{
    // With `left` at 300 the slider runs from 370 to 452 and its read-out from 456 to 486, which
    // is exactly `right`, 4 short of the column's end at 490.
    constexpr int label_width = 70, slider_width = 82, readout_gap = 4, readout_width = 30, inset = 4;
    const int right = left + column_width - inset;
    // Starts from the whole original, so that whatever isn't set below, such as its kind, stays
    // the same.
    ControlDefinition copy = original;
    copy.flags |= control_added;
    copy.item_number = 0;
    // From 3 above `top` to 16 below it is 19, the height of a row, so the copies of a column meet
    // without overlapping.
    copy.visible_bounds = make_rect(top - 3, left, top + 16, left + column_width);
    if (copy.kind == ControlKind::slider) {
        copy.bounds = make_rect(top, left + label_width, top + rect_height(original.bounds), left + label_width + slider_width);
        const int readout = copy.bounds.right + readout_gap;
        // For a slider the hit bounds are the place of the read-out; for a check box, below, they
        // are the whole row.
        copy.hit_bounds = make_rect(top - 2, readout, top + 14, readout + readout_width);
    } else if (copy.kind == ControlKind::popup) {
        copy.bounds = make_rect(top - 2, left + inset, top - 2 + rect_height(original.bounds), right);
        copy.shows_label = false;
    } else {
        copy.bounds = make_rect(top + 1, left + inset, top + 1 + rect_height(original.bounds), right);
        copy.hit_bounds = copy.visible_bounds;
    }
    return copy;
}

// Returns false if the screen has no room for the column that the n-th copy, from 0, would begin.
bool add_to_controls_palette(PaletteState& page, const PaletteObject& original, int n)
{
    // Copy 4 is in row 4 % 3 = 1, at 7 + 19 = 26.
    const int top = first_row + n % rows_in_column * row_height;
    if (n % rows_in_column == 0) {
        // Every third copy begins a column. A page 400 wide grows to 592 with the first, which
        // adds the 2 of the groove, and to 782 with the fourth.
        const int old_width = page.width, width = old_width + column_width + (n == 0 ? groove : 0);
        if (width > rect_width(screen_rect()))
            return false;
        // Only the first copy saves the width, before it is changed; a later column would save one
        // that is already widened.
        page.saved_width = n == 0 ? page.width : page.saved_width;
        page.width = int16_t(width);
        add_groove(page, ControlKind::vertical_groove, make_rect(0, old_width, page.height, old_width + groove));
    }
    const int left = page.width - column_width;
    if (PaletteObject* copy = build_palette_object(copy_control_for_controls_palette(original, top, left), *page.palette, &page))
        copy->value = original.value;
    return true;
}

// Also while another tool's page is shown, which is narrower.
void move_left_to_fit(const PaletteState& page)
{
    Window* window = page.palette->window;
    // What the window's frame adds at the right of its content. It must fit on the screen too.
    const int frame = window_frame(window).right - window->origin.h - rect_width(window->port_rect);
    // Reckons with the width of this page and not of the window, which may be showing another. The
    // left edge of the screen wins if the page is too wide.
    const int last_left = std::max<int>(screen_rect().left, screen_rect().right - frame - page.width);
    if (page.saved_width > 0 && window->origin.h > last_left)
        mtb_move_window(window, last_left, window->origin.v, false);
}

// The dialog

bool page_suits_brush(int page)
{
    switch (page) {
    case bristle_page: return get_dab_type(current_brush.dab) == DabType::bristle;
    case cloning_page: return brush_clones();
    case nozzle_page: return current_brush.method.stroke_type == nozzle_stroke;
    case rake_page: return current_brush.method.stroke_type == rake_stroke;
    case water_page: return is_wet_method(current_brush.method.method);
    // The random, spacing and well pages suit every brush.
    default: return true;
    }
}

void show_options(Dialog* dialog, const Options& options, int page)
{
    // Extras without a check box have item 0 and must be skipped here. The loop below needs no
    // such test, since their page is `no_page`, which the popup doesn't offer.
    for (const Extra& extra : extras) {
        if (extra.item && extra.page != page)
            hide_dialog_item(dialog, extra.item);
    }
    for (const Extra& extra : extras) {
        if (extra.page != page)
            continue;
        set_dialog_item_value(dialog, extra.item, is_set(options, extra));
        show_dialog_item(dialog, extra.item);
    }
}

void toggle_customize_option(Options& options, const Extra& extra)
{
    constexpr int no_room_for_control = 587;
    // Counts the chosen check boxes before the change, so that the next line gives the columns
    // needed with one more: 2 chosen still need one column, 3 need two.
    const int count = int(std::ranges::count_if(extras, [&](const Extra& other) {
        return other.item && is_set(options, other);
    }));
    const int columns = count / rows_in_column + 1;
    const PaletteRecord* controls = find_palette(controls_palette);
    // Only switching on is checked against the screen. Switching off always works, and so does
    // either while there is no Controls palette.
    if (!is_set(options, extra) && controls && controls->width + groove + columns * column_width > rect_width(screen_rect()))
        show_message(no_room_for_control);
    else
        options[extra.word] ^= extra.bit;
}

}  // namespace

void rebuild_controls_palette()
{
    // The options that the page was last built for, so that calls without a change cost little.
    // They start at zero, which fits a page without copies, and are updated only when the page
    // exists, so a change made while the palettes are closed is caught up later.
    static Options shown = {};
    PaletteRecord* palette = palettes_are_open() ? find_palette(controls_palette) : nullptr;
    PaletteState* page = palette ? find_palette_state(*palette, brush_page) : nullptr;
    if (!page || shown == current_brush.dab.controls_options)
        return;
    shown = current_brush.dab.controls_options;
    clear_controls_palette(*page);
    int added = 0;
    for (const Extra& extra : extras) {
        if (const PaletteObject* original = is_set(shown, extra) ? find_original(extra.binding) : nullptr)
            added += add_to_controls_palette(*page, *original, added);
    }
    // The window gets its new size before it is moved and redrawn.
    size_palette_window(*palette);
    move_left_to_fit(*page);
    invalidate_window(palette->window);
}

void customize_controls_palette()
{
    constexpr int16_t customize_dialog = 527, pages_menu = 177;
    enum { ok = 1, cancel = 2, page_popup = 5 };
    Dialog* dialog = open_dialog(customize_dialog);
    if (!dialog)
        return;
    std::unique_ptr<Menu> pages = copy_menu_resource(pages_menu);
    int first_page = well_page;
    // Runs backwards, so that the popup opens at the first page that suits the brush. The last
    // page always suits, so `first_page` starts with a valid value. The values of Page serve as
    // item numbers of the menu.
    for (int page = well_page; page >= bristle_page; --page) {
        if (page_suits_brush(page))
            first_page = page;
        else
            mtb_disable_menu_item(pages.get(), page);
    }
    mtb_build_popup_control(dialog, page_popup, std::move(pages), first_page);
    // A copy, so that Cancel leaves the brush as it was.
    Options options = current_brush.dab.controls_options;
    show_options(dialog, options, first_page);
    mtb_show_window(dialog);
    int item = 0;
    while ((item = next_dialog_hit()) > cancel) {
        // A hit on the popup matches no extra, and only the page is shown anew. Extras without a
        // check box can't match, since `item` is above 2 here.
        if (const Extra* extra = std::ranges::find(extras, item, &Extra::item); extra != std::end(extras))
            toggle_customize_option(options, *extra);
        show_options(dialog, options, mtb_get_popup_value(dialog, page_popup));
    }
    mtb_dispose_dialog(dialog);
    if (item != ok)
        return;
    // Must precede the rebuild, which reads the options from the brush and compares them with
    // those last shown.
    current_brush.dab.controls_options = options;
    rebuild_controls_palette();
    deselect_brush_look();
}

}  // namespace canvora
