#pragma once
#include "brush/cloning/clone_mapping.h"
#include "foundation/basics/rects.h"

#include <span>

// What windows show of cloning: the numbered points while the keys for them are held, and a
// cross in the source that follows a stroke.

namespace canvora {

std::span<ClonePoint> entered_clone_points(bool is_source);
void show_clone_points(bool is_source, bool on);
void redraw_clone_points();                     // they have changed
void flash_clone_points(bool is_source);        // their outline blinks once

// Moves the cross to the source's pixel for that point of the target, if the brush clones and the
// preferences ask for it.
void track_clone_source_marker(FixedPoint point);
void end_clone_marker();

void register_clone_markers();
// Shift with the brush sets or drags source points, Command and Shift destination points.
void register_clone_point_tool();

}  // namespace canvora
