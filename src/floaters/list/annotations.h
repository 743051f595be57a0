#pragma once
#include "platform/base/geometry.h"

#include <functional>

// An annotation is a line from a point of a document or floater to a label, which names the color
// there after the nearest one of the current color set. Adding one has no undo; what other steps do to them has.

namespace canvora {

struct Cruiser;
struct Picture;
struct UndoRecord;

// The points are those of the document. Recorded.
void add_annotation(Picture& document, Picture& owner, Point source, Point destination);
// After a fill of `owner`, whose step the record is: names anew the colors at those of its points that `filled` accepts.
void relabel_annotations(Picture& document, Picture& owner, UndoRecord* record_or_null,
                         const std::function<bool(Point)>& filled);

// The object becomes part of the document's image, and so do its annotations.
void drop_annotations(Picture& document, Cruiser& object, UndoRecord* record_or_null);
// The same when it becomes part of a new floater, at the same place.
void copy_annotations(Cruiser& object, Picture& floater);

void register_annotations();

}  // namespace canvora
