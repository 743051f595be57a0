#pragma once
#include "platform/base/fixed.h"
#include "script/tokens/command_registry.h"

#include <algorithm>

// Fields as the numbers that text scripts and the script list show.

namespace canvora {

constexpr bool has_range(FieldRange range) { return range.min <= range.max; }
constexpr bool is_whole(FieldType type) { return type == FieldType::byte || type == FieldType::word || type == FieldType::whole; }
constexpr bool is_floating(FieldType type) { return type == FieldType::float32 || type == FieldType::real; }

constexpr double units_in_one(FieldType type)
{
    return type == FieldType::fixed ? fixed_one : type == FieldType::fraction ? fraction_one : 1;
}

// The range tells whether a word has a sign.
constexpr bool is_unsigned_word(const ScriptField& field)
{
    return field.type == FieldType::word && field.range.min >= 0 && field.range.max > INT16_MAX;
}

inline double number_of(const ScriptField& field, const FieldValue& value)
{
    if (is_floating(field.type))
        return value.real;
    return (is_unsigned_word(field) ? uint16_t(value.number) : value.number) / units_in_one(field.type);
}

// What lies in both; one that is no range limits nothing.
constexpr FieldRange common_range(FieldRange a, FieldRange b)
{
    return !has_range(a) ? b : !has_range(b) ? a : FieldRange{std::max(a.min, b.min), std::min(a.max, b.max)};
}

// What a field can hold, within what the command takes. 40,000 is a word as well as -25,536.
constexpr FieldRange possible_range(const ScriptField& field)
{
    const double largest = INT32_MAX / units_in_one(field.type);
    const FieldRange held = field.type == FieldType::byte    ? FieldRange{INT8_MIN, UINT8_MAX}
                          : field.type == FieldType::word    ? FieldRange{INT16_MIN, UINT16_MAX}
                          : field.type == FieldType::float32 ? FieldRange{-3.4e38, 3.4e38}
                          : field.type == FieldType::real    ? FieldRange{-1e308, 1e308}
                                                             : FieldRange{-largest, largest};
    return common_range(field.range, held);
}

}  // namespace canvora
