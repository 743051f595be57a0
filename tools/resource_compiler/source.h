#pragma once
#include <cstdint>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// Readable resource texts: a headline at the left edge ("cursor 2 at 7 7"), its lines
// below, indented. Lines that begin with '#' at the left edge are comments.

struct Line {
    std::string text;       // without the indentation
    std::string file;
    int number = 0;
};

struct Block {
    Line headline;
    std::vector<Line> body;
};

struct CompileError : std::runtime_error {
    using std::runtime_error::runtime_error;
};
std::string place(const Line& line);        // "file:12"
[[noreturn]] void fail(const Line& line, const std::string& message);

std::vector<Block> read_blocks(const std::string& path);

// Takes one word after another off a line.
struct Words {
    explicit Words(const Line& source) : line(source), rest(source.text) {}
    const Line& line;
    std::string_view rest;
};
bool at_end(Words& words);
std::string next_word(Words& words);                // empty at the end
bool take_word(Words& words, std::string_view word);    // only when it is the next one
int64_t next_number(Words& words, int64_t lowest, int64_t highest);     // decimal, or hexadecimal after "0x"
std::string next_quoted(Words& words);              // "text" with \n, \" and \\; empty when none follows
std::string rest_of_line(Words& words);             // the same escapes; quotes keep blanks at the ends
void expect_end(Words& words);

// What goes into the resource file, in its stored form.
struct Compiled {
    struct Entry {
        std::string name;
        std::vector<uint8_t> data;
        Line source;
    };
    std::map<std::pair<uint32_t, int16_t>, Entry> entries;

    struct Item {
        std::string text;
        Line source;
    };
    std::map<int16_t, std::map<int, Item>> string_lists;    // several files may add to one list

    // Palettes are put together at the end, when all pages, menus and signs are known.
    std::vector<Block> palettes, palette_pages;
    std::map<std::string, Block> palette_blocks;
};

void add_resource(Compiled& out, uint32_t type, int16_t id, std::vector<uint8_t> data, const Line& source,
                  std::string name = {});
