#pragma once
#include "platform/base/bytes.h"
#include "platform/base/geometry.h"

// Rectangles in data that is in memory order; see get_field.

namespace canvora {

inline Rect get_rect_field(std::span<const uint8_t> data, size_t offset)
{
    const auto side = [&](size_t i) { return get_field<int16_t>(data, offset + 2 * i); };
    return {side(0), side(1), side(2), side(3)};
}

inline void set_rect_field(std::span<uint8_t> data, size_t offset, const Rect& rect)
{
    for (const int16_t side : {rect.top, rect.left, rect.bottom, rect.right}) {
        set_field<int16_t>(data, offset, side);
        offset += 2;
    }
}

}  // namespace canvora
