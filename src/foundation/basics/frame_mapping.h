#pragma once
#include "foundation/basics/rects.h"

#include <span>

// Maps recorded coordinates into the picture that a replay paints.

namespace canvora {

struct FrameMapping {
    FixedPoint source_origin;
    Fixed scale_x = fixed_one, scale_y = fixed_one;
    FixedPoint destination_origin;
};

void map_fixed_point(const FrameMapping& mapping, FixedPoint& point);

}  // namespace canvora
