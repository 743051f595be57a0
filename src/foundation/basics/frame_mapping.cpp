#include "foundation/basics/frame_mapping.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/basics/scaling.h"

namespace canvora {

static Fixed map(Fixed value, Fixed from, Fixed scale, Fixed to)
{
    return fixed_add(scaled_place(value, from, scale), int64_t(to) - from);
}

void map_fixed_point(const FrameMapping& mapping, FixedPoint& point)
{
    point.x = map(point.x, mapping.source_origin.x, mapping.scale_x, mapping.destination_origin.x);
    point.y = map(point.y, mapping.source_origin.y, mapping.scale_y, mapping.destination_origin.y);
}

}  // namespace canvora
