/*
 * Turns numbers into dialog text and back, with the user's decimal separator, which is looked up
 * at first use and then kept. Writers format with a point and put the separator in last; readers
 * of real numbers turn it back into a point before they parse. read_long and read_real_in_range
 * return 0 or the number of a message, from which the public readers make their bool. A range with
 * min above max means no range, and then no alert appears.
 */
#include "foundation/dialogs/number_fields.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/basics/text.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/units.h"
#include "platform/dialogs/dialogs.h"

#include <algorithm>
#include <charconv>
#include <langinfo.h>
#include <locale.h>

namespace canvora {

static char separator = 0;      // 0: not looked up yet

static char ask_system_for_separator()
{
    char found = '.';
    // The process itself keeps the C locale for numbers; this is the user's.
    if (const locale_t user = newlocale(LC_ALL_MASK, "", nullptr)) {
        const std::string_view text = nl_langinfo_l(RADIXCHAR, user);
        // A separator of several bytes doesn't fit into a char, so the point stays. The character
        // is copied before freelocale, since the text belongs to the locale.
        if (text.size() == 1)
            found = text[0];
        freelocale(user);
    }
    return found;
}

char decimal_separator()
{
    if (separator == 0)
        separator = ask_system_for_separator();
    return separator;
}

void set_decimal_separator(char new_separator) { separator = new_separator; }

void localize_decimal_point(std::string& text) { std::replace(text.begin(), text.end(), '.', decimal_separator()); }

static std::string plain_real_text(double value, int digits)
{
    char text[512];     // the largest double has 309 digits before its point
    // to_chars writes a point whatever the locale is; the callers rely on it when they trim zeros.
    const auto result = std::to_chars(text, std::end(text), value, std::chars_format::fixed, digits);
    return std::string(text, result.ptr);
}

std::string real_text(double value, int digits)
{
    std::string text = plain_real_text(value, digits);
    localize_decimal_point(text);
    return text;
}

std::string measure_text(double value, int unit)
{
    if (unit == unit_pixels)
        return std::to_string(round_float(float(value)));
    std::string text = plain_real_text(value, 3);
    // 2.500 becomes 2.5, and 2.000 stops at 2.0. This has to come before the point is localized,
    // or ".0" would no longer be found.
    while (text.ends_with('0') && !text.ends_with(".0"))
        text.pop_back();
    localize_decimal_point(text);
    return text;
}

void set_item_text_int(Dialog* dialog, int item, int64_t value)
{
    mtb_set_dialog_item_text(dialog, item, std::to_string(value));
}

void set_item_text_real(Dialog* dialog, int item, double value, int digits)
{
    mtb_set_dialog_item_text(dialog, item, real_text(value, digits));
}

void set_item_text_measure(Dialog* dialog, int item, double value, int unit)
{
    mtb_set_dialog_item_text(dialog, item, measure_text(value, unit));
}

// Blanks may stand anywhere, a minus sign anywhere before the digits.
static bool read_whole_number(std::string_view text, int64_t& value)
{
    constexpr int64_t enough = int64_t(1) << 40;    // beyond every range; more digits change nothing
    int64_t number = 0;
    bool negative = false, any_digit = false;
    for (char c : text) {
        if (c >= '0' && c <= '9') {
            // Cutting off after every digit keeps the product near 10^13 at most, so a text of any
            // length can't overflow.
            number = std::min(number * 10 + (c - '0'), enough);
            any_digit = true;
        } else if (c == '-' && !any_digit) {
            // "- 12" and "--12" both give -12, while "1-2" is refused because a digit came first.
            negative = true;
        } else if (c != ' ') {
            return false;
        }
    }
    value = negative ? -number : number;
    return any_digit;
}

// These two return 0 and set the value, or return the message that tells what is wrong.
static int read_long(std::string_view text, int32_t& value, int32_t min, int32_t max)
{
    int64_t number;
    if (!read_whole_number(text, number))
        return not_a_whole_number;
    // Without a range the number must still fit into 32 bits. The cap of 2^40 becomes 0 in the
    // cast, differs from the number and is refused.
    if (min <= max ? number < min || number > max : number != int32_t(number))
        return number_out_of_range;
    value = int32_t(number);
    return 0;
}

static int read_real_in_range(std::string_view text, double& value, double min, double max)
{
    const bool has_range = min <= max;
    // from_chars doesn't skip blanks itself. Blanks after the number are not removed, and make the
    // text no number.
    std::string plain(trim_leading_spaces(text));
    std::replace(plain.begin(), plain.end(), decimal_separator(), '.');
    std::string_view rest = plain;
    // from_chars takes no plus sign, so one is skipped. "+-5" keeps its plus and fails, where it
    // would otherwise pass as -5.
    if (rest.starts_with('+') && !rest.starts_with("+-"))
        rest.remove_prefix(1);
    double number = 0;
    const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), number);
    const bool is_number = plain.find_first_not_of("0123456789.eE+-") == plain.npos;    // "inf" is not accepted
    // The whole text must be used up: "1.2.3" stops after "1.2" and is refused.
    if (!is_number || error == std::errc::invalid_argument || end != rest.data() + rest.size())
        return not_a_number;
    // The error that can remain here is a number beyond what a double holds, such as "1e999".
    if (error != std::errc{} || (has_range && (number < min || number > max)))
        return number_out_of_range;
    value = number;
    return 0;
}

