/*
 * Draws the last layer of a control into the current port: texts, check and radio marks, sliders,
 * and what lists and scroll bars show. draw_control_text sets the control's own font, then picks
 * one drawing function by the control's kind. Popups and menu strips switch to the palette font,
 * and a text must be measured and drawn under the same font to land in its place. The titles of a
 * menu strip get their positions from strip_title_rect, which adds up the cells before them.
 */
#include "foundation/sliders/palette_font.h"
#include "foundation/sliders/slider.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/controls/control_looks.h"
#include "palettes/kit/control_procs.h"
#include "platform/base/bytes.h"
#include "platform/controls/control_drawing.h"
#include "platform/controls/look.h"
#include "platform/controls/text_edit.h"
#include "platform/controls/text_lines.h"

#include <charconv>

// The third pass: what is drawn straight into the window, so that it is sharp on fine screens.

namespace canvora {

constexpr int box_side = 10;            // of check boxes and radio buttons
constexpr uint32_t box_color = 0xD2D2D2;

static uint32_t text_color(const PaletteObject& control) { return control.disabled ? look::dim : look::black; }

// The width is measured in the port's current font, so that font must be set before the call. With
// `right` at 100 and a text 30 wide, drawing starts at 70.
static void draw_text_ending_at(std::string_view text, int right, int baseline, uint32_t color)
{
    draw_menu_text(text, right - mtb_string_width(text), baseline, color);
}

static void frame_rect(const Rect& rect, uint32_t color)
{
    set_fore_color(color);
    mtb_frame_rect(rect);
}

// Works on a copy, so the caller's rectangle keeps its size.
static Rect inset(Rect rect, int by)
{
    mtb_inset_rect(rect, by, by);
    return rect;
}

// Tells that more tools lie under the button.
static void draw_stack_mark(const Rect& bounds)
{
    // The triangle has legs of 4 pixels. For bounds that end at 32, 32 its corners are 27, 31 and
    // 31, 27 and 31, 31.
    const float right = bounds.right - 1, bottom = bounds.bottom - 1;
    const SmoothPoint corners[] = {{right - 4, bottom}, {right, bottom - 4}, {right, bottom}};
    paint_polygon(corners, 0x222222);
}

// The frame comes last, so that neither the ground nor the text can cover it.
static void draw_typed_text(TextEdit& edit, const Rect& field)
{
    fill_rect(field, look::field);
    mtb_text_edit_update(field, edit);
    frame_rect(field, look::black);
}

static void draw_slider_control(PaletteObject& control)
{
    if (!control.slider)
        return;
    // The slider keeps a flag of its own, which must agree with the control before draw_slider
    // reads it.
    control.slider->disabled = control.disabled;
    draw_slider(*control.slider);
    // A disabled slider shows no field, even if its text edit still exists.
    if (control.edit && !control.disabled)
        draw_typed_text(*control.edit, control.hit_bounds);
}

// A light frame goes all round first, then dark lines cover its top and left. These stop one pixel
// short, so the top right and bottom left corners stay light. When disabled, the pen draws in the
// gray pattern, with the value color set as its background.
static void draw_popup_edges(const Rect& r, bool disabled)
{
    constexpr uint32_t dark_edge = 0x363636, light_edge = 0xDADADA;
    set_back_color(look::value);
    mtb_pen_pattern(disabled ? gray_pattern : solid_pattern);
    set_fore_color(light_edge);
    mtb_frame_rect(r);
    set_fore_color(dark_edge);
    mtb_paint_rect(make_rect(r.top, r.left, r.top + 1, r.right - 1));
    mtb_paint_rect(make_rect(r.top, r.left, r.bottom - 1, r.left + 1));
    // Without this the gray pattern would carry over into whatever is drawn next.
    mtb_pen_normal();
}

static void draw_popup(const PaletteObject& popup)
{
    constexpr int large_popup = 18;     // from this height on it has the font of menus
    const Rect& bounds = popup.bounds;
    set_palette_font();
    if (popup.shows_label)
        draw_text_ending_at(popup.label, popup.title_bounds.right - 2, popup.title_bounds.bottom - 2, text_color(popup));
    fill_rect(bounds, look::value);
    draw_popup_edges(bounds, popup.disabled);

    const int width = rect_width(bounds), height = rect_height(bounds);
    // A popup hardly wider than high shows no item: at height 16 the text appears from width 22
    // on.
    if (!popup.menu || popup.disabled || width <= height + 5)
        return;
    // Must come before the item is shortened and measured, since both have to fit the font it is
    // drawn in.
    if (height >= large_popup)
        set_control_font(0, 0);
    // `chosen` counts from 0, the items of a menu from 1.
    const std::string item = mtb_get_menu_item_text(popup.menu.get(), popup.chosen + 1);
    // A separator as the chosen item shows as an empty popup.
    const std::string shown = shorten_text(item == "-" ? std::string() : item, width - 8);
    // Only an unshortened text is centered: one 40 wide in a popup of 100 starts at 30. A
    // shortened one starts 5 from the left.
    const int indent = shown == item ? (width - mtb_string_width(shown)) / 2 : 5;
    draw_menu_text(shown, bounds.left + indent, bounds.bottom - (height >= large_popup ? 6 : 4), look::black);
}

static void draw_text_readout(const PaletteObject& text)
{
    const int height = rect_height(text.bounds);
    // Heights 8 and 10 put the baseline 8 below the top, other heights 7. A marked readout keeps
    // its own color even when disabled.
    draw_menu_text(text.label, text.bounds.left, text.bounds.top + (height == 8 || height == 10 ? 8 : 7),
                   text.flags & control_marked ? text.color : text_color(text));
}

static void draw_button_title(const PaletteObject& button)
{
    constexpr uint32_t title_shadow = 0x404040;
    const int width = rect_width(button.bounds);
    // A title is left whole up to the full width of the button, but once it has to be cut it is
    // cut to 4 pixels less.
    const std::string title = mtb_string_width(button.label) > width ? shorten_text(button.label, width - 4) : button.label;
    const int left = button.bounds.left + (width - mtb_string_width(title)) / 2;
    // The shadow lies one pixel right of and below the title, and goes first so that the white
    // letters cover it.
    draw_menu_text(title, left + 1, button.bounds.bottom - 5, title_shadow);
    draw_menu_text(title, left, button.bounds.bottom - 6, look::white);
}

// Draws the label of a check box or radio button, and returns the place of its box.
static Rect draw_box_label(const PaletteObject& control)
{
    const int top = control.bounds.top, left = control.bounds.left;
    // The baseline is the last pixel row of the box, and the text starts 3 pixels to the right of
    // it.
    draw_menu_text(control.label, left + box_side + 3, top + box_side - 1, text_color(control));
    return make_rect(top, left, top + box_side, left + box_side);
}

static void draw_check_box(const PaletteObject& control)
{
    const Rect box = draw_box_label(control);
    const uint32_t color = text_color(control);
    fill_rect(box, box_color);
    frame_rect(box, color);
    // Pressing wins over `on`: while the button is held, a second frame replaces the cross.
    if (control.pressed) {
        frame_rect(inset(box, 1), color);
    } else if (control.on) {
        // The ends of the cross stay 0.8 inside the box: for a box from 20 to 30 the strokes run
        // from 20.8 to 29.2.
        const float top = box.top + 0.8f, left = box.left + 0.8f, bottom = box.bottom - 0.8f, right = box.right - 0.8f;
        const SmoothPoint falling[] = {{left, top}, {right, bottom}}, rising[] = {{left, bottom}, {right, top}};
        draw_smooth_line(falling, 1.1f, color);
        draw_smooth_line(rising, 1.1f, color);
    }
}

static void draw_radio_button(const PaletteObject& control)
{
    constexpr uint32_t disabled_ring = 0xB0B0B0;
    const Rect box = draw_box_label(control);
    // The ring has its own disabled color, while the label takes that of text_color.
    const uint32_t color = control.disabled ? disabled_ring : look::black;
    const auto circle = [&](const Rect& r, uint32_t face) { paint_smooth_oval(r.top, r.left, r.bottom, r.right, face, color); };
    circle(box, box_color);
    // As with check boxes, the pressed look hides the dot. The dot is the box inset by 3, so 4 of
    // its 10 pixels wide.
    if (control.pressed)
        circle(inset(box, 1), box_color);
    else if (control.on)
        circle(inset(box, 3), color);
}

static void draw_numeric_field(PaletteObject& field)
{
    draw_text_ending_at(field.label, field.bounds.left - 3, field.bounds.bottom - 5, text_color(field));       // in line with the number
    if (field.edit)
        draw_typed_text(*field.edit, field.bounds);
}

// Strips

constexpr int title_padding = 5;        // on each side of a title that has its own width

// Gives null for an index outside the strip, and callers skip such a menu or count it as 0 wide.
// An inserted menu is preferred; mtb_get_menu is asked only when there is none.
static const Menu* strip_menu(const PaletteObject& strip, int index)
{
    if (index < 0 || index >= int(strip.menu_ids.size()))
        return nullptr;
    const int16_t id = strip.menu_ids[size_t(index)];
    const Menu* inserted = mtb_get_menu_handle(id);
    return inserted ? inserted : mtb_get_menu(id);
}

// In a strip of equal cells, the name of a menu's resource may move its title.
static int title_shift(int16_t menu_id)
{
    // Stays 0 unless the name starts with a number that fits: "-3" gives -3, "Tools" gives 0, and
    // so does "+3", as from_chars takes no plus sign.
    int16_t shift = 0;
    if (const Resource* resource = mtb_get_resource_any(type_code("MENU"), menu_id))
        std::from_chars(resource->name.data(), resource->name.data() + resource->name.size(), shift);
    return shift;
}

Rect strip_title_rect(const PaletteObject& strip, int index)
{
    // Widths depend on the port and its font, so both are set here and the caller need not prepare
    // them.
    PortScope port(strip.palette ? strip.palette->window : mtb_get_port());
    StyleScope style;
    set_palette_font();
    const auto width_of = [&](int i) -> int {
        if (strip.title_width > 0)
            return strip.title_width;
        const Menu* menu = strip_menu(strip, i);
        return menu ? mtb_string_width(menu->title) + 2 * title_padding : 0;
    };
    // With an offset of 4 and equal cells of 50, title 2 starts 104 from the left of the strip.
    // Without a fixed width each cell is its title plus 10, and a missing menu takes no room.
    int left = strip.bounds.left + strip.title_offset;
    for (int i = 0; i < index; ++i)
        left += width_of(i);
    // The bottom pixel row is left out, because the strip's line runs there.
    return make_rect(strip.bounds.top, left, strip.bounds.bottom - 1, left + width_of(index));
}

static void draw_menu_strip(const PaletteObject& strip)
{
    const Rect& bounds = strip.bounds;
    fill_rect(bounds, look::panel);
    fill_rect(make_rect(bounds.bottom - 1, bounds.left, bounds.bottom, bounds.right), look::line);
    set_palette_font();
    const int count = int(strip.menu_ids.size());
    for (int i = 0; i < count; ++i) {
        const Menu* menu = strip_menu(strip, i);
        if (!menu)
            continue;
        const bool equal_cells = strip.title_width > 0;
        const int left = strip_title_rect(strip, i).left + (equal_cells ? title_shift(menu->id) : title_padding);
        // Only a title with an equal cell after it has to be cut. The last one has no neighbor to
        // run into, and cells of their own width already fit their titles.
        const bool is_cut = equal_cells && i + 1 < count;
        draw_menu_text(is_cut ? shorten_text(menu->title, strip.title_width - 2) : menu->title, left, bounds.bottom - 4,
                       look::black);
    }
}

void draw_control_text(PaletteObject& control)
{
    using enum ControlKind;
    StyleScope style;
    // Has to precede the switch: several of the functions below measure and draw in whatever font
    // is set.
    set_control_font(control.font, control.font_size);
    switch (control.kind) {
    case icon_button:
        if (control.stack)
            draw_stack_mark(control.bounds);
        return;
    case picture_area:
        if (const AreaContent* content = picture_area_draw_proc(control); content && content->draw_over)
            content->draw_over(control);
        return;
    case list:
        if (const ControlProcedure draw = list_draw_proc(control))
            draw(control);
        return;
    case scroll_bar:
        if (control.scroll_bar)
            mtb_draw_one_control(control.scroll_bar);
        return;
    case slider: return draw_slider_control(control);
    case popup: return draw_popup(control);
    case text_readout: return draw_text_readout(control);
    case push_button: return draw_button_title(control);
    case check_box: return draw_check_box(control);
    case radio_button: return draw_radio_button(control);
    case menu_strip: return draw_menu_strip(control);
    case numeric_field: return draw_numeric_field(control);
    // Other kinds have nothing to draw in this pass.
    default: return;
    }
}

}  // namespace canvora
