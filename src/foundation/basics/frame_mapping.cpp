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

static int16_t round_coordinate(Fixed value) { return to_coordinate((int64_t(value) + 0x8000) >> 16); }

void map_short_point(const FrameMapping& mapping, Point& point)
{
    FixedPoint fixed{point.h * fixed_one, point.v * fixed_one};
    map_fixed_point(mapping, fixed);
    point.h = std::max<int16_t>(0, round_coordinate(fixed.x));
    point.v = std::max<int16_t>(0, round_coordinate(fixed.y));
}

void map_short_rect(const FrameMapping& mapping, Rect& rect)
{
    Point top_left{rect.top, rect.left}, bottom_right{rect.bottom, rect.right};
    map_short_point(mapping, top_left);
    map_short_point(mapping, bottom_right);
    rect = {top_left.v, top_left.h, bottom_right.v, bottom_right.h};
}

void map_real_point(const FrameMapping& mapping, double& x, double& y)
{
    FixedPoint fixed{real_to_fixed(x), real_to_fixed(y)};
    map_fixed_point(mapping, fixed);
    x = fixed_to_real(fixed.x);
    y = fixed_to_real(fixed.y);
}

int16_t map_horizontal_length(const FrameMapping& mapping, int16_t length)
{
    return round_coordinate(mtb_fixed_mul(length * fixed_one, mapping.scale_x));
}

int16_t map_vertical_length(const FrameMapping& mapping, int16_t length)
{
    return round_coordinate(mtb_fixed_mul(length * fixed_one, mapping.scale_y));
}

}  // namespace canvora
