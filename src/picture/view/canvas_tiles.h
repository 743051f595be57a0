#pragma once
#include "picture/compositing/wet_rows.h"
#include "picture/document/picture.h"

#include <cstdint>
#include <optional>

// A document as it is seen, composed tile by tile: the canvas with its wet paint, masks, color
// adjustments and whatever shines through, the objects over it, the grid. Each tile is finished
// before the next one, in memory that is used again and again.

namespace canvora {

// What is to be shown, worked out once for many tiles.
struct CanvasPlan {
    const Picture* picture = nullptr;
    int step = 1;                               // a divisor of tile_side: every step-th pixel and row counts
    TileRowCombiner* combine = nullptr;         // null: the canvas as it is
    std::optional<Rect> combined_area;          // if set, the canvas outside stays as it is
    const Picture* shining[4] = {};             // pictures that shine through the canvas; input of `combine`
    const MaskPlane* gray_plane = nullptr;      // if set, shown instead of the canvas and the objects
    bool mask_overlay = false;                  // masks as colors over the canvas
    const Cruiser* adjusted = nullptr;          // the object that a color adjustment changes
    Rect objects;                               // bounds of all visible objects
    bool has_covering_floaters = false;
    bool grid = false, output_preview = false;
};
CanvasPlan plan_canvas(const Picture& picture, int step);
CanvasPlan plan_plain_canvas(const Picture& picture, int step);     // without masks, Tracing Paper and grid

// The pixel of the document at (x, y) of the tile lies at y / step * row_width + x / step.
struct ComposedTile {
    const uint32_t* pixels = nullptr;
    int row_width = 0;
};
// Only `part` is composed, a rectangle of the document within that tile, of whole steps. Good
// until the next call. May evict.
ComposedTile compose_canvas_tile(const CanvasPlan& plan, int column, int row, const Rect& part);

// Reduces the part of a tile that was composed with step 1: each pixel is the average of that part of a
// block that lies in `picture`. Valid until the next call.
ComposedTile average_blocks(const ComposedTile& tile, const Rect& part, int step, const Rect& picture);

}  // namespace canvora
