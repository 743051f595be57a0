/*
 * Paints the two ruler strips with ticks, labels and guide markers, and the picture in the corner
 * between them. draw_rulers saves the port's state, sets font and color, and calls draw_ruler for
 * each strip; that clips to the strip and draws background, ticks, edge and markers on top of each
 * other in this order. Where the ticks lie comes from ruler_scale and the origin's place in the
 * window. The helpers rely on the font, color and clip set by their callers.
 */
#include "palettes/rulers/ruler_drawing.h"

#include "foundation/dialogs/units.h"
#include "palettes/rulers/guide_lines.h"
#include "picture/document/picture.h"
#include "platform/base/bytes.h"
#include "platform/controls/look.h"
#include "platform/files/resources.h"
#include "platform/windows/windows.h"

#include <cmath>

namespace canvora {

constexpr int16_t corner_picture = 149;
constexpr int palette_font = 3, label_size = 9, fraction_size = 7;
constexpr int digit_width = 8, digit_height = 9;        // of the left ruler, which has its digits one below the other

// Of tick `index` within a major interval, from the ruler's inner edge. One with a label crosses the whole ruler.
static int tick_length(int units, int index, int subdivisions)
{
    // The start of a major interval that gets no label. One with a label never comes here, as its
    // tick crosses the ruler.
    if (index == 0)
        return 7;
    switch (units) {
    case unit_inches: {
        // Puts 4, 8 or 16 subdivisions on one scale: tick 2 of 8 is 4 sixteenths, a quarter inch,
        // and gets length 5.
        const int sixteenths = index * 16 / subdivisions;
        return sixteenths % 8 == 0 ? 7 : sixteenths % 4 == 0 ? 5 : sixteenths % 2 == 0 ? 4 : 2;
    }
    case unit_cm: return index % 5 == 0 ? 6 : 4;
    case unit_points: case unit_picas: return index % 3 == 0 ? 6 : 4;
    default: return 4;
    }
}

static void draw_text(int h, int v, std::string_view text)
{
    mtb_move_to(h, v);
    mtb_draw_string(text);
}

static void draw_label(Ruler ruler, const Rect& strip, int tick, const std::string& label)
{
    if (ruler == Ruler::top)
        return draw_text(tick + 2, strip.bottom - 6, label);
    for (size_t i = 0; i < label.size(); ++i) {
        // Each digit is centered in a column 8 pixels wide, so one that is 6 wide moves in by 1.
        const std::string digit = label.substr(i, 1);
        draw_text(strip.left + 1 + (digit_width - mtb_string_width(digit)) / 2, tick + 1 + int(i + 1) * digit_height, digit);
    }
}

// From its tick to where the next label may begin.
static int label_length(Ruler ruler, const std::string& label)
{
    return ruler == Ruler::top ? mtb_string_width(label) + 4 : int(label.size()) * digit_height + 2;
}

static void draw_tick_fraction(Ruler ruler, const Rect& strip, int tick)
{
    mtb_text_size(fraction_size);
    if (ruler == Ruler::top) {
        draw_text(tick + 2, strip.bottom - 7, "1/2");
    } else {
        // Upright there is no room for the text, so the half is put together from a 1, a bar and a
        // 2.
        draw_text(strip.left + 2, tick + 7, "1");
        fill_rect(make_rect(tick + 8, strip.left + 2, tick + 9, strip.left + 6), look::line);
        draw_text(strip.left + 2, tick + 15, "2");
    }
    // The next label is drawn by the same loop and expects the normal size.
    mtb_text_size(label_size);
}

static void draw_ruler_ticks(const Picture& document, Ruler ruler, const Rect& strip)
{
    const RulerScale scale = ruler_scale(document);
    const int units = document.rulers.units, start = along(ruler, Point{strip.top, strip.left});
    const int end = along(ruler, Point{strip.bottom, strip.right});
    // The length of one minor interval in window pixels. It stays a double so that errors don't
    // add up along the ruler.
    const double origin = along(ruler, ruler_origin_in_window(document)), step = scale.minor_pixels() * view_scale(document.view);
    // Halves are labelled when an inch is so long that the picture could lie between two labels.
    const bool labels_halves = units == unit_inches && scale.major_units == 1 &&
                               step * scale.subdivisions > guide_limit(document, ruler);
    const auto label_of = [&](int64_t k) {
        // Labels grow in both directions from the origin and carry no sign. With 5 subdivisions
        // and a major interval of 50, k = -10 gives 100.
        return std::to_string(std::abs(k) / scale.subdivisions * int64_t(scale.major_units));
    };
    // The first tick may lie before the strip, so that its label can still reach in; the clip cuts
    // the rest. The last lies before the end. With origin 40, step 10 and a strip from 15 to 100,
    // k runs from -3 to 5, from pixel 10 to 90.
    const auto first = int64_t(std::floor((start - origin) / step)), last = int64_t(std::ceil((end - origin) / step)) - 1;
    // Numbers grow away from the origin, so the longest label is found at one of the two ends.
    const int longest_label = std::max(label_length(ruler, label_of(first)), label_length(ruler, label_of(last)));
    // Labels go on every so many major ticks that the longest one fits between them. With a step
    // of 4, 10 subdivisions and a label of 50 pixels, 50 / 40 is rounded up to 2, and every 20th
    // tick gets a label.
    const auto labelled = scale.subdivisions * int64_t(std::ceil(longest_label / (step * scale.subdivisions)));
    for (int64_t k = first; k <= last; ++k) {
        // abs makes the pattern of long and short ticks the same on both sides of the origin.
        const int tick = window_pixel(origin + double(k) * step), index = int(std::abs(k) % scale.subdivisions);
        const int length = k % labelled == 0 ? ruler_thickness : tick_length(units, index, scale.subdivisions);
        fill_rect(ruler == Ruler::top ? make_rect(strip.bottom - length, tick, strip.bottom, tick + 1)
                                      : make_rect(tick, strip.right - length, tick + 1, strip.right),
                  look::edge);
        if (k % labelled == 0)
            draw_label(ruler, strip, tick, label_of(k));
        else if (labels_halves && 2 * index == scale.subdivisions)
            draw_tick_fraction(ruler, strip, tick);
    }
}

static void draw_inner_edge(Ruler ruler, const Rect& r)
{
    fill_rect(ruler == Ruler::top ? make_rect(r.bottom - 1, r.left, r.bottom, r.right)
                                  : make_rect(r.top, r.right - 1, r.bottom, r.right),
              look::black);
}

static bool is_being_drawn(const Port& port, const Rect& rect)
{
    Region part;
    mtb_rect_region(part, rect);
    // During an update only the part inside the update clip counts, and a strip outside it is
    // skipped. Otherwise the whole rectangle counts.
    if (port.updating)
        mtb_intersect_region(part, port.update_clip, part);
    return !mtb_empty_region(part);
}

static void draw_ruler(const Picture& document, Ruler ruler)
{
    const Rect strip = ruler_rect(document, ruler);
    if (!is_being_drawn(*mtb_get_port(), strip))
        return;
    // Ticks and labels may begin outside the strip. The clip stays set on return, and draw_rulers
    // puts the old one back.
    mtb_clip_rect(strip);
    fill_rect(strip, look::raised);
    draw_ruler_ticks(document, ruler, strip);
    draw_inner_edge(ruler, strip);
    if (document.guides.shown) {
        for (const Guide& guide : guides_of(document, ruler))
            draw_guide_marker(document, ruler, guide);
    }
}

void draw_rulers(Picture& document)
{
    Port& port = *mtb_get_port();
    const Region clip = port.clip;
    const int font = port.font, size = port.font_size;
    const uint32_t color = port.fore;
    const Resource* corner = mtb_get_resource_any(type_code("PICT"), corner_picture);
    // Drawn before the strips, while the caller's clip still holds. Without the resource the
    // corner is left out.
    if (corner && is_being_drawn(port, ruler_corner_rect(document)))
        mtb_draw_picture(corner->data, ruler_corner_rect(document));
    mtb_text_font(palette_font);
    mtb_text_size(label_size);
    set_fore_color(look::black);
    for (const Ruler ruler : both_rulers)
        draw_ruler(document, ruler);
    mtb_text_font(font);
    mtb_text_size(size);
    set_fore_color(color);
    mtb_set_clip(clip);
}

}  // namespace canvora
