#pragma once
#include "platform/base/geometry.h"

#include <cstdint>
#include <functional>
#include <span>

// Where a fill goes, and the walk over its tiles that all fills share. A mask plane is presented
// as the top bytes of pixels, so that one function can change either.

namespace canvora {

struct MaskPlane;
struct Picture;
struct UndoRecord;

struct FillTarget {
    Picture* picture = nullptr;         // the current document, or its current image floater
    MaskPlane* plane = nullptr;         // if set, this plane of `picture` instead of its image
};

// Returns the current stored mask with its owner; both are null if another mask is current.
FillTarget current_plane_target();

// All of these may evict.
void read_target_row(const FillTarget& target, int row, int column, std::span<uint32_t> out);

// The dither depends on a pixel's place alone, not on how its row is cut into runs or what was mixed before: a replay
// gives the same bytes. A RowChange calls this before it mixes; change_target puts the old place in the noise back.
void place_noise(int row, int column);

// Changes a run of pixels in place. It lies in one tile.
using RowChange = std::function<void(int row, int column, std::span<uint32_t> pixels)>;

// Saves the tile that holds `part` into the record and changes the rows of `part`. Returns false
// when the tile can't be had.
bool change_tile_part(UndoRecord* record_or_null, const FillTarget& target, const Rect& part, const RowChange& change);

struct TargetChange {
    Rect rect;                          // clipped to the target here
    int undo_name = 0;
    RowChange change;
    std::function<bool(const Rect& part)> touches = {};     // if set, tiles that it refuses are left alone
    int progress_title = 0;             // a message; 0: that of fills
};
// Makes the change as one undo step, with progress, marks the document changed and redraws it.
// When the user cancels, or after a message, the old pixels are back and false is returned.
bool change_target(const FillTarget& target, const TargetChange& change);

}  // namespace canvora
