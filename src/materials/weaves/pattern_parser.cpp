/*
 * Turns a pattern text into a tree by operator precedence. scan_pattern_tokens cuts the text into
 * tokens, and bparse then links these same tokens into the tree by writing the places of their
 * operands into the operators, so the vector must not be reordered once parsing has begun. Each
 * open group has a ParseFrame with its own stacks; reduce empties them as far as precedence
 * allows, and finish_group leaves a single operand that stands for the group. All errors leave as
 * PatternFailure.
 */
#include "materials/weaves/pattern_parser.h"

#include "script/tokens/text_line.h"

#include <algorithm>

namespace canvora {

namespace {

using enum PatternOperator;
using enum PatternError;
using Tokens = std::vector<PatternToken>;

// Every node of the tree is a token, so max_tokens also bounds how deep the evaluation recurses.
// The text outside all parentheses counts as a group, which leaves 249 for nesting.
constexpr size_t max_tokens = 500, max_groups = 250;

// By PatternOperator.
constexpr struct { std::string_view keyword, short_keyword, sign; int precedence; } operators[] = {
    {"block", "", "[]", 8},     {"template", "temp", ":", 8},  {"repeat", "rep", "*", 8},  {"palindrome", "pal", "|", 4},
    {"upto", "", "<", 16},      {"downto", "", ">", 16},       {"concat", "", ",", 16},    {"downup", "", "><", 12},
    {"updown", "", "<>", 12},   {"interleave", "int", "~", 8}, {"permute", "perm", "", 8}, {"extend", "ext", "->", 8},
    {"pbox", "", "", 8},        {"reverse", "rev", "`", 8},    {"rotate", "rot", "#", 8},
};

bool is_postfix(PatternOperator code) { return code == palindrome || code == reverse; }
bool is_digit(char c) { return c >= '0' && c <= '9'; }
bool is_word_character(char c) { return is_digit(c) || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z'); }
// The '\0' for an empty text is no digit, letter or bracket, so loops that test this character
// also stop at the end of the text.
char first_of(std::string_view text) { return text.empty() ? '\0' : text.front(); }

bool take(std::string_view& text, std::string_view start)
{
    const bool found = text.starts_with(start);
    if (found)
        text.remove_prefix(start.size());
    return found;
}

int take_primes(std::string_view& text)
{
    int primes = 0;
    while (take(text, "'"))
        ++primes;
    return primes;
}

PatternToken operator_token(PatternOperator code, std::string_view& text)
{
    // Only the four walking operators take primes. After any other operator they stay in the text
    // for the scanner.
    const bool steps = code == upto || code == downto || code == downup || code == updown;
    return {PatternToken::operation, code, steps ? take_primes(text) : 0};
}

// The longest sign that the text begins with.
std::optional<PatternToken> take_sign(std::string_view& text)
{
    // Two characters go first, or "<>" would be read as "<" and ">". The test of the length also
    // keeps out operators without a sign, since take finds an empty string in front of every text.
    for (const size_t length : {size_t(2), size_t(1)})
        for (size_t i = 0; i < std::size(operators); ++i)
            if (operators[i].sign.size() == length && take(text, operators[i].sign))
                return operator_token(PatternOperator(i), text);
    return {};
}

PatternToken take_word(std::string_view& text)
{
    std::string word;
    for (;;) {
        // Drops the top bit, so that a stored byte beyond ASCII can go on a word as the letter it
        // then equals.
        const char c = first_of(text) & 0x7F;
        if (c != '{' && !is_word_character(c))
            break;
        text.remove_prefix(1);
        if (c == '{') {
            int16_t count = 0;
            (void)read_short(text, count);
            take(text, "}");
            // "{12}" becomes one byte, 12 with count_bit set, which block later reads as a count
            // and not as a symbol.
            word += char(count | count_bit);
        } else {
            word += char(is_digit(c) ? c : c | 0x20);
        }
    }
    // The word must not be empty here, or it would match the empty short keyword of block. The
    // scanner calls only at a '{', digit or letter. A keyword is an operator even where an operand
    // is expected.
    for (size_t i = 0; i < std::size(operators); ++i)
        if (word == operators[i].keyword || word == operators[i].short_keyword)
            return operator_token(PatternOperator(i), text);
    return {.text = word};
}

// After its "[". "[ab 3 c 2]" becomes "(abc block {3}{3}{2})".
void scan_bracket_list(std::string_view& text, Tokens& tokens)
{
    const auto skip_separators = [&text] {
        do
            skip_blanks(text);
        while (take(text, ","));
    };
    std::string symbols, counts;
    bool mirrored = false;
    // The end is either "]" or "|]", and the second asks for the mirrored form. A list that is
    // never closed fails as a bad item.
    for (skip_separators(); !take(text, "]") && !(mirrored = take(text, "|]")); skip_separators()) {
        if (!is_word_character(first_of(text)))
            throw PatternFailure{bad_list_item};
        // Digits are symbols too, so a blank or comma has to part them from the count: "[a3]" has
        // no count, "[a 3]" puts a three times.
        for (; is_word_character(first_of(text)); text.remove_prefix(1))
            symbols += text.front();
        skip_separators();
        if (first_of(text) == ']' || first_of(text) == '|')
            throw PatternFailure{list_count_missing};
        int count = 0;
        for (; is_digit(first_of(text)); text.remove_prefix(1))
            if ((count = count * 10 + text.front() - '0') >= count_bit)
                throw PatternFailure{list_count_too_large};
        // Gives the count to all symbols added since the last one: after "ab 3" `counts` has two
        // entries, after "c 2" a third.
        counts.resize(symbols.size(), char(count | count_bit));
    }
    const PatternToken open{PatternToken::open_group}, close{PatternToken::close_group};
    // Mirrors symbols and counts alike, so that they stay paired: "[ab 3 c 2 |]" has the symbols
    // "abcb" and the counts 3, 3, 2, 3, and gives "aaabbbccbbb".
    const auto add_operand = [&](const std::string& operand) {
        if (mirrored)
            tokens.insert(tokens.end(), {open, {.text = operand}, {PatternToken::operation, palindrome}, close});
        else
            tokens.push_back({.text = operand});
    };
    tokens.push_back(open);
    add_operand(symbols);
    tokens.push_back({PatternToken::operation, block});
    add_operand(counts);
    tokens.push_back(close);
}

Tokens scan_pattern_tokens(const std::string_view whole)
{
    Tokens tokens;
    std::string_view text = whole;
    for (skip_blanks(text); !text.empty(); skip_blanks(text)) {
        // The character that touches the current place on the left, or 0 at the start of the text.
        // A dash needs it to find its direction.
        const signed char before = text.size() < whole.size() ? whole[whole.size() - text.size() - 1] : 0;
        // The order of these tests matters: take_sign has to see "->" and "[]" before the lone "-"
        // and "[" are tried.
        if (take(text, "(")) {
            tokens.push_back({PatternToken::open_group});
        } else if (take(text, ")")) {
            tokens.push_back({PatternToken::close_group});
        } else if (const std::optional<PatternToken> sign = take_sign(text)) {
            tokens.push_back(*sign);
        } else if (take(text, "-")) {
            const int primes = take_primes(text);
            const signed char after = first_of(text);
            // Codes of the touching characters are compared, not positions in an alphabet: "1-8"
            // goes up and "8-1" down. Blanks on both sides of the dash count as equal ends.
            if (before == after)
                throw PatternFailure{equal_ends};
            tokens.push_back({PatternToken::operation, before < after ? upto : downto, primes});
        } else if (take(text, "[")) {
            scan_bracket_list(text, tokens);
        } else if (text.front() == '{' || is_word_character(text.front())) {
            tokens.push_back(take_word(text));
        } else {
            throw PatternFailure{illegal_character, std::string(1, text.front())};
        }
        if (tokens.size() > max_tokens)
            throw PatternFailure{too_involved};
    }
    return tokens;
}

// The stacks of one open group, as places among the tokens.
struct ParseFrame {
    std::vector<int> operands, operators;
};

int pop(std::vector<int>& stack, PatternError if_empty)
{
    if (stack.empty())
        throw PatternFailure{if_empty};
    const int top = stack.back();
    stack.pop_back();
    return top;
}

// Gives their operands to the waiting operators that bind at least as tightly as `precedence`.
void reduce(Tokens& nodes, ParseFrame& frame, int precedence = 0)
{
    while (!frame.operators.empty()) {
        PatternToken& node = nodes[size_t(frame.operators.back())];
        // An operator of equal precedence is finished first, so chains group from the left. In
        // "12~3,4" the "~" has 8 and waits for the "," with 16, which gives 12~(3,4). A postfix
        // operator never waits, as its operand is already there.
        if (!is_postfix(node.code) && operators[int(node.code)].precedence + 1 < precedence)
            return;
        // The operand on top is the last one read, which is the right one of a binary operator; it
        // is moved there before the left one is popped.
        node.left = pop(frame.operands, no_operand);
        if (!is_postfix(node.code)) {
            node.right = node.left;
            node.left = pop(frame.operands, no_left_operand);
        }
        // The operator's own place now stands for its result, as an operand of what comes next.
        frame.operands.push_back(frame.operators.back());
        frame.operators.pop_back();
    }
}

int finish_group(Tokens& nodes, ParseFrame& frame, PatternError if_empty, PatternError if_several)
{
    reduce(nodes, frame);
    if (frame.operands.size() > 1)
        throw PatternFailure{if_several};
    return pop(frame.operands, if_empty);
}

}  // namespace

// For "1-8 -> 400" the tokens are 0 "1", 1 upto, 2 "8", 3 extend, 4 "400". Upto binds tighter and
// gets 0 and 2, extend gets 1 and 4, and the root is 3.
PatternTree bparse(std::string_view text)
{
    Tokens nodes = scan_pattern_tokens(text);
    std::vector<ParseFrame> frames(1);
    for (int i = 0; i < int(nodes.size()); ++i) {
        const PatternToken& token = nodes[size_t(i)];
        if (frames.empty())
            throw PatternFailure{after_last_group};
        // This reference ends with emplace_back or pop_back below, so a closing group is finished
        // before its frame is removed.
        ParseFrame& frame = frames.back();
        if (token.kind == PatternToken::operand) {
            frame.operands.push_back(i);
        } else if (token.kind == PatternToken::operation) {
            reduce(nodes, frame, operators[int(token.code)].precedence);
            // After the reduction, a group that has begun with an operand still holds one; an
            // empty stack means that the operator came first.
            if (frame.operands.empty())
                throw PatternFailure{operator_first};
            frame.operators.push_back(i);
        } else if (token.kind == PatternToken::open_group) {
            if (frames.size() == max_groups)
                throw PatternFailure{too_involved};
            frames.emplace_back();
        } else {
            const int group = finish_group(nodes, frame, empty_group, several_in_group);
            frames.pop_back();
            if (!frames.empty())
                frames.back().operands.push_back(group);
        }
    }
    // One ")" too many removes the outermost frame as well. If it is the last token the error is
    // raised here, otherwise at the token after it.
    if (frames.size() != 1)
        throw PatternFailure{frames.empty() ? closed_too_often : group_not_closed};
    // The root has to be found before the tokens are moved into the result. Places stay valid
    // through the move.
    const int root = finish_group(nodes, frames.back(), empty_text, several_expressions);
    return {std::move(nodes), root};
}

}  // namespace canvora
