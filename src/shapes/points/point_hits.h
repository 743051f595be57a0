#pragma once
#include "shapes/points/point_marks.h"

// What lies at a point of the current document, given in 16.16 picture pixels. Tolerances are
// window pixels, so they follow the zoom. Hidden and locked shapes are never hit.

namespace canvora {

Fixed view_pixel();                             // the size of a window pixel in the picture

// While it lives, the view counts as having pixels of this size: a replay at another zoom hits what the user hit.
// 0: as it is, for steps that don't tell.
struct RecordedView {
    explicit RecordedView(Fixed pixel);
    ~RecordedView();
    RecordedView(const RecordedView&) = delete;
    RecordedView& operator=(const RecordedView&) = delete;
};

bool point_near(FixedPoint p, FixedPoint q);    // less than 5 window pixels apart, across and down

// Those that are neither hidden nor locked, from back to front; groups are entered.
std::vector<Shape*> editable_shapes();

std::optional<PathPlace> find_anchor_at(FixedPoint point);      // of the back-most shape that has one there

// Numbers of scripts. The second control point is the incoming handle of the next anchor.
enum class PointPart { anchor = 1, first_control, second_control };
struct PointHit : PathPlace {
    PointPart part = PointPart::anchor;
};
// Of the front-most shape that has an anchor or a shown handle there. In a path, anchors come first.
std::optional<PointHit> hit_point_or_handle(FixedPoint point);

struct SegmentHit : PathPlace {     // the point that the segment leaves
    Fixed t = 0;                    // 0 to 1.0 along the segment
};
std::optional<SegmentHit> find_segment_at(FixedPoint point);                // of the back-most shape
std::optional<SegmentHit> find_segment_at_by_fill_rule(FixedPoint point);   // paths that lie on each other may cancel

Shape* find_filled_shape_at(FixedPoint point);                  // the front-most; null if none
bool shape_outline_hit(FixedPoint point, Shape& shape);         // an anchor or a segment

}  // namespace canvora
