/*
 * Turns the text of a color set into a ColorSet and back, and adds, sorts, finds and varies its
 * entries. Reading goes line by line: a line is either a keyword with a number or a color with
 * optional variances and a name, and one bad line rejects the whole text. Places in `entries`
 * change with sorting, while an entry's `index` stays with it, so the two must not be mixed up.
 * Apart from holding current_color_set, the code works only on the set it is given.
 */
#include "materials/color_sets/color_set.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/basics/sorting.h"
#include "foundation/basics/text.h"
#include "foundation/files/text_file.h"
#include "picture/pixels/color_math.h"
#include "picture/pixels/luminance.h"
#include "script/tokens/text_line.h"

#include <algorithm>
#include <cstdio>
#include <tuple>

namespace canvora {

std::optional<ColorSet> current_color_set;

// The text

namespace {

// Reading and writing share this table, so a new row is understood and saved at once. The minimum
// of 1 for columns matters beyond the display, since append_color_set_entry divides by them.
constexpr struct { std::string_view word; int ColorSet::*value; int minimum, maximum; } keyword_lines[] = {
    {"ROWS", &ColorSet::rows, 1, max_grid_side},
    {"COLS", &ColorSet::columns, 1, max_grid_side},
    {"WIDTH", &ColorSet::square_width, 1, max_square_side},
    {"HEIGHT", &ColorSet::square_height, 1, max_square_side},
    {"TEXTHEIGHT", &ColorSet::text_height, 0, max_square_side},
    {"SPACING", &ColorSet::spacing, 0, max_square_side},
};

using Labels = std::array<std::string_view, 3>;
constexpr Labels color_labels = {"R", "G", "B"}, alternate_labels = {"AR", "AG", "AB"}, variance_labels = {"HV", "SV", "VV"};

// Skips blanks even when the sign isn't there, but removes the sign only if it matches.
bool take(std::string_view& line, std::string_view sign)
{
    skip_blanks(line);
    const bool found = equal_ignoring_case(line.substr(0, sign.size()), sign);
    if (found)
        line.remove_prefix(sign.size());
    return found;
}

// "HV:" begins the variances, "HV blue" is a name.
bool has_label(std::string_view line, std::string_view label) { return take(line, label) && take(line, ":"); }

// "R: 12, G: 34, B: 56"
template <class Number>
bool take_three(std::string_view& line, const Labels& labels, Number (&values)[3], bool (*read)(std::string_view&, Number&))
{
    for (size_t i = 0; i < 3; ++i) {
        if ((i > 0 && !take(line, ",")) || !take(line, labels[i]) || !take(line, ":"))
            return false;
        skip_blanks(line);
        if (!read(line, values[i]))
            return false;
    }
    return true;
}

bool read_color_line(std::string_view line, ColorSet& set)
{
    int16_t channels[3], unused[3];
    double variances[3] = {};
    // Alternate colors are checked for form and then dropped; variances that are missing stay 0. A
    // full set counts as a failure too, which makes parse_color_set reject the text.
    if (set.entries.size() >= max_set_colors || !take_three(line, color_labels, channels, read_short) ||
        (has_label(line, alternate_labels[0]) && !take_three(line, alternate_labels, unused, read_short)) ||
        (has_label(line, variance_labels[0]) && !take_three<double>(line, variance_labels, variances, read_real)))
        return false;
    ColorSetEntry entry{.index = int(set.entries.size())};
    for (size_t i = 0; i < 3; ++i) {
        // Each round shifts the earlier channels up: 12, 34, 56 become 0x0C2238. Channels outside
        // the range are clamped, so 300 counts as 255.
        entry.color = entry.color << 8 | uint32_t(std::clamp<int>(channels[i], 0, 255));
        entry.variances[i] = std::clamp(real_to_fixed(variances[i]), 0, fixed_one);
    }
    while (!line.empty() && uint8_t(line.front()) <= ' ')       // skip_blanks would also take an É
        line.remove_prefix(1);
    // The text is converted before it is cut, so the limit applies to the converted name. The name
    // may be empty.
    entry.name = cut_text(text_from_stored({reinterpret_cast<const uint8_t*>(line.data()), line.size()}), max_color_name);
    set.entries.push_back(std::move(entry));
    return true;
}

bool read_line(std::string_view line, ColorSet& set)
{
    std::string_view rest = line, word;
    if (!read_word(rest, word))
        return false;
    for (const auto& keyword : keyword_lines) {
        if (!equal_ignoring_case(word, keyword.word))
            continue;
        int16_t value = 0;
        skip_blanks(rest);
        if (!read_short(rest, value))
            return false;
        // Numbers out of range are corrected, not refused: "ROWS 0" gives 1 and "ROWS 5000" gives
        // 1024.
        set.*keyword.value = std::clamp<int>(value, keyword.minimum, keyword.maximum);
        return true;
    }
    // Passes on the whole line, because `rest` has already lost its first word.
    return read_color_line(line, set);
}

}  // namespace

std::optional<ColorSet> parse_color_set(std::string_view text, int& bad_line)
{
    ColorSet set;
    TextFile file{std::string(text)};
    bad_line = 0;
    for (std::string whole; next_text_line(file, whole);) {
        // A line of blanks alone is counted here although it is skipped below. After success this
        // holds the number of lines that aren't empty.
        bad_line += !whole.empty();
        std::string_view line = whole;
        skip_blanks(line);
        if (!line.empty() && !read_line(line, set))
            return {};
    }
    return set;
}

// Entries are written in their present order, and parse_color_set numbers them anew from 0. Name,
// sort order and lock are not part of the text.
std::string color_set_text(const ColorSet& set)
{
    std::string text;
    for (const auto& keyword : keyword_lines)
        text += std::string(keyword.word) + ' ' + std::to_string(set.*keyword.value) + '\n';
    for (const ColorSetEntry& entry : set.entries) {
        char color[32];
        // The masks keep each channel to three digits, so the text takes 20 characters and fits
        // the buffer.
        std::snprintf(color, sizeof color, "R: %03u, G:%03u, B:%03u", entry.color >> 16 & 255, entry.color >> 8 & 255,
                      entry.color & 255);
        text += color;
        for (size_t i = 0; i < 3; ++i) {
            text += (i ? ", " : " ") + std::string(variance_labels[i]) + ':';
            write_number(text, fixed_to_real(entry.variances[i]), 1, 2);
        }
        text += ' ' + entry.name + '\n';
    }
    return text;
}

// Entries

bool append_color_set_entry(ColorSet& set, ColorSetEntry entry)
{
    if (set.entries.size() >= max_set_colors)
        return false;
    // The count of entries won't do as a number once some were deleted: with 0 and 2 left it would
    // give a second 2, while this gives 3.
    entry.index = set.entries.empty() ? 0 : std::ranges::max(set.entries, {}, &ColorSetEntry::index).index + 1;
    set.entries.push_back(std::move(entry));
    const int count = int(set.entries.size());
    // A single row or column stays one while it fits, and its length becomes exactly the count.
    // Other grids get rows by rounding up: 101 colors in 10 columns need (10 + 100) / 10 = 11
    // rows.
    if (set.rows == 1 && set.columns >= count - 1 && count <= max_grid_side)
        set.columns = count;
    else if (set.columns == 1 && set.rows >= count - 1 && count <= max_grid_side)
        set.rows = count;
    else if (set.columns * set.rows < count)
        set.rows = std::min((set.columns + count - 1) / set.columns, max_grid_side);
    return true;
}

void sort_color_set(ColorSet& set, ColorSetOrder order)
{
    // The first number of the key decides and the others settle ties. as_saved compares the
    // indexes, which sorting never alters.
    const auto key = [order](const ColorSetEntry& entry) -> std::tuple<int, int, int> {
        const uint32_t rgb = entry.color, hls = rgb_to_hls(rgb);
        const int luminance = int(luminance_hundredths(rgb));
        // In this packing saturation comes before lightness, despite the function's name;
        // randomized_entry_color packs in the same order.
        const int hue = int(hls >> 24), saturation = hls >> 16 & 255, lightness = hls >> 8 & 255;
        switch (order) {
        case ColorSetOrder::hue: return {hue, luminance, lightness};
        case ColorSetOrder::luminance: return {luminance, hue, saturation};
        case ColorSetOrder::saturation: return {saturation, hue, luminance};
        default: return {entry.index, 0, 0};
        }
    };
    quick_sort(set.entries, [&](const ColorSetEntry& a, const ColorSetEntry& b) { return key(a) > key(b); });
    set.order = order;
}

int nearest_color_set_index(const ColorSet& set, uint32_t color)
{
    const auto nearest = std::ranges::min_element(set.entries, {}, [color](const ColorSetEntry& entry) {
        return squared_rgb_distance(entry.color, color);
    });
    // For an empty set min_element returns the end, which would otherwise pass for place 0.
    return set.entries.empty() ? -1 : int(nearest - set.entries.begin());
}

const ColorSetEntry* find_nearest_color_set_entry(const ColorSet& set, uint32_t color)
{
    return set.entries.empty() ? nullptr : &set.entries[size_t(nearest_color_set_index(set, color))];
}

const ColorSetEntry* find_color_set_entry_by_color(const ColorSet& set, uint32_t color)
{
    // Only an exact match counts. The mask drops the top byte, which is 0 in stored colors.
    const auto found = std::ranges::find(set.entries, color & 0xFFFFFF, &ColorSetEntry::color);
    return found == set.entries.end() ? nullptr : &*found;
}

int find_color_set_name(const ColorSet& set, std::string_view part)
{
    int found = -1;
    for (size_t i = 0; i < set.entries.size(); ++i) {
        const std::string& name = set.entries[i].name;
        // Case matters here. An empty `part` is found in every name and so yields the shortest
        // one.
        if (name.find(part) != name.npos && (found < 0 || name.size() < set.entries[size_t(found)].name.size()))
            found = int(i);
    }
    return found;
}

uint32_t randomized_entry_color(const ColorSetEntry& entry, uint32_t& random)
{
    const uint32_t hls = rgb_to_hls(entry.color);
    const auto varied = [&](size_t i, int range) {
        const int level = int(hls >> (24 - 8 * i) & 255);
        // A component without variance draws no random number, so `random` advances only for those
        // that vary.
        if (entry.variances[i] <= 0)
            return level;
        random = random * 1664525 + 1013904223;
        // The top 17 bits give 0 to 131071; less 1.0 that is -1.0 to just under 1.0, which the
        // variance then scales. An offset of 0.25 moves the hue by 0.25 * 256 = 64.
        const Fixed offset = fixed_mul(Fixed(random >> 15) - fixed_one, entry.variances[i]);
        return level + ((offset * range + 0x8000) >> 16);
    };
    // Hue is a circle and wraps, so 250 + 64 becomes 58. Saturation and lightness stop at their
    // ends.
    const int hue = varied(0, 256) & 255;
    const int saturation = std::clamp(varied(1, 255), 0, 255);
    const int lightness = std::clamp(varied(2, 255), 0, 255);
    return hls_to_rgb(uint32_t(hue) << 24 | uint32_t(saturation << 16 | lightness << 8)) & 0xFFFFFF;
}

}  // namespace canvora
