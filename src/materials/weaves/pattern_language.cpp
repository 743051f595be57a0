/*
 * Expands a pattern text into its symbols. bparse turns the text into a tree, and evaluate_pattern
 * works through it from the leaves up, handing the finished operands of each operator to its
 * function in `operations`. Errors at any depth are thrown as PatternFailure and become a
 * PatternResult in expand_pattern, the one place that catches them. Typed texts pass through
 * expand_typed_pattern first, which refuses bytes beyond ASCII before the parser sees them.
 */
#include "materials/weaves/pattern_language.h"

#include "foundation/dialogs/messages.h"
#include "materials/weaves/pattern_parser.h"
#include "platform/base/bytes.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <charconv>

namespace canvora {

// In thread_alphabet '1' is at 1, '0' at 10, and both 'A' and 'a' at 11. The result 0 is
// ambiguous: it stands for the first symbol, here '.', as well as for one that isn't there. The
// search runs backwards, so the last match counts.
int symbol_position(char symbol, std::string_view alphabet)
{
    for (size_t i = alphabet.size(); i-- > 0;) {
        const bool capital = alphabet[i] >= 'A' && alphabet[i] <= 'Z';
        if (alphabet[i] == symbol || (capital && (alphabet[i] | 0x20) == symbol))
            return int(i);
    }
    return 0;
}

std::vector<uint8_t> symbols_to_indices(std::string_view symbols, std::string_view alphabet)
{
    std::vector<uint8_t> indices;
    for (const char symbol : symbols)
        indices.push_back(uint8_t(symbol_position(symbol, alphabet) - 1));
    return indices;
}

namespace {

using enum PatternError;

constexpr int stepping_range = 8;           // walks go round positions 1 to 8
constexpr size_t all_symbols_limit = 10000; // of the operands and results of one text together

// An operator at work.
struct Operation {
    std::string_view alphabet;
    std::string left, right;                // never empty, but `right` of a postfix operator
    // How often a walk passes its target before it stops there.
    int primes = 0;
    std::string out = {};

    int position(char symbol) const { return symbol_position(symbol, alphabet); }

