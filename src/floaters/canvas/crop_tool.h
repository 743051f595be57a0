#pragma once
#include "platform/base/geometry.h"

// The crop tool: a frame that is dragged out and adjusted, and crops the document at a click inside it.
// Each document keeps its own frame, also while other tools are used.

namespace canvora {

// The numbers go clockwise.
enum RectZone {
    outside_zone, top_left_zone, top_zone, top_right_zone, right_zone, bottom_right_zone, bottom_zone,
    bottom_left_zone, left_zone, inside_zone,
};
// An edge reaches `band` pixels to either side.
RectZone classify_point_at_rect(Point point, const Rect& rect, int band);

Rect current_crop_rect();           // empty: none

void register_crop_tool();

}  // namespace canvora
