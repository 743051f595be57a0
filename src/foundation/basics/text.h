#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Small text helpers. Text is UTF-8; these only touch ASCII characters.

namespace canvora {

// At least three characters wide, right-aligned: "  5", " -5", " 42%", "1234".
std::string format_short_number(int value, bool percent = false);

std::string_view trim_leading_spaces(std::string_view text);
std::string lower_case_ascii(std::string_view text);
bool equal_ignoring_case(std::string_view a, std::string_view b);

int16_t round_float_to_short(float value);      // for coordinates: halves go up, so -2.5 gives -2

}  // namespace canvora
