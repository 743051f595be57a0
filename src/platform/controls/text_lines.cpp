/*
 * Steps through UTF-8 text by characters as a reader sees them, breaks it into lines by measured
 * width, and draws or shortens it. The cuts rest on next_character: fitting adds one such step at
 * a time and measures the start again, so no cut falls between a letter and its accent. Widths
 * come from the current port, so its font must be set before find_lines runs and stay the same
 * until the lines are drawn.
 */
#include "platform/controls/text_lines.h"

#include "platform/base/bytes.h"
#include "platform/drawing/drawing.h"

#include <algorithm>

namespace canvora {

char32_t character_at(std::string_view text, size_t at)
{
    text = text.substr(std::min(at, text.size()));
    return next_utf8(text);
}

static size_t next_start(std::string_view text, size_t at)
{
    std::string_view rest = text.substr(at);
    next_utf8(rest);
    return text.size() - rest.size();
}

// Accents, variants, skin colors and joiners belong to the character before them.
static bool joins_previous(char32_t c)
{
    return (c >= 0x300 && c < 0x370) || c == 0x200D || (c >= 0xFE00 && c < 0xFE10) || (c >= 0x1F3FB && c < 0x1F400);
}

size_t next_character(std::string_view text, size_t at)
{
    if (at >= text.size())
        return text.size();
    // A joiner (0x200D) ties the characters on both sides of it, so `last` is checked as well as
    // what follows. An "e" followed by U+0301 is one step of 1 + 2 = 3 bytes.
    for (char32_t last = 0;;) {
        last = character_at(text, at);
        at = next_start(text, at);
        if (at == text.size() || !(joins_previous(character_at(text, at)) || last == 0x200D))
            return at;
    }
}

// Walks from the start, because a joined character can't be told from its last bytes. Gives 0 for
// 0.
size_t previous_character(std::string_view text, size_t at)
{
    at = std::min(at, text.size());
    size_t start = 0;
    for (size_t next = 0; next < at; next = next_character(text, next))
        start = next;
    return start;
}

// The longest start of the text that fits; at least one character.
static size_t fitting(std::string_view text, int width)
{
    size_t fits = next_character(text, 0);
    for (size_t next = fits; next < text.size();) {
        next = next_character(text, next);
        if (mtb_string_width(text.substr(0, next)) > width)
            break;
        fits = next;
    }
    return fits;
}

static size_t first_line_length(std::string_view paragraph, int width)
{
    if (mtb_string_width(paragraph) <= width)
        return paragraph.size();
    const size_t fits = fitting(paragraph, width);
    // Looks one byte past what fits, so a blank right behind the last whole word still counts: in
    // "ab cd" with room for "ab", fits is 2 and the blank at 2 is found. A blank at 0 would make
    // an empty line.
    const size_t blank = paragraph.substr(0, fits + 1).rfind(' ');
    return blank == std::string_view::npos || blank == 0 ? fits : blank;
}

std::vector<TextLine> find_lines(std::string_view text, int width)
{
    std::vector<TextLine> lines;
    for (size_t start = 0;;) {
        const size_t end = std::min(text.find_first_of("\r\n", start), text.size());
        // Runs at least once, so an empty paragraph, or the end of a text behind its last line
        // end, still gives an empty line.
        do {
            const size_t length = first_line_length(text.substr(start, end - start), width);
            lines.push_back({start, start + length});
            start += length;
            while (start < end && text[start] == ' ')   // blanks at a break hang over the edge
                ++start;
        } while (start < end);
        if (end == text.size())
            return lines;
        start = text.compare(end, 2, "\r\n") == 0 ? end + 2 : end + 1;
    }
}

void draw_text_lines(std::string_view text, const Rect& rect, TextAlign align)
{
    int v = rect.top + text_baseline;
    for (const TextLine& range : find_lines(text, rect_width(rect))) {
        const std::string_view line = text.substr(range.start, range.end - range.start);
        const int spare = align == TextAlign::left ? 0 : rect_width(rect) - mtb_string_width(line);
        mtb_move_to(rect.left + (align == TextAlign::center ? spare / 2 : spare), v);
        mtb_draw_string(line);
        v += text_line_height;
    }
}

std::string shorten_text(std::string_view text, int width)
{
    if (text.empty() || mtb_string_width(text) <= width)
        return std::string(text);
    const int room = width - mtb_char_width(U'\u2026');
    return std::string(text.substr(0, fitting(text, room))) + "\u2026";
}

}  // namespace canvora
