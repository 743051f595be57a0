#pragma once
#include "selection/fills/fill_target.h"
#include "selection/fills/seed_fill.h"
#include "selection/wand/color_cube.h"

// Finds the pixels whose colors a soft cube holds, and writes how far they are selected into the
// top bytes of the document or into one of its planes. Tiles are saved into the record before
// they change. All may evict.

namespace canvora {

InsideTest cube_test(const Picture& document, const SoftCube& cube);

// Both return false when a tile could not be had.
bool apply_wand_to_region(UndoRecord* record_or_null, const FillTarget& target, const MarkedRegion& region,
                          const SoftCube& cube);
// Softens the selected pixels of `rect` that touch an unselected one or the border of `rect`.
bool antialias_wand_edge(UndoRecord* record_or_null, const FillTarget& target, const Rect& rect, SoftCube cube);

}  // namespace canvora
