#include "picture/document/picture_copy.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"

namespace canvora {

namespace {

constexpr uint32_t all_bits = 0xFFFFFFFF;

// Returns the part of the target that is written when `from` moves by (dx, dy).
Rect clip_copy_size(const Picture& source, const Rect& from, const Picture& target, int dx, int dy)
{
    const int top = std::max({from.top + dy, dy, 0}), left = std::max({from.left + dx, dx, 0});
    const int bottom = std::min({from.bottom + dy, source.height + dy, target.height});
    const int right = std::min({from.right + dx, source.width + dx, target.width});
    return top < bottom && left < right ? make_rect(top, left, bottom, right) : Rect{};
}

void copy_run(const uint32_t* __restrict from, uint32_t* __restrict to, int count, uint32_t mask)
{
    if (mask == all_bits) {
        std::copy_n(from, count, to);
        return;
    }
    for (int i = 0; i < count; ++i)
        to[i] = (from[i] & mask) | (to[i] & ~mask);
}

int offset_in_tile(int y, int x) { return y % tile_side * tile_side + x % tile_side; }

// Sets `part`, which lies in one tile of the target, from the up to four tiles of the source.
bool copy_into_tile(const TiledBuffer& source, TiledBuffer& target, const Rect& part, int dx, int dy, uint32_t mask)
{
    const int column = part.left / tile_side, row = part.top / tile_side;
    const bool whole = mask == all_bits && rect_width(part) == tile_side && rect_height(part) == tile_side;
    Tile* tile = whole ? load_tile_to_fill(target, column, row) : load_tile_to_change(target, column, row);
    if (!tile)
        return false;
    const TilePin pin(tile);
    bool complete = true;
    const Rect area = make_rect(part.top - dy, part.left - dx, part.bottom - dy, part.right - dx);
    visit_tiles(area, [&](int source_column, int source_row, const Rect& piece) {
        const Tile* read = load_tile(source, source_column, source_row);
        complete = complete && read;
        const uint32_t* from = (read ? read : &empty_tile)->pixels + offset_in_tile(piece.top, piece.left);
        uint32_t* to = tile->pixels + offset_in_tile(piece.top + dy, piece.left + dx);
        for (int y = 0; y < rect_height(piece); ++y)
            copy_run(from + y * tile_side, to + y * tile_side, rect_width(piece), mask);
    });
    return complete;
}

// Goes through a buffer, so the two rows may overlap.
bool copy_row_inside(TiledBuffer& image, int y, int left, int dx, int dy, std::span<uint32_t> buffer, uint32_t mask)
{
    const uint32_t earlier_failures = tile_failure_count;
    read_tiled_row(image, y - dy, left - dx, buffer);
    return tile_failure_count == earlier_failures
        && change_row(image, y, left, int(buffer.size()), [&](uint32_t* pixels, int index, int count) {
               copy_run(&buffer[size_t(index)], pixels, count, mask);
           });
}

}  // namespace

bool copy_picture_rect(const Picture& source, Rect from, Picture& target, Point to, const CopyOptions& options)
{
    const int dx = to.h - from.left, dy = to.v - from.top;
    const Rect area = clip_copy_size(source, from, target, dx, dy);
    const int height = rect_height(area);
    const auto cancelled = [&](int rows_done) { return options.with_progress && update_progress(rows_done * 0xFFFF / height); };
    bool complete = true;
    if (&source == &target) {
        std::vector<uint32_t> buffer(size_t(rect_width(area)));
        for (int i = 0; complete && i < height; ++i) {
            const int y = dy > 0 ? area.bottom - 1 - i : area.top + i;      // no row is read after it was written
            complete = !cancelled(i) && copy_row_inside(target.image, y, area.left, dx, dy, buffer, options.mask);
        }
        return complete;
    }
    // Tile by tile, which is several times as fast as row by row.
    visit_tiles(area, [&](int, int, const Rect& part) {
        complete = complete && !(part.left == area.left && cancelled(part.top - area.top))
                && copy_into_tile(source.image, target.image, part, dx, dy, options.mask);
    });
    return complete;
}

}  // namespace canvora
