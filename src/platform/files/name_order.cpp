/*
 * Turns names into keys and orders those keys. folded_name() decodes one- and two-byte UTF-8,
 * sends each letter through folded() and copies the bytes of longer sequences as they are.
 * compare_folded_names() walks two such keys side by side and folds nothing itself, so both names
 * must have been folded before.
 */
#include "platform/files/name_order.h"

#include "platform/base/bytes.h"

#include <algorithm>

namespace canvora {

// The plain letters of U+00C0 to U+017F; a blank for the two signs among them.
static constexpr char32_t first_accented = 0xC0;
static constexpr std::string_view plain_letters =
    "aaaaaaaceeeeiiiidnooooo ouuuuytsaaaaaaaceeeeiiiidnooooo ouuuuyty"
    "aaaaaaccccccccddddeeeeeeeeeegggggggghhhhiiiiiiiiiiiijjkkklllllll"
    "lllnnnnnnnnnoooooooorrrrrrssssssssttttttuuuuuuuuuuuuwwyyyzzzzzzs";

static char32_t folded(char32_t c)
{
    if (c >= first_accented && c - first_accented < plain_letters.size() && plain_letters[c - first_accented] != ' ')
        return char32_t(plain_letters[c - first_accented]);
    // Must come before the range below, which holds U'Ё' too and would turn it into U'ё' instead
    // of U'е'.
    if (c == U'Ё' || c == U'ё')
        return U'е';
    if (c >= U'Ѐ' && c <= U'Џ')
        return c + (U'ѐ' - U'Ѐ');
    const bool capital = (c >= 'A' && c <= 'Z') || (c >= U'Α' && c <= U'Ω') || (c >= U'А' && c <= U'Я');
    return capital ? c + ('a' - 'A') : c;
}

std::string folded_name(std::string_view name)
{
    std::string out;
    for (size_t i = 0; i < name.size(); ++i) {
        // All that is folded takes one or two bytes.
        char32_t c = uint8_t(name[i]);
        // É is C3 89: 3 << 6 | 9 gives 0xC9, which is entry 9 of the table, an e.
        if (c >= 0xC2 && c < 0xE0 && i + 1 < name.size() && (name[i + 1] & 0xC0) == 0x80) {
            c = (c & 0x1F) << 6 | (name[++i] & 0x3F);
        } else if (c >= 0x80) {
            out += name[i];
            continue;
        }
        const bool combining_accent = c >= 0x300 && c < 0x370;
        if (!combining_accent)
            append_utf8(out, folded(c));
    }
    return out;
}

static bool is_digit(char c) { return c >= '0' && c <= '9'; }

// Removes the digits at the start of `text` and returns them without leading zeros.
static std::string_view take_number(std::string_view& text)
{
    std::string_view digits = text.substr(0, text.find_first_not_of("0123456789"));
    text.remove_prefix(digits.size());
    // Zeros alone leave nothing, so "0" and "000" are equal; min() catches the npos of that case.
    digits.remove_prefix(std::min(digits.find_first_not_of('0'), digits.size()));
    return digits;
}

int compare_folded_names(std::string_view a, std::string_view b)
{
    while (!a.empty() && !b.empty()) {
        if (is_digit(a[0]) && is_digit(b[0])) {
            const std::string_view first = take_number(a), second = take_number(b);
            // Without leading zeros the longer number is the larger: 10 against 9 gives 2 - 1 = 1.
            // The value is never computed, so a long run of digits can't overflow.
            if (first != second)
                return first.size() != second.size() ? int(first.size()) - int(second.size()) : first.compare(second);
        } else if (a[0] != b[0]) {
            return uint8_t(a[0]) - uint8_t(b[0]);
        } else {
            a.remove_prefix(1);
            b.remove_prefix(1);
        }
    }
    return int(a.size()) - int(b.size());
}

}  // namespace canvora
