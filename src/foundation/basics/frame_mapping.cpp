#include "foundation/basics/frame_mapping.h"

#include "foundation/basics/fixed_math.h"

namespace canvora {

static Fixed map(Fixed value, Fixed from, Fixed scale, Fixed to)
{
    return fixed_add(mtb_fixed_mul(fixed_add(value, -int64_t(from)), scale), to);
}

void map_fixed_point(const FrameMapping& mapping, FixedPoint& point)
{
    point.x = map(point.x, mapping.source_origin.x, mapping.scale_x, mapping.destination_origin.x);
    point.y = map(point.y, mapping.source_origin.y, mapping.scale_y, mapping.destination_origin.y);
}

}  // namespace canvora
