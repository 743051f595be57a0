#pragma once
#include "selection/fills/fill_target.h"

#include <optional>

// The paint bucket: what a click fills follows from the selection of the current document.

namespace canvora {

enum class BucketKind {
    floater,                // all of the floating selection
    masked_selection,       // the selected pixels, or the others for a click outside
    color_region,           // the pixels like the clicked one that hang together with it
    selection_region,       // the same by their top bytes
    rectangle,              // a rectangular selection, or everything else for a click outside
};

struct BucketTarget {
    Picture* picture = nullptr;         // null if the floating selection is no image
    BucketKind kind = BucketKind::color_region;
};
BucketTarget find_bucket_target(Picture& document);

// The point and the limit of regions are in the target's pixels, and may lie outside it. Clicks of
// old scripts are not `interactive`: in a masked selection they follow the mask mode. Records
// nothing. Returns false when the user cancelled, or after a message.
bool fill_from_point(const BucketTarget& target, Point point, const Rect& limit, bool interactive);

// The tool, its settings, and the script commands of both.
extern BucketKind last_bucket_kind;     // of the last click; clicks of old scripts fill the same way
extern std::optional<Rect> played_bucket_limit;     // holds for the next click only

void register_paint_bucket();
void register_bucket_scripts();

}  // namespace canvora
