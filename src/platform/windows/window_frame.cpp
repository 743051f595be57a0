/*
 * Derives what surrounds a window from its kind, its origin and the size of its port, and paints
 * the title bar into the window's own map. The frame, the bands and the title drawing build on the
 * widths from frame_sides, so a change there has to be followed in each. The screen reads the
 * bands and the title's map when it composes; drawing the title only marks its strip as damaged.
 */
#include "platform/controls/control_drawing.h"
#include "platform/controls/look.h"
#include "platform/windows/screen.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <span>

namespace canvora {

static bool is_palette(const Window& window)
{
    return window.proc == palette_proc || window.proc == palette_zoom_proc;
}

bool has_title_bar(const Window& window)
{
    return &window != full_screen_window() && window.proc != plain_box && window.proc != dialog_proc;
}

FrameSides frame_sides(const Window& window)
{
    if (&window == full_screen_window())
        return {};
    // A palette's title bar includes its upper outline, so that palettes below each other share it.
    if (is_palette(window))
        return {look::palette_title_height, 1, 1, 4};
    const int shadow = window.proc == dialog_proc || window.proc == movable_dialog_proc ? 2 : 1;
    // The rows of a title bar include a line at the top and one at the bottom, with
    // title_bar_height - 1 rows between them.
    return {has_title_bar(window) ? look::title_bar_height + 1 : 1, 1, shadow, shadow};
}

Rect content_rect(const Window& window)
{
    const Point corner = window.origin;
    return make_rect(corner.v, corner.h, corner.v + rect_height(window.port_rect), corner.h + rect_width(window.port_rect));
}

Rect window_frame(const Window* window)
{
    const Rect content = content_rect(*window);
    const FrameSides sides = frame_sides(*window);
    return make_rect(content.top - sides.top, content.left - sides.left, content.bottom + sides.bottom,
                     content.right + sides.right);
}

FrameBands frame_bands(const Window& window)
{
    const Rect content = content_rect(window), frame = window_frame(&window);
    FrameBands result;
    // A palette with its title bar takes six of the seven places: left, bottom, three shades and
    // the outer line. More bands need a larger array in FrameBands.
    const auto add = [&](const Rect& rect, uint32_t rgb) { result.bands[result.count++] = {rect, rgb}; };
    if (!has_title_bar(window))
        add(make_rect(frame.top, frame.left, content.top, frame.right), look::line);
    add(make_rect(content.top, frame.left, content.bottom, content.left), look::line);
    add(make_rect(content.bottom, frame.left, frame.bottom, frame.right), look::line);
    int right = content.right;
    if (is_palette(window)) {
        // Three shades of one unit each and the line after them make up the 4 that frame_sides
        // gives a palette on the right.
        for (uint32_t rgb : {0x8C8C8C, 0x7A7A7A, 0x686868}) {
            add(make_rect(content.top, right, content.bottom, right + 1), rgb);
            ++right;
        }
    }
    add(make_rect(content.top, right, content.bottom, frame.right), look::line);
    return result;
}

// Signs of the title bar, a row of 16 bits each.
static constexpr uint16_t document_cross[] = {0xC300, 0x6600, 0x3C00, 0x1800, 0x3C00, 0x6600, 0xC300, 0x8100};
static constexpr uint16_t palette_cross[] = {0xCC00, 0x7800, 0x3000, 0x7800, 0xCC00, 0x8400};
static constexpr uint16_t zoom_box[] = {0xFF80, 0xFF80, 0x8080, 0x8080, 0x8080, 0x8080, 0x8080, 0x8080, 0xFF80};

static void draw_sign(std::span<const uint16_t> rows, int top, int left, uint32_t rgb)
{
    for (size_t row = 0; row < rows.size(); ++row) {
        for (int column = 0; column < 16; ++column) {
            // The shift binds before the `&`, so the highest bit is the leftmost column: 0x8000
            // sets column 0, and 0x0001 sets column 15.
            if (rows[row] << column & 0x8000)
                fill_rect(make_rect(top + row, left + column, top + row + 1, left + column + 1), rgb);
        }
    }
}

// Measures in the current font, so callers set font and weight first.
static std::string fit_text(const std::string& text, int width)
{
    if (mtb_string_width(text) <= width)
        return text;
    std::string cut = text;
    while (!cut.empty()) {
        // Drops a whole UTF-8 character: for é, C3 A9, this loop takes A9 and the step after it
        // C3.
        while (!cut.empty() && (cut.back() & 0xC0) == 0x80)
            cut.pop_back();
        if (!cut.empty())
            cut.pop_back();
        if (mtb_string_width(cut + "…") <= width)
            return cut + "…";
    }
    return {};
}

static void draw_palette_title(const Window& window, int width, uint32_t ink)
{
    if (window.has_close_box)
        draw_sign(palette_cross, 5, 6, ink);
    const bool zooms = window.proc == palette_zoom_proc;
    if (zooms)
        draw_arrow(window.zoomed ? Arrow::up : Arrow::down, 7, width - 13, 7, ink);
    mtb_text_font(3);
    text_bold(true);
    mtb_move_to(19, 12);
    // Leaves 16 units for the arrow, or a margin of 6: a width of 120 gives the text 85 or 95.
    mtb_draw_string(fit_text(window.title, width - 19 - (zooms ? 16 : 6)));
}

static void draw_window_title(const Window& window, int width, bool active, uint32_t ink)
{
    constexpr int box_space = 24;
    if (active && window.has_close_box)
        draw_sign(document_cross, 7, 8, ink);
    if (active && window.proc == document_proc)
        draw_sign(zoom_box, 7, width - 17, ink);
    mtb_text_font(0);
    text_bold(true);
    // Both sides stay free even when an inactive window shows no signs, so the title doesn't jump
    // on activation. A width of 200 leaves 152, and a text of 100 starts at 50.
    const std::string text = fit_text(window.title, width - 2 * box_space);
    mtb_move_to((width - mtb_string_width(text)) / 2, 16);
    mtb_draw_string(text);
}

bool make_title_bar(Window& window)
{
    const Rect bar = make_rect(0, 0, frame_sides(window).top, rect_width(window_frame(&window)));
    // New pixels are made only when the bar's bounds have changed; a window without a title bar
    // counts as success.
    return !has_title_bar(window) || window.title_bar.bounds == bar || make_pixels(window.title_bar, bar, look::line);
}

void draw_title_bar(Window& window, int pressed_part)
{
    if (!has_title_bar(window) || !make_title_bar(window))
        return;
    const Rect frame = window_frame(&window), bar = window.title_bar.bounds;
    const FrameSides sides = frame_sides(window);
    Port port;
    port.map = &window.title_bar;
    port.port_rect = bar;
    // Declared after `port`, so it ends while the port still exists.
    const PortScope scope(&port);
    const bool active = window.highlighted, palette = is_palette(window);
    // A palette's bar runs on above the three shades, which begin only below it, and leaves just
    // the outline at the right.
    const int shadow = palette ? 1 : sides.right;
    fill_rect(bar, look::line);
    fill_rect(make_rect(1, 1, sides.top - (palette ? 0 : 1), bar.right - shadow),
              active ? look::title : look::title_inactive);
    const int box = palette ? look::palette_title_height : look::title_bar_height;
    // Painted before the signs, so they lie on top. A part other than in_go_away and 0 means the
    // box at the right.
    if (pressed_part == in_go_away)
        fill_rect(make_rect(1, 1, box, box), look::pressed);
    else if (pressed_part)
        fill_rect(make_rect(1, bar.right - shadow - box + 1, box, bar.right - shadow), look::pressed);
    const uint32_t ink = active ? look::value : look::title_inactive_text;
    set_fore_color(ink);
    if (palette)
        draw_palette_title(window, bar.right, ink);
    else
        draw_window_title(window, bar.right - shadow + 1, active, ink);
    damage_screen(make_rect(frame.top, frame.left, frame.top + sides.top, frame.right));
}

// Two strips of 15 at the right and bottom, for the scroll bars, and the corner between them.
void mtb_draw_grow_icon(Window* window)
{
    const PortScope scope(window);
    const Rect r = window->port_rect;
    const int top = r.bottom - 15, left = r.right - 15;
    // An inactive window has both strips painted over in full; an active one gets only the lines
    // and the corner, so its scroll bars stay.
    if (!window->highlighted) {
        fill_rect(make_rect(r.top, left, r.bottom, r.right), desk_color);
        fill_rect(make_rect(top, r.left, r.bottom, r.right), desk_color);
        return;
    }
    fill_rect(make_rect(r.top, left, r.bottom, left + 1), look::edge);
    fill_rect(make_rect(top, r.left, top + 1, r.right), look::edge);
    fill_rect(make_rect(top + 1, left + 1, r.bottom, r.right), look::panel);
    // Rising diagonals that end at column 12: the one from 4 has 9 dots, from 7 it is 6, and from
    // 10 it is 3.
    for (int start : {4, 7, 10}) {
        for (int h = start, v = 12; h <= 12; ++h, --v)
            fill_rect(make_rect(top + v, left + h, top + v + 1, left + h + 1), look::edge);
    }
}

}  // namespace canvora
