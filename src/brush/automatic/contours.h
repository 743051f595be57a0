#pragma once
#include "platform/base/fixed.h"
#include "platform/base/geometry.h"

#include <cstdint>
#include <vector>

// The directions in which the forms of a picture run, found in its blurred brightness.

namespace canvora {

struct BrightnessPlane {
    int height = 0, width = 0;
    std::vector<uint8_t> values;        // row by row
};

// Of the clone source, as it is mapped onto that part of the painted picture. May evict.
BrightnessPlane clone_source_brightness(const Rect& rect);

// Each value becomes the mean of a disc of radius 4. Beyond its edges the plane goes on as it ends.
void blur_brightness(BrightnessPlane& plane);

// Returns the angle of the contour nearest to the pixel, as a part of half a turn, counterclockwise
// from level. 0 where the brightness is even.
Fixed contour_angle(const BrightnessPlane& plane, int x, int y);

}  // namespace canvora
