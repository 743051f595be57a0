#pragma once
#include "materials/weaves/pattern_language.h"

// Reads a text of the pattern language into a tree. Only pattern_language.cpp uses this.

namespace canvora {

enum class PatternOperator : uint8_t {
    block, template_, repeat, palindrome, upto, downto, concat, downup, updown, interleave, permute, extend, pbox,
    reverse, rotate,
};

// Also a node of the tree.
struct PatternToken {
    enum Kind : uint8_t { operand, operation, open_group, close_group } kind = operand;
    PatternOperator code = PatternOperator::concat;
    int primes = 0;                     // apostrophes after a stepping operator: further full cycles
    std::string text = {};              // of an operand; a byte with count_bit is a count
    int left = -1, right = -1;          // places in PatternTree::nodes; a postfix operator has no right one
};
constexpr uint8_t count_bit = 0x80;

struct PatternTree {
    std::vector<PatternToken> nodes;
    int root = -1;
};

// Thrown by the parser and the operators, and caught in expand_pattern.
struct PatternFailure {
    PatternError error;
    std::string illegal_character = {};
};

PatternTree bparse(std::string_view text);

}  // namespace canvora
