#include "foundation/basics/frame_mapping.h"

#include "foundation/basics/fixed_math.h"

namespace canvora {

static Fixed clamp_to_fixed(int64_t value) { return Fixed(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)); }

static Fixed map(Fixed value, Fixed from, Fixed scale, Fixed to)
{
    return clamp_to_fixed(int64_t(mtb_fixed_mul(clamp_to_fixed(int64_t(value) - from), scale)) + to);
}

void map_fixed_point(const FrameMapping& mapping, FixedPoint& point)
{
    point.x = map(point.x, mapping.source_origin.x, mapping.scale_x, mapping.destination_origin.x);
    point.y = map(point.y, mapping.source_origin.y, mapping.scale_y, mapping.destination_origin.y);
}

}  // namespace canvora
