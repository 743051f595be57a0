/*
 * Turns lengths, resolutions and byte counts into text, and shows a picture's size in a popup. The
 * popup gets its values from length_info and resolution_info, measures them in a port of its own,
 * makes the window wide enough, draws, and waits for the mouse button to come up.
 */
#include "foundation/dialogs/size_info.h"

#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "foundation/dialogs/screen_tools.h"
#include "foundation/dialogs/units.h"
#include "platform/files/resources.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <cmath>

namespace canvora {

constexpr int16_t unit_texts = 6;       // string list; the first six are the names of the units
constexpr int first_resolution_text = 7, first_label_text = 9;
constexpr int palette_font = 3;

std::string memory_size_text(double bytes)
{
    constexpr int kilobytes_text = 83, megabytes_text = 84;
    constexpr double kilobyte = 1024, megabyte = 1024 * 1024, most = 1e18;
    const bool small = bytes < megabyte;
    // Rounding up makes a single byte read as 1, and one byte less than a megabyte as 1024 in
    // kilobytes. The cap keeps the conversion to int64_t in range.
    return std::to_string(int64_t(std::ceil(std::min(most, bytes) / (small ? kilobyte : megabyte)))) +
           mtb_get_indexed_string(general_strings, small ? kilobytes_text : megabytes_text);
}

std::string length_info(int32_t pixels, const SizeInfo& info)
{
    const std::string in_pixels = std::to_string(pixels) + ' ' + mtb_get_indexed_string(unit_texts, unit_pixels);
    if (info.unit == unit_pixels)
        return in_pixels;
    // The width is the reference for unit_percent, for heights too: 100 pixels in a picture 200
    // wide are 50 percent.
    const double length = pixels_to_units(pixels, info.unit, info.resolution, info.width);
    return real_text(length, 2) + ' ' + mtb_get_indexed_string(unit_texts, info.unit) + " (" + in_pixels + ')';
}

std::string resolution_info(const SizeInfo& info)
{
    // The stored value is per inch, whatever the unit: 300 shown per cm becomes 300 * 0.3937,
    // about 118.1.
    const double resolution = info.resolution_unit == 1 ? info.resolution : cm_to_inches(info.resolution);
    const int unit_text = first_resolution_text + info.resolution_unit - 1;
    return real_text(resolution, 1) + ' ' + mtb_get_indexed_string(unit_texts, unit_text);
}

void show_size_info_popup(Window* document, const SizeInfo& info)
{
    const std::string values[] = {length_info(info.width, info), length_info(info.height, info), resolution_info(info)};
    std::string labels[3];
    for (int i = 0; i < 3; ++i)
        labels[i] = mtb_get_indexed_string(unit_texts, first_label_text + i);

    int label_width = 0, value_width = 0;
    {
        // The widths must be known before the window exists, so the text is measured in a
        // temporary port with the popup's font.
        Port measuring;
        measuring.font = palette_font;
        const PortScope port(&measuring);
        for (int i = 0; i < 3; ++i) {
            label_width = std::max(label_width, mtb_string_width(labels[i]));
            value_width = std::max(value_width, mtb_string_width(values[i]));
        }
    }

    const PortScope port(document);
    Point corner{document->port_rect.bottom, document->port_rect.left};
    mtb_local_to_global(corner);
    // Leaves 10 pixels before the label, between the columns and after the value: widths of 60 and
    // 120 give 60 + 20 + 120 + 10 = 210.
    const int width = std::max(200, label_width + 20 + value_width + 10);
    const Rect bounds = place_on_desktop(make_rect(corner.v - 65, corner.h, corner.v, corner.h + width));
    Window* popup = mtb_new_window(bounds, {}, true, plain_box, nullptr, false, nullptr);
    if (!popup)
        return;
    mtb_set_port(popup);
    mtb_text_font(palette_font);
    for (int i = 0; i < 3; ++i) {
        // The baselines lie at 16, 36 and 56, which fits the window's height of 65.
        mtb_move_to(10, 16 + 20 * i);
        mtb_draw_string(labels[i]);
        mtb_move_to(label_width + 20, 16 + 20 * i);
        mtb_draw_string(values[i]);
    }
    while (mtb_still_down()) {
    }
    // The popup must not be the current port any more when it is closed.
    mtb_set_port(document);
    mtb_close_window(popup);
}

}  // namespace canvora
