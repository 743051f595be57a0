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
void map_short_point(const FrameMapping& mapping, Point& point);    // never below 0
void map_short_rect(const FrameMapping& mapping, Rect& rect);
void map_real_point(const FrameMapping& mapping, double& x, double& y);
int16_t map_horizontal_length(const FrameMapping& mapping, int16_t length);
int16_t map_vertical_length(const FrameMapping& mapping, int16_t length);

}  // namespace canvora
