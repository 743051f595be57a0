/*
 * Takes a line of a text script apart from left to right: the functions remove what they recognize
 * from the front of line.rest, with the blanks around it, so calls must follow the order of the
 * line. Except from parse_optional_keyword, false means failure, with the reason left in the
 * cursor, where the first error stands. Callers can therefore chain calls and stop at the first
 * false. Hex data spans lines of its own, which are read from line.file as they are needed.
 */
#include "script/tokens/text_line.h"

#include "foundation/files/buffered_reader.h"

#include <algorithm>
#include <cmath>

namespace canvora {

bool fail_line(TextCursor& line, TextError error)
{
    if (line.error == TextError::none)
        line.error = error;
    return false;
}

static bool fail_word(TextCursor& line, TextError error, std::string_view expected, std::string_view found)
{
    // Tested before fail_line sets the error, so that the two words belong to the error that is
    // kept.
    if (line.error == TextError::none) {
        line.expected = expected;
        line.found = found;
    }
    return fail_line(line, error);
}

bool parse_optional_keyword(TextCursor& line, std::string_view keyword)
{
    skip_blanks(line.rest);
    // Reads from a copy: if the word is another one, the line still holds it for the next attempt.
    std::string_view rest = line.rest, word;
    if (!read_word(rest, word) || word != keyword)
        return false;
    skip_blanks(rest);
    line.rest = rest;
    return true;
}

bool parse_required_keyword(TextCursor& line, std::string_view keyword)
{
    if (parse_optional_keyword(line, keyword))
        return true;
    // The attempt above left the word in place, so it can be read again to tell a wrong word from
    // a missing one.
    std::string_view rest = line.rest, word;
    return read_word(rest, word) ? fail_word(line, TextError::other_word, keyword, word)
                                 : fail_word(line, TextError::word_missing, keyword, {});
}

// `read` takes the number off the line.
template <class Number>
static bool parse_number(TextCursor& line, std::string_view keyword, Number& value, FieldRange range,
                         bool (*read)(std::string_view&, Number&))
{
    if (!keyword.empty() && !parse_required_keyword(line, keyword))
        return false;
    skip_blanks(line.rest);
    if (line.rest.empty())
        return fail_line(line, TextError::number_missing);
    Number number = 0;
    if (!read(line.rest, number))
        return fail_line(line, TextError::no_number);
    if (range.max >= range.min && (number < range.min || number > range.max))
        return fail_line(line, number < range.min ? TextError::too_small : TextError::too_large);
    skip_blanks(line.rest);
    // Assigned last: after a failure the caller's value is what it was.
    value = number;
    return true;
}

bool parse_long_param(TextCursor& line, std::string_view keyword, int32_t& value, FieldRange range)
{
    return parse_number(line, keyword, value, range, read_integer);
}

bool parse_short_param(TextCursor& line, std::string_view keyword, int16_t& value, FieldRange range)
{
    // Words without a sign are written like any other: 40000 means the same 16 bits as -25536.
    if (range.max < range.min)
        range = {INT16_MIN, UINT16_MAX};
    int32_t number = 0;
    if (!parse_long_param(line, keyword, number, range))
        return false;
    value = int16_t(number);
    return true;
}

bool parse_double_param(TextCursor& line, std::string_view keyword, double& value, FieldRange range)
{
    return parse_number(line, keyword, value, range, read_real);
}

bool parse_fixed_param(TextCursor& line, std::string_view keyword, Fixed& value, FieldRange range)
{
    // The limits are narrowed to what 16.16 holds, just under 32768, so that the conversion below
    // stays within 32 bits.
    constexpr double largest = INT32_MAX / 65536.0;
    range = range.max < range.min ? FieldRange{-largest, largest}
                                  : FieldRange{std::max(range.min, -largest), std::min(range.max, largest)};
    double number = 0;
    if (!parse_double_param(line, keyword, number, range))
        return false;
    // Rounds to the nearest unit: 0.1 is 6553.6 units and becomes 6554, and -0.1 becomes -6554.
    value = Fixed(std::floor(number * fixed_one + 0.5));
    return true;
}

bool parse_string_param(TextCursor& line, std::string& value)
{
    skip_blanks(line.rest);
    if (!line.rest.starts_with('"'))
        return fail_line(line, TextError::string_missing);
    if (!read_quoted_string(line.rest, value))
        return fail_line(line, TextError::string_unfinished);
    skip_blanks(line.rest);
    return true;
}

bool parse_end_of_line(TextCursor& line)
{
    skip_blanks(line.rest);
    return line.rest.empty() || fail_line(line, TextError::more_text);
}

bool expect_keyword_line(TextCursor& line, std::string_view keyword)
{
    // Counted before reading, so that the error for a missing line carries that line's number.
    ++line.line_number;
    if (!line.file || read_buffered_line(*line.file, line.line, max_script_line) != LineResult::good)
        return fail_line(line, TextError::line_missing);
    line.rest = line.line;
    skip_blanks(line.rest);
    std::string_view word;
    if (!read_word(line.rest, word))
        return fail_line(line, TextError::no_word);
    if (word != keyword)
        return fail_word(line, TextError::other_line, keyword, word);
    skip_blanks(line.rest);
    return true;
}

// `size` decides how many lines are read. For 40 bytes with 32 on the first line, the second
// should hold 8: fewer call for another hex_data line, and a ninth is reported as more_text. With
// size 0 no line is read, and just the end of the current one is checked.
bool read_hex_data_block(TextCursor& line, size_t size, std::vector<uint8_t>& bytes)
{
    bytes.clear();
    while (bytes.size() < size) {
        if (!expect_keyword_line(line, "hex_data"))
            return false;
        for (; bytes.size() < size && !line.rest.empty(); skip_blanks(line.rest)) {
            uint8_t byte = 0;
            if (!read_hex_byte(line.rest, byte))
                return fail_line(line, TextError::bad_data);
            bytes.push_back(byte);
        }
    }
    return parse_end_of_line(line);
}

}  // namespace canvora
