#pragma once
#include "platform/base/fixed.h"

#include <array>
#include <cstdint>

// The two colors that the user paints with. One of them is the active one: it is what palettes
// show and change, and where the dropper puts what it picks. Brushes use copies of both, so
// colors change through the functions below only.

namespace canvora {

enum class ColorSide : uint8_t { background, current };     // numbers of scripts

struct ActiveColor {
    uint32_t rgb = 0;                   // 0x00RRGGBB
    uint32_t hls = 0;                   // the same, packed as color_math.h has it
};
struct ActiveColors {
    ActiveColor current, background = {0xFFFFFF, 0x0000FF00};
    ColorSide active = ColorSide::current;
};
extern ActiveColors active_colors;
ActiveColor& active_color();
inline uint32_t current_color() { return active_colors.current.rgb; }
inline uint32_t background_color() { return active_colors.background.rgb; }

void set_color(ColorSide side, uint32_t rgb);       // sets and records a color that the user or a brush chose
void set_active_color(uint32_t rgb);
void propagate_active_color();          // after active_color().rgb was changed. Not recorded
void activate_color(ColorSide side);    // makes it the color that the palettes show and change
void swap_colors();

// While a picker is dragged. The hue stays as given, also for black and grays. Nothing is
// recorded until the choice is finished.
void set_active_hls(uint32_t hls);
void finish_color_choice();

// Returns the current color, changed at random as the brush does it from dab to dab.
uint32_t varied_current_color();

// Shows the colors in the palettes.
void show_colors();
std::array<int, 3> active_color_channels();     // red, green and blue, 0 to 255
std::array<int, 3> active_color_percents();     // hue, saturation and lightness
extern bool color_palette_shows_rgb;    // false: its numbers are hue, saturation and value
void set_printable_colors_only(bool on);        // only shows the choice: nothing in the program prints

}  // namespace canvora
