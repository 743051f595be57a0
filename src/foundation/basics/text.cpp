#include "foundation/basics/text.h"

#include <algorithm>
#include <cmath>

namespace canvora {

static char lower(char c) { return c >= 'A' && c <= 'Z' ? char(c + ('a' - 'A')) : c; }

std::string format_short_number(int value, bool percent)
{
    std::string text = std::to_string(value);
    if (text.size() < 3)
        text.insert(0, 3 - text.size(), ' ');
    if (percent)
        text += '%';
    return text;
}

std::string_view trim_leading_spaces(std::string_view text)
{
    return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

std::string lower_case_ascii(std::string_view text)
{
    std::string out(text);
    std::transform(out.begin(), out.end(), out.begin(), lower);
    return out;
}

bool equal_ignoring_case(std::string_view a, std::string_view b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) { return lower(x) == lower(y); });
}

int16_t round_float_to_short(float value)
{
    if (std::isnan(value))
        return 0;
    return int16_t(std::clamp(std::floor(double(value) + 0.5), -32768.0, 32767.0));
}

}  // namespace canvora