    // Checks before it appends, so `out` can't grow past the limit through here. Operators that
    // append directly need a bound of their own.
    void put(std::string_view symbols, PatternError if_too_long)
    {
        if (out.size() + symbols.size() > max_pattern_symbols)
            throw PatternFailure{if_too_long};
        out += symbols;
    }
    void put(char symbol, PatternError if_too_long) { put({&symbol, 1}, if_too_long); }
};

// `symbols` must not be empty, or this divides by zero. evaluate_pattern sees to that by refusing
// empty results before they become operands.
char cyclic(std::string_view symbols, size_t i) { return symbols[i % symbols.size()]; }

char symbol_at(std::string_view symbols, int i, PatternError if_outside = outside_alphabet)
{
    if (i < 0 || i >= int(symbols.size()))
        throw PatternFailure{if_outside};
    return symbols[size_t(i)];
}

// Removes the number from the front. One too large for 32 bits is none.
int leading_number(std::string& text, PatternError if_none)
{
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc())
        throw PatternFailure{if_none};
    // What follows the number stays in `text`: "12a" gives 12 and leaves "a", which repeat refuses
    // while extend and rotate ignore it.
    text.erase(0, size_t(end - text.data()));
    return number;
}

// Each symbol of `left` is put as often as its count in `right` says, and the shorter of the two
// goes round: "ab" with "3" gives "aaabbb". A digit counts as itself, but '0' as 10; a byte with
// count_bit holds its count in the other bits and may be 0.
void block(Operation& o)
{
    for (size_t i = 0; i < std::max(o.left.size(), o.right.size()); ++i) {
        const uint8_t sign = uint8_t(cyclic(o.right, i));
        if (!(sign & count_bit) && (sign < '0' || sign > '9'))
            throw PatternFailure{bad_block_count};
        const int count = sign & count_bit ? sign - count_bit : sign == '0' ? 10 : sign - '0';
        o.out.append(size_t(count), cyclic(o.left, i));
        if (o.out.size() >= max_pattern_symbols)
            throw PatternFailure{block_too_long};
    }
}

// Puts `right` once for each symbol of `left`, moved up by that symbol's position less one. "13"
// with "123" gives "123345". Sums above 8 go round once: symbol 3 moved by 8 is 3 + 8 - 1 = 10,
// which becomes 2.
void apply_template(Operation& o)
{
    for (const char shift : o.left) {
        for (const char symbol : o.right) {
            const int position = o.position(symbol) + o.position(shift) - 1;
            o.put(symbol_at(o.alphabet, position > stepping_range ? position - stepping_range : position), template_too_long);
        }
    }
}

void repeat(Operation& o)
{
    const int count = leading_number(o.right, bad_repeat_count);
    if (!o.right.empty())
        throw PatternFailure{bad_repeat_count};
    if (count < 1 || count >= int(max_pattern_symbols))
        throw PatternFailure{repeat_out_of_range};
    for (int i = 0; i < count; ++i)
        o.put(o.left, repeat_too_long);
}

// Neither end is doubled, so that the result can be repeated without a stutter: "1234" gives
// "123432". One or two symbols stay as they are.
void palindrome(Operation& o)
{
    o.put(o.left, palindrome_too_long);
    for (int i = int(o.left.size()) - 2; i >= 1; --i)
        o.put(o.left[size_t(i)], palindrome_too_long);
}

PatternError walk_error(bool up) { return up ? upward_too_long : downward_too_long; }

// Puts the symbols after `from`, up to and with `to`.
void emit_steps(Operation& o, char from, char to, bool up)
{
    const int target = o.position(to);
    int position = o.position(from);
    // The loop has no end of its own. From 7 up to 2 it puts 8, 1, 2; from 3 to 3 it goes the
    // whole round and puts eight symbols. A target that the walk never meets, such as position 9
    // from 1, ends when put or symbol_at throws.
    for (int passes = o.primes;;) {
        if (up)
            position = position == stepping_range ? 1 : position + 1;
        else
            position = position == 1 ? stepping_range : position - 1;
        if (position == target && passes-- == 0)
            return o.put(to, walk_error(up));
        o.put(symbol_at(o.alphabet, position, walk_error(up)), walk_error(up));
    }
}

// emit_steps has already put the first symbol of `right`, so only the rest follows: "12" up to
// "58" gives "12", then "345", then "8".
template <bool up> void step_between(Operation& o)
{
    o.put(o.left, walk_error(up));
    emit_steps(o, o.left.back(), o.right.front(), up);
    o.put(o.right.substr(1), walk_error(up));
}

// Walks from left[i] to right[i] and back the other way to left[i + 1], but not back after the
// last pair. With up_first, "12" and "4" give "1", "234", "32", "34".
template <bool up_first> void zigzag(Operation& o)
{
    o.out = o.left.front();
    const size_t count = std::max(o.left.size(), o.right.size());
    for (size_t i = 0; i < count; ++i) {
        emit_steps(o, cyclic(o.left, i), cyclic(o.right, i), up_first);
        if (i + 1 < count)
            emit_steps(o, cyclic(o.right, i), cyclic(o.left, i + 1), !up_first);
    }
}

void concat(Operation& o) { o.put(o.left + o.right, concat_too_long); }

void interleave(Operation& o)
{
    for (size_t i = 0; i < std::max(o.left.size(), o.right.size()); ++i)
        o.put(std::string{cyclic(o.left, i), cyclic(o.right, i)}, interleave_too_long);
}

// Reorders `left` in groups as long as `right`: "abcd" by "21" gives "badc". i - place is the
// start of the group. An incomplete last group borrows from the start of `left`, so "abc" by "21"
// gives "baa".
void permute(Operation& o)
{
    for (size_t i = 0; i < o.left.size(); ++i) {
        const size_t place = i % o.right.size();
        const int position = o.position(o.right[place]);
        if (position < 1)
            throw PatternFailure{outside_alphabet};
        o.out += cyclic(o.left, size_t(position - 1) + i - place);
    }
}

void extend(Operation& o)
{
    constexpr int largest = 1023;
    const int count = leading_number(o.right, bad_amount);
    if (count < 1 || count > largest)
        throw PatternFailure{bad_amount};
    // Amounts of 1021 to 1023 are accepted but cut to 1020. A count shorter than `left` cuts it
    // off: "12345678" to 3 is "123".
    for (size_t i = 0; i < std::min(size_t(count), max_pattern_symbols); ++i)
        o.out += cyclic(o.left, i);
}

// Symbols of `left` are places in `right`: "312" with "abc" gives "cab". Place 0 or one past the
// end is refused.
void pbox(Operation& o)
{
    for (const char symbol : o.left)
        o.out += symbol_at(o.right, o.position(symbol) - 1);
}

void reverse(Operation& o) { o.put(std::string(o.left.rbegin(), o.left.rend()), reverse_too_long); }

void rotate(Operation& o)
{
    const int count = int(o.left.size());
    // Brings the amount into 0 to count - 1, as std::rotate needs. The turn is to the right: 11 on
    // "12345678" becomes 3 and gives "67812345".
    const int amount = (leading_number(o.right, bad_amount) % count + count) % count;
    std::rotate(o.left.begin(), o.left.end() - amount, o.left.end());
    o.put(o.left, rotate_too_long);
}

// By PatternOperator.
constexpr void (*operations[])(Operation&) = {
    block, apply_template, repeat, palindrome, step_between<true>, step_between<false>, concat, zigzag<false>, zigzag<true>,
    interleave, permute, extend, pbox, reverse, rotate};

std::string evaluate_pattern(const PatternTree& tree, int place, std::string_view alphabet, size_t& all_symbols)
{
    const PatternToken& node = tree.nodes[size_t(place)];
    std::string symbols = node.text;
    if (node.kind == PatternToken::operation) {
        Operation o{alphabet, evaluate_pattern(tree, node.left, alphabet, all_symbols), {}, node.primes};
        if (node.right >= 0)
            o.right = evaluate_pattern(tree, node.right, alphabet, all_symbols);
        operations[int(node.code)](o);
        symbols = std::move(o.out);
    }
    // The total is shared by the whole recursion and counts one extra for each node. "1-8 -> 400"
    // uses 2 + 2 + 9 + 4 + 401 = 418.
    all_symbols += symbols.size() + 1;
    if (symbols.empty())
        throw PatternFailure{no_symbols};
    if (symbols.size() > max_pattern_symbols || all_symbols > all_symbols_limit)
        throw PatternFailure{too_involved};
    return symbols;
}

}  // namespace

