#pragma once
#include "picture/document/frisket.h"

#include <functional>

// The geometry of friskets, in 16.16 picture pixels. Whatever changes points also updates the bounds.

namespace canvora {

constexpr int32_t smooth_path_point = 0x10000, corner_path_point = 0x110000;     // their flags, as shapes have them

// The four points of the closed path of a rectangle, and of the oval inside it.
std::vector<PathPoint> rectangle_path(const FixedRect& rect);
std::vector<PathPoint> oval_path(const FixedRect& rect);
Frisket frisket_from_path(std::vector<PathPoint> closed_path);     // flattened, active and selected

// Makes the polygon anew from the path, also those of the children. The bounds stay.
void flatten_frisket(Frisket& frisket);

int frisket_orientation(const Frisket& frisket);        // 0: clockwise on the screen, else 1
void reverse_frisket_points(Frisket& frisket);          // polygon and path, but not the children
void alternate_frisket_orientation(Frisket& frisket, int orientation);     // each level against its parent

// Whether the ray from `point` to the right crosses the edge: 1 when `b` lies above `a`, -1 below, 0 not.
int edge_crossing(FixedPoint point, FixedPoint b, FixedPoint a);
bool point_in_frisket(FixedPoint point, const Frisket& frisket);   // by the even-odd rule
Frisket* find_active_frisket_at_point(FixedPoint point, FrisketList& friskets);
// Whether the list is one upright, adding, unfeathered rectangle on whole pixels.
bool is_plain_rectangle(const FrisketList& friskets);

// Moves every point, also of the children. Curves are flattened anew, so that an outline has the
// same polygon here as in a replay, which gets only its path.
using PointTransform = std::function<void(FixedPoint&)>;
void for_each_frisket_point(Frisket& frisket, const PointTransform& transform);
void offset_frisket(Frisket& frisket, Fixed dx, Fixed dy);
void offset_active_friskets(FrisketList& friskets, FixedPoint offset);
// Turns them: x' = (x - center.x) xx + (y - center.y) xy + translation.x, and y' likewise.
struct FrisketMatrix {
    FixedPoint center;
    Fixed xx = fixed_one, xy = 0, yx = 0, yy = fixed_one;
    FixedPoint translation;
};
void map_frisket_list_points(FrisketList& friskets, const FrisketMatrix& matrix);      // with the picture that they lie in

void update_frisket_list_bounds(FrisketList& friskets);
FixedRect union_frisket_bounds(const FrisketList& friskets);       // of the active outlines

}  // namespace canvora
