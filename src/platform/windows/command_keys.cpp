#include "platform/windows/command_keys.h"

namespace canvora {

// By key code. A blank stands for a key that has no character of its own there.
static constexpr std::string_view us_keys = "asdfhgzxcv bqweryt123465=97-80]ou[ip lj'k;\\,/nm.  `";

// From Greek on, without the additional Latin letters and the blocks of punctuation and symbols.
static bool is_of_another_alphabet(char32_t c)
{
    return c >= 0x370 && !(c >= 0x1E00 && c < 0x1F00) && !(c >= 0x2000 && c < 0x2C00);
}

char32_t command_character(const Event& event)
{
    char32_t c = event_character(event);
    const size_t code = event_key_code(event);
    if (is_of_another_alphabet(c) && code < us_keys.size() && us_keys[code] != ' ')
        c = char32_t(us_keys[code]);
    else if (!(event.modifiers & caps_lock_key))
        return c;
    const char32_t small = c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c;
    const bool is_letter = small >= 'a' && small <= 'z';
    return is_letter && event.modifiers & shift_key ? small - 'a' + 'A' : small;
}

bool stops_work(const Event& event)
{
    if (event.kind != key_down)
        return false;
    const char32_t c = event_character(event);
    return event.modifiers & command_key ? c == '.' : c == char_escape && !(event.modifiers & chord_keys);
}

}  // namespace canvora
