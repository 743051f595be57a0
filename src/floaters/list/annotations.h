#pragma once
#include "platform/base/geometry.h"

#include <functional>

// An annotation is a line from a point of a document or floater to a label, which names the color
// there after the nearest one of the current color set. Annotations have no undo.

namespace canvora {

struct Picture;

// The points are those of the document. Recorded.
void add_annotation(Picture& document, Picture& owner, Point source, Point destination);
// After a fill of `owner`: names anew the colors at those of its points that `filled` accepts.
void relabel_annotations(Picture& document, Picture& owner, const std::function<bool(Point)>& filled);

void register_annotations();

}  // namespace canvora
