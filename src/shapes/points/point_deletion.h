#pragma once
#include "shapes/points/point_marks.h"

// Takes points out of the paths of the current document, and cuts paths apart; also the tools that
// add and delete points, and the scissors.

namespace canvora {

struct UndoRecord;

// Each is one undo step, recorded. With `sever` a path falls apart where its points are deleted; without,
// their neighbors are joined. A shape or group that is left empty is removed.
void delete_selected_control_points(bool sever);
bool delete_back_point();       // false unless the only selected point ends an open path

// The caller has noted the top-level shape in the record, and ends with finish_object_change.
void release_sub_paths(UndoRecord* record_or_null, Shape& path, bool keep_fill);    // they follow it in its list
void remove_path(UndoRecord* record_or_null, Shape& path);      // its sub-paths take its place; it may be freed

void register_point_deletion();

}  // namespace canvora
