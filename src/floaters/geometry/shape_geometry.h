#pragma once

// What a drag of a transform handle does to shapes. The shapes fill it in at start-up.

namespace canvora {

struct Event;

struct ShapeGeometry {
    // A press on a handle of the current object, which is a shape or a group of shapes. Handles count
    // clockwise from 0 at the bottom left. The three work like those of ToolActions.
    bool (*press_handle)(Event& event, int handle) = nullptr;
    void (*drag_handle)(Event& event) = nullptr;
    void (*release_handle)(Event& event) = nullptr;
};
extern ShapeGeometry shape_geometry;

}  // namespace canvora
