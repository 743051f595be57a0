#pragma once

// Scales, turns and skews the selected shapes by their handles, and by scripts.

namespace canvora {

struct Event;

// A press on a handle of the current object, which is a shape or a group of shapes. Handles count
// clockwise from 0 at the bottom left. The three work like those of ToolActions.
bool press_shape_handle(Event& event, int handle);
void drag_shape_handle(Event& event);
void release_shape_handle(Event& event);

void register_shape_transforms();

}  // namespace canvora
