#pragma once
#include "platform/base/fixed.h"
#include "script/tokens/command_registry.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// A line of a text script as it is read: words, numbers and quoted strings with blanks
// between them. Numbers have a '.', whatever the user's language writes.

namespace canvora {

struct BufferedReader;

// These also read the text of color sets and weaving patterns. Each removes what it read from
// the front of `text`, and nothing on failure. Blanks are all control characters and all outside ASCII.
void skip_blanks(std::string_view& text);
bool read_word(std::string_view& text, std::string_view& word);         // letters, digits and _, a letter first
bool read_quoted_string(std::string_view& text, std::string& out);      // "" inside stands for one quote
bool read_integer(std::string_view& text, int32_t& value);              // also 0x1F and octal 017; wraps at 32 bits
bool read_short(std::string_view& text, int16_t& value);                // decimal; wraps at 16 bits
bool read_real(std::string_view& text, double& value);
bool read_hex_byte(std::string_view& text, uint8_t& value);             // two digits

// Why a line can't be read: items of string list 10, shown with the number of the line.
enum class TextError : int16_t {
    none = 0,
    no_word = 1, unknown_word = 2,
    number_missing = 6, no_number = 7, string_missing = 8, string_unfinished = 9, bad_date = 10, bad_time = 11,
    more_text = 12, negative_percentage = 13, neither_checked = 14, too_small = 15, too_large = 16,
    word_missing = 17, other_word = 18,             // with TextCursor::expected and found
    line_missing = 19, other_line = 20,             // the command goes on in the next line
    no_memory = 21, bad_data = 22, line_too_long = 23,
};

struct TextCursor {
    std::string_view rest;              // of the line, without its end

    TextError error = TextError::none;  // the first error in the line
    std::string expected, found;
    int line_number = 0;

    std::string line;                   // holds `rest` while a file is read
    BufferedReader* file = nullptr;     // where further lines come from
};

constexpr size_t max_script_line = 16384;       // bytes

bool fail_line(TextCursor& line, TextError error);      // returns false

// The arguments of a command. Each takes the blanks around it too; on failure the line has
// its error. With a keyword, that word must stand in front of the value.
bool parse_optional_keyword(TextCursor& line, std::string_view keyword);    // true when it was there
bool parse_required_keyword(TextCursor& line, std::string_view keyword);
bool parse_short_param(TextCursor& line, std::string_view keyword, int16_t& value, FieldRange range = {});
bool parse_long_param(TextCursor& line, std::string_view keyword, int32_t& value, FieldRange range = {});
bool parse_fixed_param(TextCursor& line, std::string_view keyword, Fixed& value, FieldRange range = {});
bool parse_double_param(TextCursor& line, std::string_view keyword, double& value, FieldRange range = {});
bool parse_string_param(TextCursor& line, std::string& value);
bool parse_end_of_line(TextCursor& line);

// A command that takes several lines: the next one begins with this word.
bool expect_keyword_line(TextCursor& line, std::string_view keyword);

// Bytes as lines of 64, each a word and pairs of digits: "  hex_data  00FF...".
bool read_hex_data_block(TextCursor& line, size_t size, std::vector<uint8_t>& bytes);
void write_hex_data_block(std::string& lines, std::span<const uint8_t> bytes);

// Rounds alike on every machine. Writes `precision` digits after the point, blanks in front up to `width`.
void write_number(std::string& text, double value, int width, int precision);
void write_quoted_string(std::string& text, std::string_view value);

}  // namespace canvora
