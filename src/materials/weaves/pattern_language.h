#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The pattern language turns a short text into the order of a weave's threads or of their colors.
// "1-8 -> 400" reads: step from 1 up to 8, and repeat that until there are 400 symbols.
// resources/help/weaves.html explains every operator.

namespace canvora {

// A symbol's place in its alphabet is what it means. Both cases of a letter are the same symbol.
constexpr std::string_view thread_alphabet = ".1234567890ABCDEFGHIJKLMNOPQRSTUVWXYZ";
constexpr size_t max_pattern_symbols = 1020;

// The numbers are those of the messages.
enum class PatternError : int16_t {
    none = 0,
    empty_text = 417, several_expressions = 418, no_operand = 419, no_left_operand = 420,
    empty_group = 421, several_in_group = 422, closed_too_often = 423, group_not_closed = 424,
    equal_ends = 425, bad_block_count = 426, bad_repeat_count = 427, repeat_out_of_range = 428, bad_amount = 429,
    too_involved = 430,
    list_count_too_large = 431, list_count_missing = 432, bad_list_item = 433,
    block_too_long = 434, template_too_long = 435, repeat_too_long = 436, palindrome_too_long = 437,
    reverse_too_long = 438, rotate_too_long = 439, upward_too_long = 440, downward_too_long = 441,
    interleave_too_long = 442, concat_too_long = 443,
    no_symbols = 807, outside_alphabet = 808,
    illegal_character = 446, after_last_group = 447, operator_first = 454,
};

struct PatternResult {
    std::string symbols;                // at least one, unless there is an error
    PatternError error = PatternError::none;
    std::string illegal_character = {};     // for that error
};
// Stored texts may have bytes beyond ASCII, which older programs took for blanks or for letters without their top bit.
PatternResult expand_pattern(std::string_view text, std::string_view alphabet);

// For what the user types: such characters are mistakes. Both return nothing if the text has one. The second then shows
// an alert, in which message `context` tells which text is meant.
std::optional<std::string> getpat(std::string_view text, std::string_view alphabet);
std::optional<std::string> getpat_reporting(std::string_view text, std::string_view alphabet, int context);

int symbol_position(char symbol, std::string_view alphabet);        // from 0; also 0 if it isn't there
// Positions less one, so that the symbol 1 is shaft 0. Position 0 becomes 255.
std::vector<uint8_t> symbols_to_indices(std::string_view symbols, std::string_view alphabet);

}  // namespace canvora
