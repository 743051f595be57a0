/*
 * Lets the user choose a color by pointing, by arrow keys or by typing three numbers. A Picker in
 * mtb_pick_color holds the color both as RGB and as HSV, and the dialog reaches it through
 * ref_value. Pointer and arrows change the HSV side through set_hsv, which derives RGB, draws the
 * colors and rewrites the numbers. Typing goes the other way: field_changed reads RGB, derives HSV
 * and leaves the fields alone. The caller's color is written only when item 1 ends the dialog.
 */
#include "platform/controls/look.h"
#include "platform/dialogs/dialog_plan.h"
#include "platform/dialogs/dialogs.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

namespace canvora {

namespace {

constexpr int16_t color_dialog_id = 1602;
enum ColorItem { field_item = 3, hue_item = 4, swatch_item = 5, red_item = 7, green_item = 9, blue_item = 11 };

struct Hsv {
    float hue = 0, saturation = 0, value = 0;   // 0 to 1
};

struct Picker {
    uint32_t old_rgb = 0, rgb = 0;
    Hsv hsv;            // kept beside the color: grays have no hue, and the marks shouldn't jump
};

// Works only after mtb_pick_color has set ref_value, which it does before the draw and key
// functions are attached.
Picker& picker_of(Dialog* dialog) { return *static_cast<Picker*>(dialog->ref_value); }

// Each channel starts at full value and falls with its distance from its own stretch of the hue
// circle. For hue 0 with full saturation and value, k is 5, 3 and 1 for red, green and blue, the
// fall is 0, 1 and 1, and the result is 0xFF0000.
uint32_t to_rgb(const Hsv& c)
{
    const auto channel = [&](float n) {
        const float k = std::fmod(n + c.hue * 6, 6.0f);
        const float fall = c.saturation * std::clamp(std::min(k, 4 - k), 0.0f, 1.0f);
        return uint32_t(std::lround(255 * c.value * (1 - fall)));
    };
    return channel(5) << 16 | channel(3) << 8 | channel(1);
}

Hsv to_hsv(uint32_t rgb, const Hsv& before)
{
    const float r = float(rgb >> 16 & 255) / 255, g = float(rgb >> 8 & 255) / 255, b = float(rgb & 255) / 255;
    const float most = std::max({r, g, b}), spread = most - std::min({r, g, b});
    // Grays, black among them, keep the hue they had, and the divisions below never meet a zero
    // spread.
    if (spread == 0)
        return {before.hue, 0, most};
    // Counts in sixths of the circle: red at 0, green at 2, blue at 4, shifted by the other two
    // channels. A red that leans to blue comes out negative and gets a whole turn added: 255, 0,
    // 128 gives about -0.5, so -0.08 + 1 = 0.92.
    const float hue = most == r ? (g - b) / spread : most == g ? 2 + (b - r) / spread : 4 + (r - g) / spread;
    return {hue < 0 ? hue / 6 + 1 : hue / 6, spread / most, most};
}

// Calls `color` for each point with its way down and to the right, from 0 at the first row or
// column to exactly 1 at the last. The rectangle must be more than one unit high and wide, since
// the divisors are one less.
template <typename Color>
void draw_colors(const Rect& rect, Color color)
{
    const int height = rect_height(rect), width = rect_width(rect);
    PixMap map;
    map.bounds = make_rect(0, 0, height, width);
    map.row_bytes = width * 4;
    std::vector<uint32_t> pixels;
    for (int v = 0; v < height; ++v) {
        for (int h = 0; h < width; ++h)
            pixels.push_back(color(float(v) / float(height - 1), float(h) / float(width - 1)));
    }
    // Taken after the last push_back, because a growing vector moves its pixels.
    map.pixels = reinterpret_cast<uint8_t*>(pixels.data());
    copy_bits_to_port(map, map.bounds, rect);
}

void draw_frame(const Rect& rect)
{
    set_fore_color(look::edge);
    mtb_pen_normal();
    mtb_frame_rect(rect);
}

// Saturation to the right, brightness to the top.
void draw_field(Dialog* dialog, int item)
{
    const Rect rect = dialog_item(dialog, item).rect;
    const Hsv now = picker_of(dialog).hsv;
    draw_colors(rect, [&](float down, float right) { return to_rgb({now.hue, right, 1 - down}); });
    draw_frame(rect);
    // The reverse of take_point: in a field 101 wide, a saturation of 0.25 puts the mark 25 from
    // the left.
    const float h = rect.left + now.saturation * float(rect_width(rect) - 1);
    const float v = rect.top + (1 - now.value) * float(rect_height(rect) - 1);
    Region old_clip;
    // At the border of the field the round mark would reach out over the frame and its
    // surroundings, so it is clipped, and the old clip is put back afterwards.
    mtb_get_clip(old_clip);
    mtb_clip_rect(rect);
    const uint32_t rgb = picker_of(dialog).rgb;
    paint_smooth_oval(v - 5, h - 5, v + 6, h + 6, look::white, look::black);
    paint_smooth_oval(v - 3, h - 3, v + 4, h + 4, rgb, look::black);
    mtb_set_clip(old_clip);
}

void draw_hue(Dialog* dialog, int item)
{
    const Rect rect = dialog_item(dialog, item).rect;
    // Hue 1 is the same red as hue 0. The strip stops just short of it, at the limit that set_hsv
    // also keeps.
    draw_colors(rect, [](float down, float) { return to_rgb({std::min(down, 0.9999f), 1, 1}); });
    draw_frame(rect);
    const int v = rect.top + int(std::lround(picker_of(dialog).hsv.hue * float(rect_height(rect) - 1)));
    // Keeps the whole bar of 5 in the strip: with the top at 10 and hue 0, v - 2 is 8 and becomes
    // 10.
    const int top = std::clamp(v - 2, int(rect.top), rect.bottom - 5);
    fill_rect(make_rect(top, rect.left, top + 5, rect.right), look::black);
    fill_rect(make_rect(top + 1, rect.left + 1, top + 4, rect.right - 1), look::white);
}

// The new color above the old one.
void draw_swatch(Dialog* dialog, int item)
{
    const Rect rect = dialog_item(dialog, item).rect;
    const int middle = (rect.top + rect.bottom) / 2;
    fill_rect(make_rect(rect.top, rect.left, middle, rect.right), picker_of(dialog).rgb);
    fill_rect(make_rect(middle, rect.left, rect.bottom, rect.right), picker_of(dialog).old_rgb);
    draw_frame(rect);
}

void draw_all(Dialog* dialog)
{
    PortScope port(dialog);
    draw_field(dialog, field_item);
    draw_hue(dialog, hue_item);
    draw_swatch(dialog, swatch_item);
}

void show_numbers(Dialog* dialog)
{
    const uint32_t rgb = picker_of(dialog).rgb;
    mtb_set_dialog_item_text(dialog, red_item, std::to_string(rgb >> 16 & 255));
    mtb_set_dialog_item_text(dialog, green_item, std::to_string(rgb >> 8 & 255));
    mtb_set_dialog_item_text(dialog, blue_item, std::to_string(rgb & 255));
}

void set_hsv(Dialog* dialog, const Hsv& hsv)
{
    Picker& picker = picker_of(dialog);
    // Callers may pass values out of range: a drag can leave the rectangle and an arrow can step
    // past the end. A saturation of 1.3 becomes 1.
    picker.hsv = {std::clamp(hsv.hue, 0.0f, 0.9999f), std::clamp(hsv.saturation, 0.0f, 1.0f),
                  std::clamp(hsv.value, 0.0f, 1.0f)};
    picker.rgb = to_rgb(picker.hsv);
    draw_all(dialog);
    show_numbers(dialog);
}

void take_point(Dialog* dialog, int item, Point at)
{
    const Rect rect = dialog_item(dialog, item).rect;
    const float down = float(at.v - rect.top) / float(rect_height(rect) - 1);
    const float right = float(at.h - rect.left) / float(rect_width(rect) - 1);
    Hsv hsv = picker_of(dialog).hsv;
    if (item == hue_item)
        hsv.hue = down;
    else
        hsv.saturation = right, hsv.value = 1 - down;
    set_hsv(dialog, hsv);
}

// Presses in the colors are followed until the release.
bool color_filter(Dialog* dialog, Event& event, int& item)
{
    if (event.kind != mouse_down)
        return false;
    // The rectangles of the items are local to the dialog, so it must be the current port while
    // the pointer is converted and followed.
    PortScope port(dialog);
    Point at = event.where;
    mtb_global_to_local(at);
    for (const int colors : {field_item, hue_item}) {
        if (!mtb_point_in_rect(at, dialog_item(dialog, colors).rect))
            continue;
        // Taken once before the loop, so a press that is already released still counts.
        take_point(dialog, colors, at);
        while (mtb_still_down()) {
            mtb_get_mouse(at);
            take_point(dialog, colors, at);
        }
        // Ends mtb_modal_dialog with this item. mtb_pick_color goes round again, because the
        // number is above 2.
        item = colors;
        return true;
    }
    return false;
}

bool arrow_key(Dialog* dialog, int item, const Event& event)
{
    constexpr float step = 1 / 100.0f;
    const char32_t c = event_character(event);
    const float right = c == char_right ? step : c == char_left ? -step : 0;
    const float down = c == char_down ? step : c == char_up ? -step : 0;
    if (right == 0 && down == 0)
        return false;
    // One press moves by a hundredth of the range. In the strip Right works like Down; in the
    // field Up brightens, because `down` is then negative.
    Hsv hsv = picker_of(dialog).hsv;
    if (item == hue_item)
        hsv.hue += down + right;
    else
        hsv.saturation += right, hsv.value -= down;
    set_hsv(dialog, hsv);
    return true;
}

// All three fields must hold a number from 0 to 255.
bool read_numbers(Dialog* dialog, uint32_t& rgb)
{
    rgb = 0;
    for (int item : {red_item, green_item, blue_item}) {
        const std::string text = mtb_get_dialog_item_text(dialog, item);
        unsigned number = 256;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        // An empty field is an error, "12a" stops before the end, and "300" is too large. Signs
        // and leading blanks are refused by from_chars.
        if (error != std::errc() || end != text.data() + text.size() || number > 255)
            return false;
        // Red comes first and ends up highest: 255, 128, 0 makes 0xFF8000.
        rgb = rgb << 8 | number;
    }
    return true;
}

void field_changed(Dialog* dialog)
{
    Picker& picker = picker_of(dialog);
    uint32_t rgb = 0;
    const bool valid = read_numbers(dialog, rgb);
    // While a number is bad the default button is off and the picker keeps the last good color.
    enable_dialog_item(dialog, dialog->default_item, valid);
    if (!valid)
        return;
    picker.rgb = rgb;
    // The old HSV goes in, so typing a gray keeps the hue. The numbers aren't written back, which
    // would disturb the field being typed into.
    picker.hsv = to_hsv(rgb, picker.hsv);
    draw_all(dialog);
}

}  // namespace

bool mtb_pick_color(std::string_view prompt, uint32_t in_rgb, uint32_t& out_rgb)
{
    PortScope port(mtb_get_port());
    std::optional<DialogPlan> plan = get_dialog_plan(color_dialog_id);
    if (!plan)
        return false;
    plan->title = prompt;
    Dialog* dialog = new_dialog_from_plan(std::move(*plan), nullptr);
    if (!dialog)
        return false;
    Picker picker{in_rgb & 0xFFFFFF, in_rgb & 0xFFFFFF, to_hsv(in_rgb, {})};
    // The dialog only points to the picker, which therefore has to live until the dialog is
    // disposed of.
    dialog->ref_value = &picker;
    dialog_item(dialog, field_item).draw = draw_field;
    dialog_item(dialog, field_item).key = arrow_key;
    dialog_item(dialog, hue_item).draw = draw_hue;
    dialog_item(dialog, hue_item).key = arrow_key;
    dialog_item(dialog, swatch_item).draw = draw_swatch;
    show_numbers(dialog);
    select_dialog_text(dialog, red_item);
    mtb_show_window(dialog);
    int item = 0;
    // Numbers above 2 are changes inside the dialog. 1 and 2 end it, and so does the 0 that
    // mtb_modal_dialog leaves when the program quits; only 1 accepts the color.
    do {
        mtb_modal_dialog(color_filter, item);
        if (item == red_item || item == green_item || item == blue_item)
            field_changed(dialog);
    } while (item > 2);
    mtb_dispose_dialog(dialog);
    if (item == 1)
        out_rgb = picker.rgb;
    return item == 1;
}

}  // namespace canvora
