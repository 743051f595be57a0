#pragma once
#include "shapes/paths/point_paths.h"

#include <array>
#include <optional>

// Which points of the current document are selected, and which show their handles. The marks are
// flags of the points, so they are saved with them, and Undo brings them back. To clear them all,
// see clear_all_point_marks.

namespace canvora {

// Valid until the document's shapes change.
struct PathPlace {
    Shape* shape = nullptr;         // the top-level shape
    Shape* path = nullptr;          // that shape, or one of its sub-paths
    size_t index = 0;
    ControlPoint& point() const { return path->points[index]; }
};

struct SelectedPoints {
    size_t count = 0;
    std::array<PathPlace, 2> first = {};        // from the back, a shape before its sub-paths
};
SelectedPoints collect_selected_points();       // none without a document
std::optional<PathPlace> selected_path_end();   // if only one point is selected, and it ends an open path
std::optional<PathPlace> end_being_drawn();     // the same, unless its shape is hidden or locked

bool has_point_marks(const Shape& shape, uint32_t marks = point_selected | handles_shown);     // also in a sub-path
bool all_points_selected(const Shape& shape);
// Makes it the only selected point of the document, and shows both of its handles. Redraws.
void select_only_point(const PathPlace& place);

// Selects exactly the objects that hold marked points, and makes the front-most one current.
void select_marked_objects();
void sync_object_selection();       // the same, recorded
void record_point_selection();      // the same, recorded together with all marks: after the user changed them

// After objects were selected as wholes: all points of the selected shapes are selected, and no others.
void select_points_of_selected_shapes(Picture& document);

}  // namespace canvora
