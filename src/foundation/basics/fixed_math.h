#pragma once
#include "platform/base/fixed.h"

#include <algorithm>

// The program's own arithmetic on 16.16 numbers and 2.30 fractions. Strokes, gradations
// and replayed sessions depend on how each of these rounds, so none may stand in for
// another, nor for its namesake of the toolbox.

namespace canvora {

// Rounds. What leaves 32 bits wraps; mtb_fixed_mul stops at the largest value instead.
constexpr Fixed fixed_mul(Fixed a, Fixed b) { return Fixed((int64_t(a) * b + 0x8000) >> 16); }
// Rounds down.
constexpr Fraction fract_mul(Fraction a, Fraction b) { return Fraction((int64_t(a) * b) >> 30); }

// Both cut towards zero and stop at the largest value, also for a division by 0.
Fixed fixed_div(Fixed a, Fixed b);
Fraction fract_div(Fraction a, Fraction b);     // for ratios below 2, with 30 bits after the point

// Stops at the largest value, as coordinates of scripts may lie at the end of what fits.
constexpr Fixed fixed_add(Fixed a, int64_t b) { return Fixed(std::clamp<int64_t>(a + b, INT32_MIN, INT32_MAX)); }

Fixed fixed_hypot(Fixed a, Fixed b);    // length of the vector (a, b)
Fixed approx_distance(int dx, int dy);  // the same for whole numbers, from tables: good to 1/5,000

constexpr int round_fixed(int64_t value) { return int((value + 0x8000) >> 16); }       // halves go up
constexpr double fixed_to_real(Fixed value) { return double(value) / fixed_one; }

// All below stop at the largest value.
Fixed real_to_fixed(double value);      // adds a half and cuts towards zero, also below 0
Fixed fixed_pow(Fixed a, Fixed b);      // 0 for an a of 20 or less, about 0.0003
Fixed fixed_exp(Fixed a);
Fixed fixed_log(Fixed a);               // INT32_MIN for 0 or less

int32_t round_float(float value);       // to nearest, halves away from zero
int32_t round_double(double value);     // to nearest, halves towards zero

// Near the root, not always its whole part: 3 gives 2. 0 for 0 or less.
uint16_t integer_sqrt(int32_t n);

}  // namespace canvora
