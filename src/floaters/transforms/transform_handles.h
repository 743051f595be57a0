#pragma once
#include "platform/base/geometry.h"

// The eight handles of transformed floaters and of shapes. They count clockwise from 0 at the bottom
// left of the source, so the even ones are corners. A drag scales; with Command a corner turns and
// an edge slants. Only an outline moves until the release.

namespace canvora {

struct Cruiser;
struct Event;

struct HandleHit {
    Cruiser* object = nullptr;      // one of the selected ones; null: no handle is there
    int handle = -1;
};
HandleHit hit_transform_handle(Point window_point);

// For the floater adjuster. The first returns whether a handle was hit, and `drags` whether a drag has
// begun. The other two return false when the drag is not one of a handle.
bool click_transform_handles(Event& event, bool& drags);
bool drag_transform_handle(Event& event);
bool release_transform_handle(Event& event);

void register_transform_handles();

}  // namespace canvora
