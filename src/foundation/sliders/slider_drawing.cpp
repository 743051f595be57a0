/*
 * Paints a slider in layers: the body first, then the label, then the read-out. draw_slider paints
 * all three in the current port, while redraw_slider, draw_slider_body and update_slider_readout
 * switch to the slider's own window and first clear the background that the layers don't cover
 * themselves. Two members tie the calls together: thumb_pos has to match the bound value before
 * the body is painted, and readout_chars keeps the length of the last text so that the next call
 * can erase it.
 */
#include "foundation/basics/text.h"
#include "foundation/dialogs/number_fields.h"
#include "foundation/sliders/palette_font.h"
#include "foundation/sliders/slider.h"
#include "platform/controls/control_drawing.h"
#include "platform/controls/look.h"
#include "platform/controls/text_lines.h"

// Windows keep their pixels and are shown between events, so a slider is always drawn whole
// and never flickers.

namespace canvora {

constexpr uint32_t light_gray = 0xDDDDDD, medium_gray = 0xAAAAAA, dark_gray = 0x777777;
constexpr uint32_t border_shadow = 0x555555, border_light = 0xE0E0E0;
constexpr int boxed_readout_width = 30, readout_digit_width = 6;

static uint32_t line_color(const Slider& slider) { return slider.disabled ? dark_gray : look::black; }

static void fill(int top, int left, int bottom, int right, uint32_t rgb)
{
    fill_rect(make_rect(top, left, bottom, right), rgb);
}

static void paint_background(const Slider& slider, const Rect& rect)
{
    if (slider.background_proc)
        slider.background_proc(rect);
    else
        mtb_erase_rect(rect);
}

Rect slider_body_rect(const Slider& slider)
{
    Rect body = slider.frame;
    mtb_inset_rect(body, -3, -3);
    return body;
}

// Without a box the width follows the text that was drawn last, not the one about to be drawn: 4
// characters give 5 + 4 * 6 = 29 pixels.
Rect slider_readout_rect(const Slider& slider)
{
    const Rect& frame = slider.frame;
    const int width = slider.boxed_readout ? boxed_readout_width : 5 + slider.readout_chars * readout_digit_width;
    return make_rect(frame.top - 3, frame.right + 5, frame.bottom + 3, frame.right + 5 + width);
}

// The shadow is painted after the light edges and so wins the top right and bottom left corners,
// where the lines meet.
static void draw_slider_border(const Rect& r)
{
    fill(r.bottom - 1, r.left, r.bottom, r.right, border_light);
    fill(r.top, r.right - 1, r.bottom, r.right, border_light);
    fill(r.top, r.left, r.top + 1, r.right, border_shadow);
    fill(r.top, r.left, r.bottom, r.left + 1, border_shadow);
}

static void draw_step_box(const Slider& slider, int direction)
{
    const Rect &frame = slider.frame, &track = slider.track;
    // Each box ends one pixel short of the track, which spares the line that paint_body has drawn
    // around it.
    const Rect box = direction < 0 ? make_rect(frame.top, frame.left, frame.bottom, track.left - 1)
                                   : make_rect(frame.top, track.right + 1, frame.bottom, frame.right);
    // Each of the three fills is smaller than the last. What stays uncovered forms the raised
    // edge: the first color at the bottom and right, white at the top and left.
    fill_rect(box, slider.disabled ? light_gray : dark_gray);
    fill(box.top, box.left, box.bottom - 1, box.right - 1, look::white);
    fill(box.top + 1, box.left + 1, box.bottom - 1, box.right - 1, light_gray);
    const int base = direction < 0 ? track.left - 3 : track.right + 2;
    // The arrow consists of upright strokes that start beside the track and move away from it. The
    // inset grows at every other column, so a frame 10 high gets strokes of 8, 6, 6, 4, 4, 2 and 2
    // pixels.
    for (int column = 0, inset = 1; 2 * inset < rect_height(frame); inset += ++column % 2) {
        const int x = base + direction * column;
        fill(frame.top + inset, x, frame.bottom - inset, x + 1, look::ink);
    }
    // Inverting comes last so that it takes in the edges and the arrow. A pressed_box of 0 matches
    // neither direction.
    if (slider.pressed_box == direction)
        mtb_invert_rect(box);
}

static void draw_thumb(const Rect& rect)
{
    // White, pale blue, gray, dark blue and black.
    static constexpr std::string_view rows[] = {
        "   w   ",
        "  wp#  ",
        " wpgb# ",
        "wpgggb#",
        "wggggg#",
        "wggggg#",
        "#######",
    };
    for (int y = 0; y < 7; ++y) {
        for (int x = 0; x < 7; ++x) {
            const char dot = rows[y][size_t(x)];
            const uint32_t rgb = dot == 'w' ? look::white : dot == 'p' ? look::pale : dot == 'g' ? medium_gray
                               : dot == 'b' ? look::ink : look::black;
            // Blanks leave the track visible around the thumb. The picture starts one pixel above
            // the top of `rect`.
            if (dot != ' ')
                fill(rect.top - 1 + y, rect.left + x, rect.top + y, rect.left + x + 1, rgb);
        }
    }
}

// Takes thumb_pos as it stands; syncing is up to the caller. The frame's fill has to precede the
// track, the boxes and the thumb, which it would wipe out, and the thumb comes last because it
// overlaps the track.
static void paint_body(const Slider& slider)
{
    const Rect& track = slider.track;
    fill_around(slider.frame, 1, line_color(slider));
    fill_rect(slider.frame, light_gray);
    draw_slider_border(slider_body_rect(slider));
    fill_around(track, 1, line_color(slider));
    if (!slider.disabled)
        fill(track.top, track.left, track.bottom, track.left + slider.thumb_pos, dark_gray);
    draw_step_box(slider, -1);
    draw_step_box(slider, 1);
    draw_thumb(slider_thumb_rect(slider));
}

// Numbers end in one column. One that is too long for the box loses its decimals, then its digits
// are set closer.
static void draw_boxed_number(std::string_view text, int left, int baseline)
{
    constexpr int room = boxed_readout_width - 3;
    // If there is no separator, find returns npos and substr keeps the whole text.
    if (mtb_string_width(text) > room)
        text = trim_leading_spaces(text.substr(0, text.find(decimal_separator())));
    // Aligned to the right within four digits, 24 pixels: a text 18 wide starts 6 to the right of
    // `left`, and one of 24 to 27 starts at `left` itself.
    if (const int width = mtb_string_width(text); width <= room)
        return draw_menu_text(text, left + std::max(0, 4 * readout_digit_width - width), baseline, mtb_get_port()->fore);
    // Six bytes get 27 / 6 = 4 pixels each. Places count bytes, so a longer character takes up
    // several of them, and whatever would start at pixel 26 or beyond is dropped.
    const int advance = std::max(1, room / int(text.size()));
    for (size_t at = 0; at < text.size() && int(at) * advance < room - 1; at = next_character(text, at)) {
        mtb_move_to(left + int(at) * advance, baseline);
        mtb_draw_string(text.substr(at, next_character(text, at) - at));
    }
}

static void paint_readout(Slider& slider)
{
    if (!slider.readout_proc || !slider.value)
        return;
    const std::string text = slider.readout_proc(*slider.value, true);
    const Rect& frame = slider.frame;
    set_readout_font();
    set_fore_color(line_color(slider));
    if (slider.boxed_readout) {
        Rect inside = slider_readout_rect(slider);
        mtb_inset_rect(inside, 1, 1);
        fill_around(inside, 1, line_color(slider));
        fill_rect(inside, light_gray);
        draw_boxed_number(text, frame.right + 7, frame.bottom);
    } else {
        mtb_move_to(frame.right + 7, frame.bottom);
        mtb_draw_string(text);
    }
    // Set only after drawing, since until then it describes the text still on the screen.
    slider.readout_chars = std::max(2, int(text.size()));
}

// The place of the label; sets its font, which in a dialog is that of the other labels.
static Rect prepare_label(const Slider& slider)
{
    if (slider.in_dialog)
        set_dialog_label_font();
    else
        set_palette_font();
    // The font must be set by now, because the width of the label is measured with it.
    const int right = slider.frame.left - (slider.in_dialog ? 10 : 5), baseline = slider.frame.bottom + 1;
    return make_rect(baseline - 11, right - mtb_string_width(slider.label), baseline + 3, right);
}

void draw_slider(Slider& slider)
{
    StyleScope style;
    // Both the dark part of the track and the thumb are drawn from thumb_pos, so a value changed
    // elsewhere has to reach it first.
    sync_slider_thumb(slider);
    paint_body(slider);
    if (!slider.label.empty()) {
        mtb_move_to(prepare_label(slider).left, slider.frame.bottom + 1);
        set_fore_color(line_color(slider));
        mtb_draw_string(slider.label);
    }
    paint_readout(slider);
}

void redraw_slider(Slider& slider)
{
    PortScope port(slider.window);
    StyleScope style;
    paint_background(slider, slider_body_rect(slider));
    if (!slider.label.empty())
        paint_background(slider, prepare_label(slider));
    // This must happen before draw_slider, which replaces readout_chars: a shorter new text would
    // otherwise leave the end of the old one standing.
    if (slider.readout_proc)
        paint_background(slider, slider_readout_rect(slider));
    draw_slider(slider);
}

void draw_slider_body(const Slider& slider)
{
    PortScope port(slider.window);
    StyleScope style;
    const Rect& frame = slider.frame;
    // This row lies between the line around the frame and the border. paint_body doesn't fill it,
    // so traces of the thumb's former place would remain.
    paint_background(slider, make_rect(frame.bottom + 1, frame.left, frame.bottom + 2, frame.right));   // under the thumb
    paint_body(slider);
}

void update_slider_readout(Slider& slider)
{
    PortScope port(slider.window);
    StyleScope style;
    // A boxed read-out needs no erasing, as paint_readout fills the inside of the box itself.
    if (slider.readout_proc && !slider.boxed_readout)
        paint_background(slider, slider_readout_rect(slider));
    paint_readout(slider);
}

}  // namespace canvora
