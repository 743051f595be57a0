/*
 * Takes words, strings and numbers off the front of a text and appends the same kinds of value to
 * one. Each reader keeps its place in a copy or an index and shortens `text` only once it has
 * succeeded, so after a failure a caller can try another reader at the same spot. No reader passes
 * over blanks in front, so skip_blanks has to run first. What write_quoted_string writes, with its
 * doubled quotes and signs for control characters, is turned back by read_quoted_string.
 */
#include "script/tokens/text_line.h"

#include <charconv>
#include <cmath>

// Words, numbers and strings, and how they are written.

namespace canvora {

// The subtraction lets one comparison cover 1 to 32, the space included.
static bool is_blank(char c) { return uint8_t(c - 1) < ' ' || uint8_t(c) >= 127; }
static bool is_digit(char c) { return uint8_t(c - '0') < 10; }
// The bit 0x20 folds capitals onto small letters. '_' becomes 0x7F by it, outside the 26, and
// needs its own test.
static bool is_letter(char c) { return uint8_t((c | 0x20) - 'a') < 26 || c == '_'; }

static int hex_value(char c)
{
    if (is_digit(c))
        return c - '0';
    const char lower = char(c | 0x20);
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

void skip_blanks(std::string_view& text)
{
    size_t count = 0;
    while (count < text.size() && is_blank(text[count]))
        ++count;
    text.remove_prefix(count);
}

bool read_word(std::string_view& text, std::string_view& word)
{
    if (text.empty() || !is_letter(text[0]))
        return false;
    size_t length = 1;
    while (length < text.size() && (is_letter(text[length]) || is_digit(text[length])))
        ++length;
    // `word` still points into the caller's characters, so it is good only as long as they are.
    word = text.substr(0, length);
    text.remove_prefix(length);
    return true;
}

// Control characters would end the line or vanish. They are written as the signs that
// Unicode has for them, from U+2400 on, in UTF-8 three bytes: E2 90 80 + c.
static constexpr std::string_view sign_of_control = "\xE2\x90";

bool read_quoted_string(std::string_view& text, std::string& out)
{
    if (text.empty() || text[0] != '"')
        return false;
    // Collected apart, so that `out` keeps its old value when the closing quote is missing.
    std::string value;
    for (size_t i = 1; i < text.size(); ++i) {
        const char c = text[i];
        if (c == '"') {
            // A quote ends the string unless another follows: "a""b" gives a"b.
            if (i + 1 == text.size() || text[i + 1] != '"') {
                text.remove_prefix(i + 1);
                out = std::move(value);
                return true;
            }
            value += text[++i];
        } else if (c == sign_of_control[0] && text.substr(i).starts_with(sign_of_control) && i + 2 < text.size()
                   && uint8_t(text[i + 2]) < 0xA0) {
            // The third byte holds the character in its low five bits: E2 90 8A gives 0x0A, a line
            // feed. From A0 on the signs stand for no control character and are kept as they are.
            value += char(text[i + 2] & 0x1F);
            i += 2;
        } else {
            value += c;
        }
    }
    return false;
}

void write_quoted_string(std::string& text, std::string_view value)
{
    text += '"';
    for (const char c : value) {
        if (uint8_t(c) < ' ') {
            text += sign_of_control;
            text += char(0x80 | c);
        } else {
            text.append(c == '"' ? 2 : 1, c);
        }
    }
    text += '"';
}

bool read_integer(std::string_view& text, int32_t& value)
{
    std::string_view rest = text;
    const bool negative = rest.starts_with('-');
    rest.remove_prefix(negative);
    if (rest.empty() || !is_digit(rest[0]))
        return false;
    uint32_t base = 10, number = 0;
    if (rest.size() > 1 && rest[0] == '0') {
        // "0x1F" gives 31 and "017" gives 15, but "08" is decimal. The 0 of an octal number may
        // stay, as it adds nothing.
        base = (rest[1] | 0x20) == 'x' ? 16 : rest[1] >= '0' && rest[1] <= '7' ? 8 : 10;
        rest.remove_prefix(base == 16 ? 2 : 0);
    }
    for (; !rest.empty(); rest.remove_prefix(1)) {
        const int digit = hex_value(rest[0]);
        // hex_value knows a to f in any base, so the second test is what ends "12ab" after 12.
        if (digit < 0 || uint32_t(digit) >= base)
            break;
        number = number * base + uint32_t(digit);
    }
    // Negating while still unsigned makes -2147483648 come out right, and 4294967295 becomes -1.
    value = int32_t(negative ? 0 - number : number);
    text = rest;
    return true;
}

bool read_short(std::string_view& text, int16_t& value)
{
    std::string_view rest = text;
    const bool negative = rest.starts_with('-');
    rest.remove_prefix(negative);
    if (rest.empty() || !is_digit(rest[0]))
        return false;
    uint32_t number = 0;
    for (; !rest.empty() && is_digit(rest[0]); rest.remove_prefix(1))
        number = number * 10 + uint32_t(rest[0] - '0');
    // Keeps the low 16 bits: 40000 becomes -25536.
    value = int16_t(negative ? 0 - number : number);
    text = rest;
    return true;
}

bool read_real(std::string_view& text, double& value)
{
    std::string_view rest = text;
    rest.remove_prefix(rest.starts_with('+'));
    // from_chars takes a minus but no plus, so the plus was removed above. After a plus no minus
    // counts, which makes "+-5" fail.
    const size_t sign = rest.starts_with('-') && rest.size() == text.size();
    if (rest.size() <= sign || (!is_digit(rest[sign]) && rest[sign] != '.'))
        return false;                   // words such as "inf" are no numbers here
    // Uses '.' in every locale and leaves `value` alone when the number is out of range.
    const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), value);
    if (error != std::errc())
        return false;
    text = rest.substr(size_t(end - rest.data()));
    return true;
}

