#pragma once
#include "source.h"

#include <map>
#include <string>
#include <vector>

// The lines of palettes and pages, taken apart: rows of cells, each with its parts.

struct Part {
    Line line;
    std::string kind;                   // "slider"
    std::vector<std::string> texts;     // what stands in quotes, but for the click name
    std::string click_name;             // after the word `click`
    std::string binding, command, tip;
    std::vector<std::string> items;     // between braces
    std::vector<std::string> words;     // all others, in their order
};

using Cell = std::vector<Part>;         // empty for `-`
using Row = std::vector<Cell>;

// With the rows of the blocks that the lines `use`.
std::vector<Row> read_rows(const std::vector<Line>& lines, const std::map<std::string, Block>& blocks);

// These take what they return off the part. A part must end with nothing left.
bool take_option(Part& part, std::string_view word);
std::string take_next_word(Part& part, std::string_view what);
int take_number(Part& part, int lowest, int highest);
std::vector<int> take_numbers_after(Part& part, std::string_view word, int count);      // none without the word
std::string take_text(Part& part);      // empty when there is none
void expect_all_taken(const Part& part);
