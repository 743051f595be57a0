#pragma once
#include "foundation/basics/rects.h"
#include "picture/document/cruiser.h"

#include <cstdint>
#include <functional>
#include <optional>

// Whatever gives a floater another size or shape makes a successor and puts it in the floater's place.
// The floater itself goes unchanged into the undo record, so Undo is exact, and a failure or a
// cancel leaves the document as it was.

namespace canvora {

struct Picture;
struct UndoRecord;

constexpr int impossible_size = 760, impossible_transform = 761;        // messages

constexpr bool side_fits(double from, double to)
{
    constexpr double end = 32767;
    return from >= -end && to <= end && to - from >= 1 && to - from <= end;
}
// Returns nothing, after a message, unless both sides are 1 to 32,767 and the edges fit into 16 bits.
std::optional<Rect> checked_bounds(double top, double left, double bottom, double right);

// A picture with the settings, name, note, outlines and annotations of `old`, and with as many stored
// masks. All pixels are 0, and it has no pending transform. Null after a message. May evict.
Owned<Picture> new_successor(const Picture& old, const Rect& bounds);
// Maps the outlines and annotations, which count from the picture's top left.
void map_picture_points(Picture& picture, const std::function<void(FixedPoint&)>& map);
// The outlines are in their new place already. Without this, their soft edges would return with the old width as soon
// as they are rendered again, by Reselect or a new feather.
void scale_feathers(Picture& picture, double scale);

// The successor becomes selected and current if `old` was. Redraws; the caller ends with finish_object_change.
Picture& replace_floater(Picture& document, Picture& old, Owned<Picture> successor, UndoRecord* record_or_null);
// Runs a change that puts other planes in the place of the masks; the same row of the mask list stays current.
void keep_current_mask(Picture& document, const std::function<void()>& change);

}  // namespace canvora
