#pragma once
#include "shapes/points/point_drag.h"
#include "shapes/points/point_hits.h"

// Drags that reshape a path at one place: by a handle, by a segment, and with the corner tool.

namespace canvora {

// These two are for the point selection tool. They mark what was hit at once, and begin their undo step
// with the first change.
PointDrag drag_handle(const PointHit& handle, const Event& press);
std::optional<PointDrag> drag_curve_segment(FixedPoint press);      // none unless it lies inside a segment

void register_path_drags();

}  // namespace canvora
