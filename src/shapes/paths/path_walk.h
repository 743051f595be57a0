#pragma once
#include "foundation/basics/curves.h"
#include "shapes/paths/shape.h"

#include <functional>
#include <vector>

// The geometry of shapes, in 16.16 picture pixels. A "path" is the points of one Shape without
// its sub-paths. Nothing here draws, records or saves for undo.

namespace canvora {

// The shape and then its sub-paths at every depth, in list order.
void walk_shape(Shape& shape, const std::function<void(Shape& path)>& visit);
void walk_shape(const Shape& shape, const std::function<void(const Shape& path)>& visit);
// Combines what `inside` says of each path by the shape's fill rule.
bool walk_shape_by_fill_rule(const Shape& shape, const std::function<bool(const Shape& path)>& inside);

// The segment that leaves point `index`; that of the last point ends at the first.
CurveSegment segment_of(const Shape& path, size_t index);

struct PathStep {
    FixedPoint at;
    int segment = 0;            // the index of the point that its segment leaves
    Fixed t = 0;                // in that segment, 0 to 1.0
};
// The first anchor, and then the flattened points of every segment but for its start. Empty without points.
std::vector<PathStep> walk_shape_path(const Shape& path, Fixed flatness);

// Sets bounds, fixed_bounds and point_count, also of the sub-paths, and drops the caches.
void compute_shape_bounds(Shape& shape);
FixedRect control_points_bounds(const Shape& shape);        // of anchors and handles, with the sub-paths
FixedRect segment_control_bounds(const CurveSegment& segment);
Rect round_outward(const FixedRect& rect);                  // all zeros for an empty one

// These two move anchors and handles, also of the sub-paths, and leave `bounds` to the caller.
using PointMapping = std::function<void(FixedPoint& point)>;
void for_each_shape_point(Shape& shape, const PointMapping& map);
void offset_shape(Shape& shape, FixedPoint offset);         // moves the fixed bounds too

// The last point becomes the first. Each segment keeps its curve, its kind and handles_shown,
// so an open path ends at its last point again; that point's control points mean nothing.
void reverse_shape_points(Shape& path);
int path_direction(const Shape& path);                      // 0 or 1
void set_shape_direction(Shape& shape, int direction);      // each level of sub-paths against its parent

// Puts a smooth anchor into a segment, as point index + 1. False when the path has max_shape_points.
bool split_shape_segment(Shape& path, size_t index, Fixed t);

// Open paths count as closed by a straight line.
bool shape_contains_point(FixedPoint point, const Shape& shape);            // every sub-path is a hole
bool shape_contains_point_by_rule(FixedPoint point, const Shape& shape);

}  // namespace canvora
