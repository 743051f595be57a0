/*
 * Takes written lines apart into rows of cells and parts, and hands out the contents of a part
 * piece by piece. read_rows puts the rows of named blocks where a `use` stands, down to a limited
 * depth. The take functions remove what they return, so a caller takes options and their numbers
 * off before the plain word behind them, and ends with expect_all_taken, which reports what is
 * left.
 */
#include "palette_rows.h"

#include <algorithm>

namespace {

constexpr int deepest_use = 8;

// Up to the closing character. Parentheses may lie inside one another.
std::string take_enclosed(Words& words, char closing)
{
    const char opening = words.rest[0];
    int depth = 0;
    for (size_t i = 0; i < words.rest.size(); ++i) {
        // The opening character itself brings the depth to 1, so it is 0 again just at its
        // partner: `(a (b) c) x` gives `a (b) c` and leaves ` x`.
        depth += (words.rest[i] == opening) - (words.rest[i] == closing);
        if (depth == 0) {
            const std::string inside(words.rest.substr(1, i - 1));
            words.rest.remove_prefix(i + 1);
            return inside;
        }
    }
    fail(words.line, std::string("the closing ") + closing + " is missing");
}

std::vector<std::string> split_items(std::string_view text)
{
    std::vector<std::string> items;
    while (!text.empty()) {
        text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
        // size() stands in for npos when no comma is left. Blanks before an item go, those behind
        // it stay, and `a,,b` has an empty item in the middle.
        const size_t comma = std::min(text.find(','), text.size());
        items.emplace_back(text.substr(0, comma));
        text.remove_prefix(std::min(comma + 1, text.size()));
    }
    return items;
}

bool part_ends(Words& words)
{
    // Slashes open a comment only where a word could begin; within a bare word they stay text.
    if (!at_end(words) && words.rest.starts_with("//"))
        words.rest = {};
    return words.rest.empty() || words.rest[0] == '|' || words.rest[0] == ',';
}

std::string take_bare_word(Words& words)
{
    const std::string word(words.rest.substr(0, words.rest.find_first_of(" \t|,")));
    words.rest.remove_prefix(word.size());
    return word;
}

Part read_part(Words& words)
{
    Part part;
    part.line = words.line;
    if (part_ends(words))
        fail(words.line, "a part is missing; an empty cell is written -");
    part.kind = take_bare_word(words);
    while (!part_ends(words)) {
        switch (words.rest[0]) {
        case '"':
            // The word `click` claims the quoted text right behind it and is dropped, or
            // expect_all_taken would find it left over.
            if (!part.words.empty() && part.words.back() == "click") {
                part.words.pop_back();
                part.click_name = next_quoted(words);
            } else {
                part.texts.push_back(next_quoted(words));
            }
            break;
        case '[': part.binding = take_enclosed(words, ']'); break;
        case '<': part.command = take_enclosed(words, '>'); break;
        case '(': part.tip = take_enclosed(words, ')'); break;
        case '{': part.items = split_items(take_enclosed(words, '}')); break;
        default: part.words.push_back(take_bare_word(words));
        }
    }
    return part;
}

Row read_row(const Line& line)
{
    Words words(line);
    // Starts with one cell, so a row has one even if only `-` is written. A comma goes on in the
    // same cell, a bar opens the next: `a, b | -` gives a cell of two parts and an empty one. A
    // separator at the end fails in read_part.
    Row row(1);
    for (;; words.rest.remove_prefix(1)) {
        Part part = read_part(words);
        if (part.kind != "-" && part.kind != "…")
            row.back().push_back(std::move(part));
        if (words.rest.empty())
            return row;
        if (words.rest[0] == '|')
            row.emplace_back();
    }
}

std::vector<Row> expand_rows(const std::vector<Line>& lines, const std::map<std::string, Block>& blocks, int depth)
{
    std::vector<Row> rows;
    for (const Line& line : lines) {
        Row written = read_row(line), row;
        for (Cell& cell : written) {
            if (cell.size() != 1 || cell[0].kind != "use") {
                row.push_back(cell);
                continue;
            }
            const std::string name = take_next_word(cell[0], "the name of a block");
            // take_option has to come first: if the size were asked first, `across` could stay in
            // the part and expect_all_taken would refuse it. Beside other cells a block can only
            // go across.
            const bool across = take_option(cell[0], "across") || written.size() > 1;
            expect_all_taken(cell[0]);
            const auto block = blocks.find(name);
            // Eight uses within one another work; the ninth fails, which also stops a block that
            // uses itself.
            if (block == blocks.end() || depth == deepest_use)
                fail(line, "there is no block \"" + name + "\", or it uses itself");
            for (const Row& used : expand_rows(block->second.body, blocks, depth + 1)) {
                if (across)
                    row.insert(row.end(), used.begin(), used.end());
                else
                    rows.push_back(used);
            }
        }
        // A `use` alone on its line has put its rows straight into the result and leaves this row
        // empty.
        if (!row.empty())
            rows.push_back(row);
    }
    return rows;
}

int to_number(const Part& part, const std::string& word, int lowest, int highest)
{
    // Carries the file and line number along, so that a failure can name the place in the source.
    const Line line{word, part.line.file, part.line.number};
    Words words(line);
    return int(next_number(words, lowest, highest));
}

}  // namespace

std::vector<Row> read_rows(const std::vector<Line>& lines, const std::map<std::string, Block>& blocks)
{
    return expand_rows(lines, blocks, 0);
}

bool take_option(Part& part, std::string_view word) { return std::erase(part.words, word) > 0; }

std::string take_next_word(Part& part, std::string_view what)
{
    if (part.words.empty())
        fail(part.line, part.kind + " needs " + std::string(what));
    const std::string word = part.words.front();
    part.words.erase(part.words.begin());
    return word;
}

int take_number(Part& part, int lowest, int highest)
{
    return to_number(part, take_next_word(part, "a number"), lowest, highest);
}

std::vector<int> take_numbers_after(Part& part, std::string_view word, int count)
{
    const auto found = std::ranges::find(part.words, word);
    if (found == part.words.end())
        return {};
    // The distance counts the word itself: `menu 5` gives 2 for a count of 1 and passes, `menu`
    // alone gives 1 and fails.
    if (part.words.end() - found <= count)
        fail(part.line, "a number is missing after \"" + std::string(word) + "\"");
    std::vector<int> numbers;
    for (int i = 1; i <= count; ++i)
        numbers.push_back(to_number(part, found[i], 0, INT16_MAX));
    part.words.erase(found, found + count + 1);
    return numbers;
}

std::string take_text(Part& part)
{
    if (part.texts.empty())
        return {};
    const std::string text = part.texts.front();
    part.texts.erase(part.texts.begin());
    return text;
}

void expect_all_taken(const Part& part)
{
    for (const auto* left : {&part.words, &part.texts, &part.items}) {
        if (!left->empty())
            fail(part.line, "\"" + left->front() + "\" is too much for " + part.kind);
    }
}
