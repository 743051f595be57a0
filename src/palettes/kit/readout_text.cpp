/*
 * Builds a read-out's text from a format and one number, without handing the format itself to the
 * C library. readout_text copies plain characters and, at each percent sign, lets take_conversion
 * read padding, width, decimals and type from the front of the same view. An understood conversion
 * is cut from the view; otherwise the view stays whole and the percent sign is copied like any
 * other character.
 */
#include "palettes/kit/readout_text.h"

#include "foundation/dialogs/number_fields.h"

#include <cmath>
#include <cstdio>
#include <optional>

namespace canvora {

// At most two digits.
static int take_count(std::string_view& text)
{
    int count = 0;
    for (int digits = 0; digits < 2 && !text.empty() && text[0] >= '0' && text[0] <= '9'; ++digits) {
        count = count * 10 + text[0] - '0';
        text.remove_prefix(1);
    }
    return count;
}

// `format` begins after the percent sign, and loses what was understood.
static std::optional<std::string> take_conversion(std::string_view& format, double number)
{
    std::string_view rest = format;
    const char padding = rest.starts_with('0') ? '0' : ' ';
    const size_t width = size_t(take_count(rest));
    int decimals = 0;
    if (rest.starts_with('.')) {
        rest.remove_prefix(1);
        decimals = std::min(take_count(rest), 6);
    }
    if (rest.starts_with('l'))
        rest.remove_prefix(1);

    // Halves round upward: 2.5 gives 3, and -2.5 gives -2.
    const int64_t whole = int64_t(std::floor(number + 0.5));
    std::string text;
    if (rest.starts_with('d')) {
        text = std::to_string(whole);
    } else if (rest.starts_with('f')) {
        text = real_text(number, decimals);
    } else if (rest.starts_with('x') || rest.starts_with('X')) {
        // Room for the eight digits of 32 bits and the closing null.
        char digits[9];
        std::snprintf(digits, sizeof digits, rest[0] == 'x' ? "%x" : "%X", uint32_t(whole));
        text = digits;
    } else if (rest.starts_with('%')) {
        text = '%';
    } else {
        return std::nullopt;
    }
    format = rest.substr(1);
    // The inner min keeps the unsigned difference from wrapping: width 2 with the text 123 adds no
    // padding.
    return std::string(width - std::min(width, text.size()), padding) + text;
}

std::string readout_text(std::string_view format, double number)
{
    std::string text;
    while (!format.empty()) {
        const char next = format[0];
        format.remove_prefix(1);
        const std::optional<std::string> converted = next == '%' ? take_conversion(format, number) : std::nullopt;
        text += converted.value_or(std::string(1, next));
    }
    return text;
}

}  // namespace canvora
