#pragma once
#include <cstdint>

// Fixed-point numbers: 16.16 for coordinates, sizes, pressure and angles in radians,
// 2.30 for sines, cosines and ratios. Results that do not fit stop at the largest value.

namespace canvora {

using Fixed = int32_t;      // 16.16
using Fraction = int32_t;   // 2.30

constexpr Fixed fixed_one = 0x10000;
constexpr Fraction fraction_one = 0x40000000;

Fixed mtb_fixed_mul(Fixed a, Fixed b);      // (a b + 0x8000) >> 16

// Both round to nearest, halves away from zero. By 0: the largest value of a's sign.
Fixed mtb_fixed_div(Fixed a, Fixed b);
Fixed mtb_fixed_ratio(int32_t numerator, int32_t denominator);

Fixed mtb_fixed_atan2(Fixed x, Fixed y);    // x first; -pi to pi

// Either operand may be 16.16: the result then is 16.16 too.
Fraction mtb_fraction_mul(Fraction a, Fraction b);
Fraction mtb_fraction_div(Fraction a, Fraction b);
Fraction mtb_fraction_sqrt(uint32_t a);     // unsigned: 0x80000000 means 2.0
Fraction mtb_fraction_sin(Fixed radians);
Fraction mtb_fraction_cos(Fixed radians);

}  // namespace canvora
