#include "foundation/basics/fixed_math.h"

#include "foundation/basics/directions.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace canvora {

static int32_t clamp_to_32(int64_t value) { return int32_t(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)); }

static int32_t divide(int64_t dividend, int64_t divisor)
{
    if (divisor == 0)
        return dividend < 0 ? INT32_MIN : INT32_MAX;
    return clamp_to_32(dividend / divisor);
}

Fixed fixed_div(Fixed a, Fixed b) { return divide(int64_t(a) * fixed_one, b); }
Fraction fract_div(Fraction a, Fraction b) { return divide(int64_t(a) * fraction_one, b); }

Fixed fixed_hypot(Fixed a, Fixed b)
{
    // 64 bits: the absolute value of the smallest number has no place in 32, and the
    // diagonal of a large square leaves them.
    const int64_t length_a = std::abs(int64_t(a)), length_b = std::abs(int64_t(b));
    const int64_t big = std::max(length_a, length_b), small = std::min(length_a, length_b);
    if (small < 8)
        return clamp_to_32(big);
    const int64_t ratio = small * fraction_one / big;
    const uint32_t sum = uint32_t((ratio * ratio >> 30) + fraction_one);    // up to 2.0
    return clamp_to_32(big * mtb_fraction_sqrt(sum) >> 30);
}

Fixed approx_distance(int dx, int dy)
{
    const DirectionTables& tables = direction_tables();
    const int64_t width = std::abs(int64_t(dx)), height = std::abs(int64_t(dy));
    const int64_t big = std::max(width, height), small = std::min(width, height);
    if (big == 0)
        return 0;
    return clamp_to_32(big * tables.secants[size_t((small << 12) / big)]);
}

Fixed real_to_fixed(double value)
{
    if (value > INT32_MAX / 65536.0)
        return INT32_MAX;
    if (!(value >= -32768.0))       // also catches NaN
        return INT32_MIN;
    return Fixed(value * fixed_one + 0.5);
}

Fixed fixed_pow(Fixed a, Fixed b)
{
    if (a <= 20)
        return 0;
    return real_to_fixed(std::pow(fixed_to_real(a), fixed_to_real(b)));
}

Fixed fixed_exp(Fixed a) { return real_to_fixed(std::exp(fixed_to_real(a))); }

Fixed fixed_log(Fixed a)
{
    if (a <= 0)
        return INT32_MIN;
    return real_to_fixed(std::log(fixed_to_real(a)));
}

static int32_t to_int32(double value)
{
    return std::isnan(value) ? 0 : int32_t(std::clamp(value, double(INT32_MIN), double(INT32_MAX)));
}

int32_t round_float(float value) { return to_int32(std::round(double(value))); }

int32_t round_double(double value)
{
    const double whole = std::trunc(value);
    return to_int32(std::abs(value - whole) == 0.5 ? whole : std::round(value));
}

// 16 times the root of 64 to 255, rounded.
static constexpr std::array<uint8_t, 192> root_table = [] {
    std::array<uint8_t, 192> table{};
    int root = 128;
    for (int m = 64; m < 256; ++m) {
        while ((2 * root + 1) * (2 * root + 1) <= 1024 * m)
            ++root;
        table[size_t(m - 64)] = uint8_t(root);
    }
    return table;
}();

uint16_t integer_sqrt(int32_t n)
{
    if (n <= 0)
        return 0;
    uint32_t normal = uint32_t(n);
    int shift = 0;
    while (normal < 0x40000000) {
        normal <<= 2;
        ++shift;
    }
    const int32_t estimate = root_table[(normal >> 24) - 64] * 256 >> shift;
    // One step towards the root and no more: gradations are stored with what it gives.
    return uint16_t(estimate - ((estimate * estimate - n) >> 1) / estimate);
}

}  // namespace canvora
