#pragma once
#include "foundation/basics/rects.h"

// Draws points to the grid, to the guides and to the ticks of the rulers of the current document.
// Each function changes nothing while its kind of snapping is off, or what it snaps to is hidden.

namespace canvora {

extern bool snap_to_grid;
bool snaps_to_guides();

// For tools that snap to the grid, or else to the guides. Moves a point of the window, and returns
// the exact place in the picture, which the window point of a reduced view can't tell.
FixedPoint snap_pointer(Point& window_point);

void snap_point_to_guides(Point& window_point);     // within 6 window pixels; the smallest guide wins
// The same, but these return where the point then lies in the picture: exactly on the guide, also in a reduced or turned view.
FixedPoint snapped_picture_place(Point window_point);
Point snapped_picture_point(Point window_point);

// A rectangle was grabbed at `grabbed`, and the pointer is now at `pointer`; all are picture pixels.
// Returns where the pointer has to be for an edge, or the pointer itself, to lie on a guide.
Point snap_rect_to_guides(const Rect& rect, Point grabbed, Point pointer);

// These take and return picture pixels.
FixedPoint snap_point_to_grid(FixedPoint point);
FixedPoint snap_to_ruler_ticks(FixedPoint point);   // x takes the tick towards the origin, y the nearest

}  // namespace canvora
