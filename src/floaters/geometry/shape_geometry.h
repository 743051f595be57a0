#pragma once
#include "foundation/basics/rects.h"

#include <functional>

// What Rotate, Distort, Flip, Resize and the transform handles need of shapes. The shapes fill
// it in at start-up; before that no shape exists.

namespace canvora {

struct Cruiser;
struct Event;
struct UndoRecord;

struct ShapeGeometry {
    FixedRect (*bounds)(const Cruiser& shape) = nullptr;
    // Maps all anchors and handles of one shape, after noting them in the record, and updates its bounds.
    void (*transform_points)(Cruiser& shape, const std::function<void(FixedPoint&)>& map, UndoRecord* record_or_null) = nullptr;

    // A press on a handle of the current object, which is a shape or a group of shapes. Handles count
    // clockwise from 0 at the bottom left. The three work like those of ToolActions.
    bool (*press_handle)(Event& event, int handle) = nullptr;
    void (*drag_handle)(Event& event) = nullptr;
    void (*release_handle)(Event& event) = nullptr;
};
extern ShapeGeometry shape_geometry;

}  // namespace canvora
