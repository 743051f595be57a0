#pragma once
#include "foundation/basics/rects.h"
#include "picture/document/cruiser.h"

#include <functional>
#include <vector>

// What Rotate, Distort, Flip and the changes of size share: finding the floaters and shapes that they
// work on, and changing either all of them or none.

namespace canvora {

struct Picture;
struct UndoRecord;

// Floats the selection, or without one the whole picture, and asks to commit a pending transform.
// Both are recorded. False when the command must end.
bool prepare_floating_target(Picture& document);

std::vector<Picture*> images_in(Cruiser& object);       // the floater itself, or all in a group or document
std::vector<Picture*> selected_images();
Rect get_selected_floaters_bounds();
FixedPoint mean_center_of_shapes();     // of the selected shapes and groups

struct Succession {
    Picture* old;
    Owned<Picture> successor;
};
// `make` gets each floater, or of a transformed one a committed copy, and returns null to give up
// after a message or a cancel. The result is empty then, and user_abort is cleared.
using SuccessorMaker = std::function<Owned<Picture>(Picture& plain)>;
std::vector<Succession> make_successors(const std::vector<Picture*>& floaters, const SuccessorMaker& make);
void replace_floaters(Picture& document, std::vector<Succession> successions, UndoRecord* record_or_null);

Owned<Picture> copy_floater(Picture& floater);          // with its masks, but plain. Null after a message
// A floater without a mask and outlines has no way to hide new corners: `make` gets an opaque, outlined copy.
Owned<Picture> with_hiding_mask(Picture& floater, const SuccessorMaker& make);

// Maps the points of every shape in the object, or in the selected objects, and redraws.
using PointMap = std::function<void(FixedPoint&)>;
void map_shapes_in(Picture& document, Cruiser& object, const PointMap& map, UndoRecord* record_or_null);
void map_selected_shapes(Picture& document, const PointMap& map, UndoRecord* record_or_null);

}  // namespace canvora
