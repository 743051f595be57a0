#pragma once
#include "picture/document/frisket.h"

#include <optional>

// Turns selected pixels into outlines.

namespace canvora {

struct Picture;

// A group with one active outline for each closed contour in `rect`. A hole is a contour like any
// other, so rendering the group fills it. The group may be empty. Returns nothing when `rect` lies
// outside the picture or the user cancelled. Removes the picture's excluded friskets first. May evict.
std::optional<Frisket> trace_mask_to_frisket(Picture& picture, const Rect& rect);

// The outlines of what such contours enclose, each with its holes.
FrisketList nest_contours(FrisketList contours);

}  // namespace canvora
