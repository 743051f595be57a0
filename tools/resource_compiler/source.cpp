/*
 * Reads resource texts into blocks, takes their lines apart word by word, and collects the
 * finished resources. The reading functions share a Words, whose rest shrinks from the front as
 * they take from it, so the order of calls is the order on the line. It only refers to its Line,
 * which must outlive it. Mistakes throw a CompileError that begins with file and line, so nothing
 * has to be checked after a call.
 */
#include "source.h"

#include "platform/base/bytes.h"

#include <charconv>
#include <fstream>

using canvora::is_utf8;
using canvora::type_code_text;

std::string place(const Line& line) { return line.file + ":" + std::to_string(line.number); }

void fail(const Line& line, const std::string& message) { throw CompileError(place(line) + ": " + message); }

std::vector<Block> read_blocks(const std::string& path)
{
    std::ifstream in(path);
    if (!in)
        throw CompileError(path + ": can't be read");
    std::vector<Block> blocks;
    int number = 0;
    for (std::string text; std::getline(in, text);) {
        Line line{text, path, ++number};
        // This comes before comments are dropped, so they have to be UTF-8 as well.
        if (!is_utf8(text))
            fail(line, "this line is no UTF-8 text");
        const size_t first = text.find_first_not_of(" \t");
        const size_t last = text.find_last_not_of(" \t\r");
        // A line with nothing but a carriage return has a first character but no last one, so both
        // are tested. An indented '#' is not a comment and stays in the body.
        if (first == text.npos || last == text.npos || text[0] == '#')
            continue;
        line.text = text.substr(first, last - first + 1);
        if (first == 0)
            blocks.push_back({line, {}});
        else if (blocks.empty())
            fail(line, "an indented line needs a headline above it");
        else
            blocks.back().body.push_back(line);
    }
    return blocks;
}

static void skip_blanks(Words& words)
{
    // With only blanks left the search gives npos; the min turns that into the whole rest, as
    // remove_prefix may not go beyond it.
    words.rest.remove_prefix(std::min(words.rest.find_first_not_of(" \t"), words.rest.size()));
}

bool at_end(Words& words)
{
    // Callers rely on this skip: when the answer is no, rest begins with a character that isn't
    // blank.
    skip_blanks(words);
    return words.rest.empty();
}

std::string next_word(Words& words)
{
    skip_blanks(words);
    const std::string_view word = words.rest.substr(0, words.rest.find_first_of(" \t"));
    words.rest.remove_prefix(word.size());
    return std::string(word);
}

bool take_word(Words& words, std::string_view word)
{
    const std::string_view before = words.rest;
    // The whole word has to match: "rounded" is not taken for "round", and rest is put back as it
    // was.
    if (next_word(words) == word)
        return true;
    words.rest = before;
    return false;
}

int64_t next_number(Words& words, int64_t lowest, int64_t highest)
{
    const std::string word = next_word(words);
    const bool hexadecimal = word.starts_with("0x");
    const char* start = word.data() + (hexadecimal ? 2 : 0);
    int64_t number = 0;
    const auto [end, error] = std::from_chars(start, word.data() + word.size(), number, hexadecimal ? 16 : 10);
    // A lone "0x" leaves no digits and fails here, as does "12a", where the reading stops before
    // the end of the word.
    if (word.empty() || error != std::errc() || end != word.data() + word.size())
        fail(words.line, "a number belongs here, not \"" + word + "\"");
    if (number < lowest || number > highest)
        fail(words.line, word + " is outside " + std::to_string(lowest) + " to " + std::to_string(highest));
    return number;
}

// Replaces escapes up to the closing quote, or to the end when there is none to expect.
static std::string unescaped(Words& words, bool quoted)
{
    std::string text;
    while (!words.rest.empty()) {
        const char c = words.rest[0];
        words.rest.remove_prefix(1);
        if (quoted && c == '"')
            return text;
        if (c != '\\') {
            text += c;
            continue;
        }
        // A backslash at the very end yields a zero character, which the next test refuses like a
        // wrong escape.
        const char escape = words.rest.empty() ? '\0' : words.rest[0];
        if (escape != 'n' && escape != '\\' && escape != '"')
            fail(words.line, "only \\n, \\\" and \\\\ may follow a backslash");
        text += escape == 'n' ? '\n' : escape;
        words.rest.remove_prefix(1);
    }
    if (quoted)
        fail(words.line, "the closing quote is missing");
    return text;
}

std::string next_quoted(Words& words)
{
    skip_blanks(words);
    // No quote and an empty pair of quotes give the same result; callers can't tell them apart.
    if (!words.rest.starts_with('"'))
        return {};
    words.rest.remove_prefix(1);
    return unescaped(words, true);
}

std::string rest_of_line(Words& words)
{
    skip_blanks(words);
    if (!words.rest.starts_with('"'))
        return unescaped(words, false);
    const std::string text = next_quoted(words);
    expect_end(words);
    return text;
}

void expect_end(Words& words)
{
    if (!at_end(words))
        fail(words.line, "\"" + std::string(words.rest) + "\" is too much here");
}

void add_resource(Compiled& out, uint32_t type, int16_t id, std::vector<uint8_t> data, const Line& source,
                  std::string name)
{
    // try_emplace leaves an existing entry alone and returns it, so the message can name both
    // places.
    const auto [entry, is_new] = out.entries.try_emplace({type, id}, Compiled::Entry{std::move(name), std::move(data), source});
    if (!is_new) {
        const std::string resource = type_code_text(type) + " " + std::to_string(id);
        fail(source, resource + " stands already at " + place(entry->second.source));
    }
}
