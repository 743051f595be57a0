#pragma once
#include "platform/base/fixed.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A color set is a list of named colors and the grid in which its palette shows them. It is stored
// as text; docs/file-formats.md tells how.

namespace canvora {

constexpr int max_grid_side = 1024, max_square_side = 256;
constexpr size_t max_set_colors = 32767, max_color_name = 255;

struct ColorSetEntry {
    uint32_t color = 0;                 // 0x00RRGGBB
    std::string name = {};
    std::array<Fixed, 3> variances = {};        // of hue, saturation and value, 0 to 1.0
    int index = 0;                      // its place before any sorting
    bool operator==(const ColorSetEntry&) const = default;
};

enum class ColorSetOrder : int16_t { as_saved, hue, luminance, saturation };

struct ColorSet {
    std::string name;
    std::vector<ColorSetEntry> entries;
    int rows = 10, columns = 10;
    int square_width = 36, square_height = 32;
    int text_height = 18, spacing = 2;  // pixels; 0 shows no names, no grid
    int saved_text_height = 0, saved_spacing = 0;       // while they are switched off
    ColorSetOrder order = ColorSetOrder::as_saved;
    bool changed = false, locked = true;
    std::string path = {};              // of its file; empty if it has none yet
};

extern std::optional<ColorSet> current_color_set;       // none if no file could be read at the start

// Returns nothing for a line that can't be read; `bad_line` counts those that aren't empty, from 1.
std::optional<ColorSet> parse_color_set(std::string_view text, int& bad_line);
std::string color_set_text(const ColorSet& set);

// Also grows the grid. Returns false when the set is full.
bool append_color_set_entry(ColorSet& set, ColorSetEntry entry);
void sort_color_set(ColorSet& set, ColorSetOrder order);

constexpr int squared_rgb_distance(uint32_t a, uint32_t b)
{
    const auto square = [a, b](int shift) {
        const int difference = int(a >> shift & 255) - int(b >> shift & 255);
        return difference * difference;
    };
    return square(16) + square(8) + square(0);
}

// These return places in `entries`, or -1. Of equally good ones the first wins.
int nearest_color_set_index(const ColorSet& set, uint32_t color);
int find_color_set_name(const ColorSet& set, std::string_view part);    // the shortest name that has it
// Null for an empty set.
const ColorSetEntry* find_nearest_color_set_entry(const ColorSet& set, uint32_t color);
const ColorSetEntry* find_color_set_entry_by_color(const ColorSet& set, uint32_t color);    // for its name; null without it

// The color, changed at random within its variances. `random` is the state of a generator of the
// caller's own, so that drawing a palette changes no strokes.
uint32_t randomized_entry_color(const ColorSetEntry& entry, uint32_t& random);

}  // namespace canvora
