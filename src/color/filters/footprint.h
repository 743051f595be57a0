#pragma once
#include "color/effects/effect_target.h"

#include <vector>

// The pixels that Soften, Sharpen, Highpass and Motion Blur average: a disc or a slanted ellipse.

namespace canvora {

struct KernelSpan {
    int row = 0, first = 0, last = 0;   // offsets from the center, both ends included
    bool operator==(const KernelSpan&) const = default;
};

struct Footprint {
    std::vector<KernelSpan> spans;      // from top to bottom; never empty
    int first_column = 0, last_column = 0;
    int pixel_count = 0;
};

// The long half axis is the radius, at most 101, and lies counter-clockwise at the angle.
Footprint build_footprint(float radius, float angle, float thinness);

// Sets each pixel of `out` to the rounded mean color under the footprint, and keeps its top byte.
// With `of_lightness` the mean is that of the lightness, and stands in the blue byte.
void average_under_footprint(const Footprint& footprint, const Source& source, bool of_lightness, const Block& out);

}  // namespace canvora