bool read_hex_byte(std::string_view& text, uint8_t& value)
{
    if (text.size() < 2 || hex_value(text[0]) < 0 || hex_value(text[1]) < 0)
        return false;
    value = uint8_t(hex_value(text[0]) << 4 | hex_value(text[1]));
    text.remove_prefix(2);
    return true;
}

void write_number(std::string& text, double value, int width, int precision)
{
    char digits[400];
    // to_chars rounds an exact half to the even digit, 2.5 to "2". Whole numbers therefore go
    // through floor: 2.5 gives 3 and -2.5 gives -2.
    const auto [end, error] = precision == 0
        ? std::to_chars(digits, std::end(digits), std::floor(value + 0.5), std::chars_format::fixed, 0)
        : std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, precision);
    // When the digits don't fit the buffer, no number is written, only the blanks.
    std::string_view number(digits, error == std::errc() ? size_t(end - digits) : 0);
    // -0.001 with two digits would be "-0.00"; a number of zeros only loses its minus.
    if (number.starts_with('-') && number.find_first_not_of("-0.") == number.npos)
        number.remove_prefix(1);        // too small to be seen
    text.append(size_t(std::max<int64_t>(0, width - int64_t(number.size()))), ' ');
    text += number;
}

void write_hex_data_block(std::string& lines, std::span<const uint8_t> bytes)
{
    constexpr size_t bytes_in_line = 64;
    constexpr char digits[] = "0123456789ABCDEF";
    for (size_t i = 0; i < bytes.size(); ++i) {
        // The line end is written before each further line, not after a full one, so 64 bytes
        // don't leave an empty second line.
        if (i % bytes_in_line == 0)
            lines += i == 0 ? "  hex_data  " : "\n  hex_data  ";
        lines += digits[bytes[i] >> 4];
        lines += digits[bytes[i] & 15];
    }
    if (!bytes.empty())
        lines += '\n';
}

}  // namespace canvora
