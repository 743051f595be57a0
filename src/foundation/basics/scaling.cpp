#include "foundation/basics/scaling.h"

#include "foundation/basics/fixed_math.h"

#include <cstdlib>

namespace canvora {

// `way` leads from a center to the place that is scaled, and `to` is where the center lies afterwards.
static Fixed scaled(int64_t way, Fixed factor, Fixed to)
{
    const int64_t place = to + ((way * factor + 0x8000) >> 16), whole_pixel = (place + 0x8000) & ~0xFFFF;
    const int64_t tolerance = (factor == fixed_one ? 0 : std::abs(way) / fixed_one) + 1;
    return fixed_add(0, std::abs(whole_pixel - place) <= tolerance ? whole_pixel : place);
}

Fixed scaled_place(Fixed place, Fixed center, Fixed factor)
{
    return factor == fixed_one ? place : scaled(int64_t(place) - center, factor, center);
}

FixedPoint scaled_corner(const FrameMapping& mapping, FixedPoint corner)
{
    const auto& [from, scale_x, scale_y, to] = mapping;
    return {scaled(int64_t(corner.x) - from.x, scale_x, to.x), scaled(int64_t(corner.y) - from.y, scale_y, to.y)};
}

}  // namespace canvora
