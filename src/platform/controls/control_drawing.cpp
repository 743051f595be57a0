/*
 * Draws controls, and the frames that lists and palettes share with them, in the current port.
 * draw_control saves the port's style in a StyleScope, sets the font and chooses a drawer by proc;
 * the drawers read the control's highlight, value and focus and change nothing in it. Titles are
 * measured in the port's font, so the font must be set before a drawer runs. Focus rings lie
 * outside the control's rectangle, up to 3 units, and controls.cpp relies on that distance when it
 * erases.
 */
#include "platform/controls/control_drawing.h"

#include "platform/controls/look.h"
#include "platform/controls/menus.h"
#include "platform/controls/text_lines.h"

#include <algorithm>

namespace canvora {

StyleScope::StyleScope() : port(mtb_get_port())
{
    pen = port->pen;
    pen_width = port->pen_width;
    pen_height = port->pen_height;
    pen_mode = port->pen_mode;
    std::copy_n(port->pattern, 8, pattern);
    fore = port->fore;
    back = port->back;
    font = port->font;
    font_size = port->font_size;
    text_mode = port->text_mode;
    bold = port->bold;
    // Comes last, because it resets pen fields that had to be saved first.
    mtb_pen_normal();
}

StyleScope::~StyleScope()
{
    // Restores the port that was current at construction, even if another one is current by now,
    // so that port must still exist. The clip isn't among the saved fields; code that changes it
    // restores it itself.
    port->pen = pen;
    port->pen_width = pen_width;
    port->pen_height = pen_height;
    port->pen_mode = pen_mode;
    std::copy_n(pattern, 8, port->pattern);
    port->fore = fore;
    port->back = back;
    port->font = font;
    port->font_size = font_size;
    port->text_mode = text_mode;
    port->bold = bold;
}

void draw_menu_text(std::string_view text, int h, int baseline, uint32_t rgb)
{
    set_fore_color(rgb);
    mtb_move_to(h, baseline);
    mtb_draw_string(text);
}

static int port_scale()
{
    const Port* port = mtb_get_port();
    return port->map ? port->map->scale : 1;
}

void draw_arrow(Arrow arrow, int v, int h, int long_side, uint32_t rgb)
{
    // At scale 1 the triangle is built from strips one unit thick. A long side of 5 gives depth 3,
    // and for an arrow up the insets 2, 1, 0 leave strips 1, 3 and 5 units long; for one down the
    // order is reversed.
    const int depth = (long_side + 1) / 2;
    const bool upright = arrow == Arrow::up || arrow == Arrow::down;
    const bool tip_first = arrow == Arrow::up || arrow == Arrow::left;
    if (port_scale() == 1) {
        for (int i = 0; i < depth; ++i) {
            const int inset = tip_first ? depth - 1 - i : i;
            if (upright)
                fill_rect(make_rect(v + i, h + inset, v + i + 1, h + long_side - inset), rgb);
            else
                fill_rect(make_rect(v + inset, h + i, v + long_side - inset, h + i + 1), rgb);
        }
        return;
    }
    const float side = float(long_side), tip = tip_first ? 0 : float(depth), base = float(depth) - tip;
    SmoothPoint points[3] = {{base, 0}, {tip, side / 2}, {base, side}};    // across the depth, along the side
    // The points hold the depth in h and the side in v, which suits left and right; up and down
    // swap the two. An arrow down of 5 gets its tip at h + 2.5, v + 3.
    for (SmoothPoint& p : points)
        p = upright ? SmoothPoint{h + p.v, v + p.h} : SmoothPoint{h + p.h, v + p.v};
    paint_polygon(points, rgb);
}

void fill_around(const Rect& r, int width, uint32_t rgb)
{
    // The upper and lower strips include the corners and the side strips stop short of them, so no
    // corner is painted twice.
    fill_rect(make_rect(r.top - width, r.left - width, r.top, r.right + width), rgb);
    fill_rect(make_rect(r.bottom, r.left - width, r.bottom + width, r.right + width), rgb);
    fill_rect(make_rect(r.top, r.left - width, r.bottom, r.left), rgb);
    fill_rect(make_rect(r.top, r.right, r.bottom, r.right + width), rgb);
}

void draw_focus_frame(const Rect& around) { fill_around(around, 2, look::ink); }

void draw_etched_line(int left, int right, int v)
{
    fill_rect(make_rect(v, left, v + 1, right), look::rule);
    fill_rect(make_rect(v + 1, left, v + 2, right), look::raised);
}

static void frame_rect(const Rect& r, uint32_t rgb)
{
    // A scope of its own, since callers may hold none: the color doesn't leak out, and the pen is
    // back to normal size for the frame.
    StyleScope style;
    set_fore_color(rgb);
    mtb_frame_rect(r);
}

void draw_group_frame(const Rect& rect, std::string_view title)
{
    StyleScope style;
    frame_rect(rect, look::rule);
    frame_rect(make_rect(rect.top + 1, rect.left + 1, rect.bottom + 1, rect.right + 1), look::raised);
    if (title.empty())
        return;
    const int left = rect.left + 6, top = rect.top - 6;
    // Clears a gap in both top lines, 3 units wider than the title on either side. With rect.left
    // 10 and a title of 40 units the gap runs from 16 to 62 and the text starts at 19.
    fill_rect(make_rect(top, left, top + 12, left + mtb_string_width(title) + 6), mtb_get_port()->back);
    draw_menu_text(title, left + 3, top + 10, look::black);
}

void draw_field_frame(const Rect& rect, bool enabled)
{
    fill_rect(rect, enabled ? look::field : look::panel);
    frame_rect(rect, enabled ? look::edge : look::rule);
}

// Erased first: smooth edges drawn twice grow darker.
static void draw_push_button(const Control& c)
{
    const Rect& r = c.rect;
    const uint32_t back = mtb_get_port()->back;
    // control_inactive isn't 0 either, so it is ruled out before a highlight counts as pressed.
    const bool off = c.highlight == control_inactive, held = !off && c.highlight != 0;
    if (c.focused) {
        // The larger shape in ink and the smaller one in the background color leave a ring 2 units
        // wide with a gap of 1. The second also clears the old face, so fill_rect isn't needed
        // here.
        paint_smooth_round_rect(make_rect(r.top - 3, r.left - 3, r.bottom + 3, r.right + 3), 7, look::ink, look::ink);
        paint_smooth_round_rect(make_rect(r.top - 1, r.left - 1, r.bottom + 1, r.right + 1), 5, back, back);
    } else {
        fill_rect(r, back);
    }
    uint32_t face = look::raised, frame = look::edge, text = look::black;
    if (off) {
        face = look::panel, frame = look::rule, text = look::dim;
    } else if (c.is_default) {
        face = held ? look::ink_frame : look::ink, frame = look::ink_frame, text = look::white;
    } else if (held) {
        face = look::pressed, frame = look::title, text = look::white;
    }
    paint_smooth_round_rect(r, 4, face, frame);
    const std::string title = shorten_text(c.title, rect_width(r) - 8);
    const int h = r.left + (rect_width(r) - mtb_string_width(title)) / 2;
    // The layout is made for a height of 24 with the baseline at 16; a button of 20 shifts it by
    // -2, to 14.
    draw_menu_text(title, h, r.top + (rect_height(r) - 24) / 2 + 16, text);
}

static void draw_tick(const Control& c, float v, float h, uint32_t mark)
{
    if (c.value == 0)
        return;
    // The mixed state: a bar of 8 by 2 in the middle of the box of 14.
    if (c.value > 1) {
        fill_rect(make_rect(int(v) + 6, int(h) + 3, int(v) + 8, int(h) + 11), mark);
        return;
    }
    const SmoothPoint tick[] = {{h + 3.5f, v + 7.3f}, {h + 6, v + 9.8f}, {h + 10.7f, v + 4.2f}};
    draw_smooth_line(tick, 2, mark);
}

static void draw_check_or_radio(const Control& c)
{
    constexpr int size = 14;
    const uint32_t back = mtb_get_port()->back;
    const bool off = c.highlight == control_inactive, held = !off && c.highlight != 0;
    const int top = c.rect.top + (rect_height(c.rect) - size) / 2, left = c.rect.left;
    const Rect box = make_rect(top, left, top + size, left + size);
    const uint32_t face = off ? look::panel : held ? look::held : look::value;
    const uint32_t frame = off ? look::rule : look::edge, mark = off ? look::dim : look::ink;

    // outer_rect in controls.cpp adds the same 2 units below. The focus ring reaches further left
    // than this fill, so set_control_focus erases it before the focus goes.
    fill_rect(make_rect(c.rect.top, left, c.rect.bottom + 2, c.rect.right), back);     // some letters reach below
    if (c.proc == check_box_proc) {
        if (c.focused)
            draw_focus_frame(make_rect(top - 1, left - 1, top + size + 1, left + size + 1));
        fill_rect(box, face);
        frame_rect(box, frame);
        draw_tick(c, float(top), float(left), mark);
    } else {
        const auto oval = [&](float grow, uint32_t inside, uint32_t edge) {
            paint_smooth_oval(top - grow, left - grow, top + size + grow, left + size + grow, inside, edge);
        };
        if (c.focused) {
            // Largest first, as the later ovals cover the earlier ones. The dot of a set radio
            // button, at -4, is 14 - 8 = 6 units across.
            oval(3, look::ink, look::ink);
            oval(1, back, back);
        }
        oval(0, face, frame);
        if (c.value != 0)
            oval(-4, mark, mark);
    }
    const std::string title = shorten_text(c.title, rect_width(c.rect) - 20);
    draw_menu_text(title, left + 20, top + 12, off ? look::dim : look::black);
}

static void draw_popup(const Control& c)
{
    const Rect& r = c.rect;
    const bool off = c.highlight == control_inactive, open = !off && c.highlight != 0;
    fill_rect(r, off ? look::panel : open ? look::pale : look::value);
    frame_rect(r, off ? look::rule : look::edge);
    if (c.focused)
        draw_focus_frame(r);
    const uint32_t mark = off ? look::dim : look::black;
    const std::string text = c.menu ? mtb_get_menu_item_text(c.menu.get(), c.value) : c.title;
    // Text and arrows are placed for a height of 22 and move by half the difference. The arrows
    // take units 7 to 10 and 12 to 15, evenly about the middle at 11. The text may reach to 20
    // units from the right edge, 6 short of the arrows.
    const int drop = (rect_height(r) - 22) / 2;
    draw_menu_text(shorten_text(text, rect_width(r) - 26), r.left + 6, r.top + drop + 15, mark);
    draw_arrow(Arrow::up, r.top + drop + 7, r.right - 14, 5, mark);
    draw_arrow(Arrow::down, r.top + drop + 12, r.right - 14, 5, mark);
}

void draw_control(const Control& control)
{
    StyleScope style;
    mtb_text_font(0);
    mtb_text_size(0);
    text_bold(false);
    switch (control.proc) {
    case check_box_proc:
    case radio_button_proc: draw_check_or_radio(control); break;
    case scroll_bar_proc: draw_scroll_bar(control); break;
    case popup_proc: draw_popup(control); break;
    // An unknown proc is drawn as a push button.
    default: draw_push_button(control); break;
    }
}

}  // namespace canvora
