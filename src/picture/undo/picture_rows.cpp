#include "picture/undo/picture_rows.h"

#include "picture/document/picture.h"
#include "picture/undo/blend_by_alpha.h"
#include "picture/undo/undo.h"

#include <algorithm>

namespace canvora {

bool write_tiled_row_with_undo(UndoRecord* record, TiledBuffer& plane, int row, int column,
                               std::span<const uint32_t> pixels)
{
    bool complete = true;
    for (size_t index = 0; index < pixels.size();) {
        const int x = column + int(index), left = x % tile_side;
        const size_t count = std::min<size_t>(tile_side - left, pixels.size() - index);
        if (Tile* tile = save_tile_before_write(record, plane, x / tile_side, row / tile_side))
            std::copy_n(&pixels[index], count, tile->pixels + row % tile_side * tile_side + left);
        else
            complete = false;
        index += count;
    }
    return complete;
}

bool write_picture_row_masked(Picture& picture, int row, int column, std::span<const uint32_t> pixels)
{
    if (frisket_draw_mode_value(&picture) == MaskMode::off)
        return write_tiled_row_keep_alpha(picture.image, row, column, pixels);
    return change_row(picture.image, row, column, int(pixels.size()), [&](uint32_t* stored, int index, int count) {
        blend_row_by_alpha(stored, &pixels[index], count, AlphaOf::destination);
    });
}

bool write_picture_column_masked(Picture& picture, int row, int column, std::span<const uint32_t> pixels)
{
    bool complete = true;
    for (size_t i = 0; i < pixels.size(); ++i)
        complete &= write_picture_row_masked(picture, row + int(i), column, pixels.subspan(i, 1));
    return complete;
}

const TiledBuffer& buffer_before_change(const Picture& picture, int column, int row)
{
    // The steps of a floater are those of its document.
    const UndoRecord* record = newest_undo_record(has_view(picture) ? &picture : current_picture);
    const bool of_image = record && record->object == &picture && !record->saved_plane && record->saved_tiles.table;
    if (of_image && tile_in_plane(record->saved_tiles, column, row) &&
        tile_entry(record->saved_tiles, column, row).has_content)
        return record->saved_tiles;
    return of_image && record->wet_tiles ? picture.wet.plane : picture.image;
}

void read_row_before_change(const Picture& picture, int row, int column, std::span<uint32_t> out)
{
    while (!out.empty()) {
        const size_t count = std::min<size_t>(tile_side - column % tile_side, out.size());
        read_tiled_row(buffer_before_change(picture, column / tile_side, row / tile_side), row, column, out.first(count));
        out = out.subspan(count);
        column += int(count);
    }
}

}  // namespace canvora
