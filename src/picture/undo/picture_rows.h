#pragma once
#include <cstdint>
#include <span>

// Rows of a picture that depend on more than its plane: on its mask, or on the undo record
// of the step that is being made. All may evict; writers return false like those of
// tiled_buffer.h.

namespace canvora {

struct Picture;
struct TiledBuffer;
struct UndoRecord;

// For changes whose extent shows only on the way: each tile is saved into the record, if any, before its first change.
bool write_tiled_row_with_undo(UndoRecord* record, TiledBuffer& plane, int row, int column,
                               std::span<const uint32_t> pixels);

// For effects that work along rows or columns. These write into the image, whose top bytes stay. Where the selection
// limits painting, they also weigh the new color: 0 takes it, 255 keeps the old one.
bool write_picture_row_masked(Picture& picture, int row, int column, std::span<const uint32_t> pixels);
bool write_picture_column_masked(Picture& picture, int row, int column, std::span<const uint32_t> pixels);

// The image, or the wet layer if that is what is being painted, as it was before the step.
void read_row_before_change(const Picture& picture, int row, int column, std::span<uint32_t> out);
// Returns the buffer that holds that tile: the newest undo record's, or else the picture's.
const TiledBuffer& buffer_before_change(const Picture& picture, int column, int row);

}  // namespace canvora
