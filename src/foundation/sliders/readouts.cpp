/*
 * Turns slider values in 16.16 fixed point into text. The functions share one signature, so a
 * slider can hold any of them as a pointer, and readout_formatter picks one by its stored number.
 */
#include "foundation/sliders/readouts.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/basics/text.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "platform/files/resources.h"

#include <cmath>

namespace canvora {

// Right-aligned in at least `width` characters.
static std::string padded_real(double value, size_t width, int decimals)
{
    std::string text = real_text(value, decimals);
    // Taking the smaller length keeps the unsigned difference from wrapping when the text is
    // already wider. "0.5" gets one space at width 4, and "12.34" none.
    text.insert(0, width - std::min(width, text.size()), ' ');
    return text;
}

// Stops at e^20, so that no value gives a text of hundreds of digits.
static double exp_of(Fixed value) { return std::exp(std::min(fixed_to_real(value), 20.0)); }

std::string percent_readout(Fixed value, bool with_unit)
{
    // Rounds by adding a half before the shift. The product needs 64 bits, since values from about
    // 328 would overflow 32.
    return format_short_number(int((int64_t(value) * 100 + 0x8000) >> 16), with_unit);
}

std::string fixed1_readout(Fixed value, bool) { return padded_real(fixed_to_real(value), 4, 1); }
std::string fixed2_readout(Fixed value, bool) { return padded_real(fixed_to_real(value), 4, 2); }
std::string fixed3_readout(Fixed value, bool) { return padded_real(fixed_to_real(value), 4, 3); }
std::string exp_readout(Fixed value, bool) { return padded_real(exp_of(value), 4, 1); }
std::string integer_readout(Fixed value, bool) { return std::to_string(int16_t((int64_t(value) + 0x8000) >> 16)); }

std::string format_angle_degrees(Fixed radians, bool with_unit)
{
    constexpr int degrees_format = 373;         // "%3d°"
    constexpr Fixed pi = 0x32440;
    // Multiplies by 180 / pi, about 57.3, so 0x32440 comes out as 180.
    const Fixed degrees = mtb_fixed_mul(radians, mtb_fixed_div(180 * fixed_one, pi));
    const std::string number = format_short_number(round_fixed(degrees));
    std::string text = with_unit ? mtb_get_indexed_string(general_strings, degrees_format) : std::string();
    const size_t place = text.find("%3d");
    // The number replaces the placeholder as plain text. Without a unit the text is empty, so the
    // number is returned alone, as it is when the string lacks a placeholder.
    return place == text.npos ? number : text.replace(place, 3, number);
}

// The value is the logarithm of the radius: 0 means radius 1 and shows 2.0.
std::string format_brush_size(Fixed log_radius, bool) { return padded_real(2 * exp_of(log_radius), 3, 1); }
std::string format_size_ratio(Fixed value, bool) { return padded_real(exp_of(value), 4, 2); }

std::string format_size_step_percent(Fixed value, bool with_unit)
{
    // Subtracts 100 and adds a half for rounding. For 1.2 that is 120 - 99.5 = 20.5, cut off to
    // 20; 1.0 gives 0.
    return format_short_number(int(fixed_to_real(value) * 100 - 99.5), with_unit);
}

ReadoutProc readout_formatter(int format)
{
    // The order is the stored numbering, beginning with 1 for the angle. A new format belongs at
    // the end, or stored numbers would select other formats.
    static constexpr ReadoutProc formatters[] = {
        format_angle_degrees, format_brush_size, fixed1_readout, fixed2_readout, fixed3_readout,
        integer_readout, percent_readout, exp_readout, format_size_ratio, format_size_step_percent,
    };
    return format >= 1 && format <= int(std::size(formatters)) ? formatters[format - 1] : nullptr;
}

}  // namespace canvora
