#pragma once
#include "platform/base/geometry.h"

#include <span>
#include <vector>

// A set of pixels, kept as rectangles that never overlap: in rows from top to bottom,
// within a row from left to right. Neighbors are joined, so equal sets have equal
// rectangles. A plain value; results may be written over an operand.

namespace canvora {

struct Region {
    Rect bounds;                // of all rectangles; all zeros when empty
    std::vector<Rect> rects;
    bool operator==(const Region&) const = default;
};

void mtb_set_rect_region(Region& region, int left, int top, int right, int bottom);
void mtb_rect_region(Region& region, const Rect& rect);

void mtb_union_region(const Region& a, const Region& b, Region& out);
void mtb_intersect_region(const Region& a, const Region& b, Region& out);
void mtb_difference_region(const Region& a, const Region& b, Region& out);  // a without b
void mtb_offset_region(Region& region, int dh, int dv);

bool mtb_empty_region(const Region& region);
bool mtb_point_in_region(Point point, const Region& region);
bool mtb_rect_in_region(const Rect& rect, const Region& region);    // whether they share a pixel

// Adds a row below all others. `edges` rise: the first run begins at the first, ends at the second.
void append_region_row(Region& region, int top, int bottom, std::span<const int16_t> edges);

// For parts of any shape: the lines drawn between the two calls become the outline of a region; nothing is painted.
// Frames count as lines. An outline that was left open is closed with a straight line.
void mtb_open_region();
void mtb_close_region(Region& out);

}  // namespace canvora
