#pragma once
#include "shapes/points/point_marks.h"
#include "shell/tools/tools.h"

#include <functional>

// The frame of all drags of the point tools. A drag changes the shapes themselves. Each step starts
// again from the points as they were at the press, so a replay gets the same result from one step.

namespace canvora {

struct UndoRecord;

struct PointDrag {
    FixedPoint start;                                   // in the picture
    // Returns false if that place can't be used and nothing changed. Null: the drag only waits for the release.
    std::function<bool(FixedPoint to)> move;
    std::function<void(FixedPoint end)> finish;         // the last place that was used, or the start
    bool snaps = false;                                 // to the grid or the guides
};

FixedPoint pointer_in_picture(const Event& event);
FixedPoint snapped_pointer(const Event& event);

// For a tool's press, which returns the result: whether there is a drag.
bool track_point_drag(const Event& press, std::optional<PointDrag> drag);
void play_point_drag(const std::optional<PointDrag>& drag, FixedPoint end);
void set_point_tool(Tool tool, bool (*press)(Event& event));

// Begins an undo step that holds the shape. Null when undo is off.
UndoRecord* begin_point_edit(int step_name, Shape& shape);
// Runs `change`, and redraws the shape where it was and where it is.
void change_shape(Shape& shape, const std::function<void()>& change);

}  // namespace canvora
