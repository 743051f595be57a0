#pragma once
#include "foundation/basics/rects.h"

#include <functional>

// The line where the top bytes of an image pass 128, found cell by cell. A cell has the centers
// of four pixels as its corners. Pixels outside the traced rectangle count as not selected.

namespace canvora {

struct TiledBuffer;

// Where the line crosses a side of a cell. The two segments that meet there have the same `side`.
struct ContourPoint {
    FixedPoint at;
    uint32_t side = 0;
};

// Calls `emit` for each segment, row by row. `rect` must lie inside the image. Only with
// `show_progress` can the user stop it: returns false then. May evict.
using ContourVisitor = std::function<void(const ContourPoint& from, const ContourPoint& to)>;
bool trace_mask_outline(const TiledBuffer& image, const Rect& rect, bool show_progress, const ContourVisitor& emit);

// The bounds of the pixels in `rect` whose top byte is not 255; all zeros without any. May evict.
Rect find_selection_bounds(const TiledBuffer& image, const Rect& rect);
// Whether no top byte in `part` of the tile at `pixels` is below 255. `part` counts like the image.
bool nothing_selected_in_tile(const uint32_t* pixels, const Rect& part);

}  // namespace canvora
