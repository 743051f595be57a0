#pragma once
#include "platform/drawing/region.h"

// Closed lines, in units, and the region inside them.

namespace canvora {

struct Outline {
    std::vector<Point> points;
    std::vector<size_t> starts;     // index of the first point of each closed line
};

// Goes on from the last point if the line starts there, else begins another closed line.
void add_line(Outline& outline, Point from, Point to);
void add_rect(Outline& outline, const Rect& r);

// The pixels whose center lies inside an odd number of lines, from row `top` to above `bottom`.
Region region_inside(const Outline& outline, int top, int bottom);

// What is being recorded between mtb_open_region and mtb_close_region, else null.
Outline* recorded_outline();

}  // namespace canvora
