#pragma once
#include "platform/base/bytes.h"

#include <vector>

// Points that are spread evenly over the unit square, also where copies of it meet.

namespace canvora {

struct Resource;

constexpr uint32_t point_set_type = type_code("PST2");

struct SetPoint {
    double x = 0, y = 0;                // 0 to below 1
    double area = 0;                    // its share of the square
};

// Returns no points if the resource is missing or damaged.
std::vector<SetPoint> load_point_set(const Resource* resource_or_null);

}  // namespace canvora