PatternResult expand_pattern(std::string_view text, std::string_view alphabet)
{
    try {
        const PatternTree tree = bparse(text);
        size_t all_symbols = 0;
        return {evaluate_pattern(tree, tree.root, alphabet, all_symbols)};
    } catch (const PatternFailure& failure) {
        return {{}, failure.error, failure.illegal_character};
    }
}

// A dash from a text looks much like a minus sign, and would be taken apart into bytes.
static PatternResult expand_typed_pattern(std::string_view text, std::string_view alphabet)
{
    const auto foreign = std::ranges::find_if(text, [](char c) { return uint8_t(c) >= 0x80; });
    if (foreign == text.end())
        return expand_pattern(text, alphabet);
    // Takes the whole character and not just its first byte, so that the message can show it; an
    // en dash has three bytes.
    std::string_view rest(foreign, text.end());
    PatternResult refused = {{}, illegal_character};
    append_utf8(refused.illegal_character, next_utf8(rest));
    return refused;
}

std::optional<std::string> getpat(std::string_view text, std::string_view alphabet)
{
    PatternResult result = expand_typed_pattern(text, alphabet);
    return result.error == none ? std::optional(std::move(result.symbols)) : std::nullopt;
}

std::optional<std::string> getpat_reporting(std::string_view text, std::string_view alphabet, int context)
{
    constexpr int16_t pattern_alert = 128;
    PatternResult result = expand_typed_pattern(text, alphabet);
    if (result.error == none)
        return std::move(result.symbols);
    // The error's number is also the index of its message. The texts have to be set before the
    // alert is shown.
    mtb_set_param_text(mtb_get_indexed_string(general_strings, context),
                       fill_format(mtb_get_indexed_string(general_strings, int(result.error)), {result.illegal_character}));
    show_stop_alert(pattern_alert);
    return {};
}

}  // namespace canvora
