#pragma once
#include "shapes/paths/path_walk.h"

// Changing the shapes of a document:
//
//     UndoRecord* record = begin_object_undo(document, name);
//     note_shape_change(record, shape);
//     ... change its points, attributes or sub-paths ...
//     shape_changed(document, shape);
//
// Both take the top-level shape, also when only a sub-path changes. A drag notes once and calls
// shape_changed at each step. Adding, removing and moving sub-paths needs the note_cruiser_
// functions besides, after note_shape_change.

namespace canvora {

struct UndoRecord;

// Saves points, attributes, name and bounds of the shape and of all its sub-paths.
void note_shape_change(UndoRecord* record_or_null, Shape& shape);
// Recomputes the bounds of the shape, of its groups and of the target, marks the old and the new
// area for redrawing, and marks the document changed.
void shape_changed(Picture& document, Shape& shape);
// The first part of it, for many shapes at once: refresh each, then call settle_object_bounds or finish_object_change.
void refresh_shape_bounds(Picture& document, Shape& shape);

// Marks its area for redrawing, with the handles of its points and the marks on them.
void update_shape_bounds(Picture& document, const Shape& shape);

// Puts a new shape on top, noted as added, and makes it the current object instead of all others.
Shape& add_shape(Picture& document, UndoRecord* record_or_null, Owned<Shape> shape);

using ShapeVisitor = std::function<void(Shape& shape)>;
void for_each_shape_in(Cruiser& object, const ShapeVisitor& visit);     // itself, or those of a group or document
void for_each_selected_shape(const ShapeVisitor& visit);                // of the current document; enters selected groups

// Changes all of those in one undo step, if there are any.
void change_selected_shapes(int step_name, const ShapeVisitor& change);

// Notes and maps a shape, or all shapes of a group, and recomputes their bounds. Doesn't redraw.
void transform_shape_points(Cruiser& object, const PointMapping& map, UndoRecord* record_or_null);
void offset_shape_points(Shape& shape, FixedPoint offset);              // with all its bounds

void register_shape_objects();      // how shapes are freed, copied and moved

}  // namespace canvora
