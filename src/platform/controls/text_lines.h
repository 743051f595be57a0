#pragma once
#include "platform/base/geometry.h"

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

// Paragraphs and single lines of text in the current port's font, and steps from one
// character to the next as a reader counts them: with its accents and variants.

namespace canvora {

char32_t character_at(std::string_view text, size_t at);            // 0 at the end
size_t next_character(std::string_view text, size_t at);
size_t previous_character(std::string_view text, size_t at);

struct TextLine {
    size_t start = 0, end = 0;      // bytes; the blanks and line ends between two lines belong to none
};
// Breaks at blanks to fit the width, and at line ends. At least one line.
std::vector<TextLine> find_lines(std::string_view text, int width);

enum class TextAlign : uint8_t { left, center, right };
constexpr int text_line_height = 18, text_baseline = 13;    // of menu text in rows and paragraphs
void draw_text_lines(std::string_view text, const Rect& rect, TextAlign align);

// Cuts at whole characters and ends with an ellipsis when the text is wider.
std::string shorten_text(std::string_view text, int width);

}  // namespace canvora
