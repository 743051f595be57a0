#include "foundation/basics/scaling.h"

#include "foundation/basics/fixed_math.h"

#include <cstdlib>

namespace canvora {

Fixed scaled_place(Fixed place, Fixed center, Fixed factor)
{
    if (factor == fixed_one)
        return place;
    const int64_t way = int64_t(place) - center, scaled = center + ((way * factor + 0x8000) >> 16);
    const int64_t whole_pixel = (scaled + 0x8000) & ~0xFFFF, tolerance = std::abs(way) / fixed_one + 1;
    return fixed_add(0, std::abs(whole_pixel - scaled) <= tolerance ? whole_pixel : scaled);
}

}  // namespace canvora
