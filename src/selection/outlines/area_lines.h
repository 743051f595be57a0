#pragma once
#include <cmath>

// Where the lines lie that run through an area. None lies on a whole quarter of a pixel, so upright and level
// edges of selections never coincide with one.

namespace canvora {

constexpr int lines_per_pixel = 4;
constexpr double place_of_line(int line) { return (line + 0.5) / lines_per_pixel; }        // pixels
inline int first_line_after(double place) { return int(std::ceil(place * lines_per_pixel - 0.5)); }     // or on it

}  // namespace canvora