static std::string limit_text(double limit)
{
    std::string text = plain_real_text(limit, 4);
    // 0.5000 becomes 0.5, and 100.0000 becomes "100." and then 100. The point keeps the zeros of
    // 100 from being cut off.
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.'))
        text.pop_back();
    localize_decimal_point(text);
    return text;
}

void tell_number_is_wrong(int message, double min, double max)
{
    show_message_with(message, limit_text(min), limit_text(max));
}

bool parse_long_in_range(std::string_view text, int32_t& value, int32_t min, int32_t max)
{
    const int fault = read_long(text, value, min, max);
    if (fault && min <= max)
        tell_number_is_wrong(fault, min, max);
    return !fault;
}

bool parse_real_in_range(std::string_view text, double& value, double min, double max)
{
    const int fault = read_real_in_range(text, value, min, max);
    if (fault && min <= max)
        tell_number_is_wrong(fault, min, max);
    return !fault;
}

// The alert leaves the active field in sight.
static bool refuse(Dialog* dialog, int item, int fault, double min, double max)
{
    if (min <= max) {
        select_dialog_text(dialog, item);
        tell_number_is_wrong(fault, min, max);
    }
    return false;
}

bool get_item_short(Dialog* dialog, int item, int16_t& value, int min, int max)
{
    int32_t number;
    // A number that passes the range but not 16 bits, such as 40000 without a range, returns false
    // with no message and leaves `value` alone.
    if (!get_item_long(dialog, item, number, min, max) || number != int16_t(number))
        return false;
    value = int16_t(number);
    return true;
}

bool get_item_long(Dialog* dialog, int item, int32_t& value, int32_t min, int32_t max)
{
    const int fault = read_long(mtb_get_dialog_item_text(dialog, item), value, min, max);
    // refuse returns false in every case, so this is true just when the text was read.
    return !fault || refuse(dialog, item, fault, min, max);
}

bool get_item_real_in_range(Dialog* dialog, int item, double& value, double min, double max)
{
    const int fault = read_real_in_range(mtb_get_dialog_item_text(dialog, item), value, min, max);
    return !fault || refuse(dialog, item, fault, min, max);
}

double read_real(std::string_view text)
{
    std::string plain(trim_leading_spaces(text));
    std::replace(plain.begin(), plain.end(), decimal_separator(), '.');
    double number = 0;
    // Anything that doesn't begin with a digit gives 0, as with "-5" or ".5", and words such as
    // "inf" are kept out. What follows the number is ignored: "12 mm" gives 12.
    if (!plain.empty() && plain[0] >= '0' && plain[0] <= '9')
        std::from_chars(plain.data(), plain.data() + plain.size(), number);
    return number;
}

double get_item_real(Dialog* dialog, int item) { return read_real(mtb_get_dialog_item_text(dialog, item)); }

}  // namespace canvora
