#pragma once
#include <cstdint>

// Lengths in the unit that the user prefers. The numbers are stored in preferences.

namespace canvora {

enum DisplayUnit : int16_t {
    unit_pixels = 1, unit_inches, unit_cm, unit_points, unit_picas,
    unit_columns,       // of 2 inches
    unit_percent,       // of a reference length
};

inline DisplayUnit default_size_unit = unit_pixels;     // of new documents; set by the preferences

// `resolution` in pixels per inch. An unknown unit leaves the value alone.
double pixels_to_units(double value, int unit, double resolution, double reference = 0);
double units_to_pixels(double value, int unit, double resolution, double reference = 0);

constexpr double inches_per_cm = 0.39370078740157477;
constexpr double cm_to_inches(double cm) { return cm * inches_per_cm; }
constexpr double inches_to_cm(double inches) { return inches * 2.54; }

}  // namespace canvora
