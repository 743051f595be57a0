/*
 * Calculates with fixed-point numbers through 64-bit integers or doubles, and clamps each result
 * to 32 bits so that overflow stops at the limit instead of wrapping.
 */
#include "platform/base/fixed.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace canvora {

static int32_t clamp_to_32(int64_t value)
{
    return int32_t(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

// To nearest, halves away from zero.
static int32_t divide(int64_t dividend, int64_t divisor)
{
    if (divisor == 0)
        return dividend < 0 ? INT32_MIN : INT32_MAX;
    const bool negative = (dividend < 0) != (divisor < 0);
    // Rounding works on magnitudes, which makes it symmetric: 5 / 2 gives 3 and -5 / 2 gives -3.
    const uint64_t a = dividend < 0 ? 0 - uint64_t(dividend) : uint64_t(dividend);
    const uint64_t b = divisor < 0 ? 0 - uint64_t(divisor) : uint64_t(divisor);
    const int64_t quotient = int64_t((a + b / 2) / b);
    return clamp_to_32(negative ? -quotient : quotient);
}

static int32_t round_to_32(double value) { return clamp_to_32(std::llround(value)); }

// Halves go up here, unlike in divide: 1 times 0x8000 gives 1, but -1 times 0x8000 gives 0.
Fixed mtb_fixed_mul(Fixed a, Fixed b) { return clamp_to_32((int64_t(a) * b + 0x8000) >> 16); }
Fixed mtb_fixed_div(Fixed a, Fixed b) { return divide(int64_t(a) * 0x10000, b); }
// Plain integers serve as well as Fixed values, since a common scale cancels out: 1 to 4 gives
// 16384.
Fixed mtb_fixed_ratio(int32_t numerator, int32_t denominator) { return mtb_fixed_div(numerator, denominator); }

Fixed mtb_fixed_atan2(Fixed x, Fixed y) { return round_to_32(std::atan2(double(y), double(x)) * fixed_one); }

Fraction mtb_fraction_mul(Fraction a, Fraction b)
{
    // A 2.30 times a 16.16 has 46 fraction bits; the shift by 30 leaves 16.
    return clamp_to_32((int64_t(a) * b + fraction_one / 2) >> 30);
}

Fraction mtb_fraction_div(Fraction a, Fraction b) { return divide(int64_t(a) * fraction_one, b); }

Fraction mtb_fraction_sqrt(uint32_t a)
{
    return round_to_32(std::sqrt(double(a) / fraction_one) * fraction_one);
}

// The Fixed next to a right angle stands for it. Else what is turned by 90 degrees would lean, and get steps in its edges.
static double exact_angle(Fixed radians)
{
    constexpr double right_angle = std::numbers::pi / 2;
    const double angle = double(radians) / fixed_one, nearest = std::round(angle / right_angle) * right_angle;
    // A right angle is about 102943.7 units, so 102944 counts as exact and its cosine is 0, not
    // about -4,800.
    return std::abs(angle - nearest) * fixed_one <= 0.5 ? nearest : angle;
}

Fraction mtb_fraction_sin(Fixed radians) { return round_to_32(std::sin(exact_angle(radians)) * fraction_one); }
Fraction mtb_fraction_cos(Fixed radians) { return round_to_32(std::cos(exact_angle(radians)) * fraction_one); }

}  // namespace canvora
