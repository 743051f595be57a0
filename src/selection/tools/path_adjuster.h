#pragma once
#include "platform/base/geometry.h"

// The tool that picks the outlines of the current document and moves, scales, turns, skews,
// copies and deletes them.

namespace canvora {

// Selects every frisket of the top level, after they were made from shapes or pixels.
void refresh_after_frisket_change();
void deselect_all_friskets();
void delete_selected_friskets();        // recorded; the caller has saved the undo step

// Where dragged outlines can be dropped, in global coordinates. Filled by the path library.
struct PathDropTarget {
    bool (*contains)(Point global) = [](Point) { return false; };
    void (*store_selected_friskets)() = [] {};
};
extern PathDropTarget path_drop_target;

void register_path_adjuster();

}  // namespace canvora
