#pragma once
#include "foundation/basics/fixed_math.h"
#include "shapes/paths/shape.h"

#include <cmath>

// Arithmetic on the points of a path. Nothing here redraws, records or saves for undo.

namespace canvora {

// In units of 1/65536 picture pixel. The way between two 16.16 points may not fit 32 bits.
struct Offset {
    double x = 0, y = 0;
    bool operator==(const Offset&) const = default;
};
inline Offset offset_between(FixedPoint from, FixedPoint to) { return {double(to.x) - from.x, double(to.y) - from.y}; }
inline Offset operator+(Offset a, Offset b) { return {a.x + b.x, a.y + b.y}; }
inline Offset operator*(Offset a, double factor) { return {a.x * factor, a.y * factor}; }
inline double dot(Offset a, Offset b) { return a.x * b.x + a.y * b.y; }
inline double cross(Offset a, Offset b) { return a.x * b.y - a.y * b.x; }
inline double length_of(Offset a) { return std::sqrt(dot(a, a)); }

FixedPoint moved_by(FixedPoint point, Offset offset);       // rounds; stops at the end of the coordinates
inline FixedPoint moved_by(FixedPoint point, FixedPoint offset) { return moved_by(point, offset_between({}, offset)); }
inline FixedPoint fixed_offset(FixedPoint from, FixedPoint to) { return moved_by({}, offset_between(from, to)); }
inline FixedPoint mirrored(FixedPoint point, FixedPoint anchor) { return moved_by(anchor, offset_between(point, anchor)); }
// Returns the handle with its length kept, pointing that way from its anchor. Without a direction it stays.
FixedPoint turned_handle(FixedPoint handle, FixedPoint anchor, Offset direction);

// Both go round a closed path, and return null beyond the ends of an open one.
ControlPoint* previous_point(Shape& path, size_t index);
ControlPoint* next_point(Shape& path, size_t index);
inline bool is_open_end(const Shape& path, size_t index)
{
    return is_open(path) && (index == 0 || index + 1 == path.points.size());
}

void move_anchor(Shape& path, size_t index, Offset offset);     // with both of its handles
void reverse_open_path(Shape& path);        // the new last point gets the mirror of its incoming handle
void set_straight_segment(ControlPoint& from, FixedPoint to);
void close_path_straight(Shape& path);      // by a line from its last point to its first

// Turn fill and outline on or off as the shape preferences say. Those that are on take the current color.
void paint_as_new_path(Shape& path);
void paint_as_closed_path(Shape& path);

}  // namespace canvora
