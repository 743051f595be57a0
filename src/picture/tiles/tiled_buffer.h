#pragma once
#include "picture/tiles/tile_pool.h"
#include "platform/base/geometry.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

// A tiled buffer is one plane of pixels in tiles of the pool: a picture's image, its wet
// layer, a stored mask, the tiles saved by an undo record. Most code reads and
// writes runs along a row or a column. 32-bit planes count in pixels; 8-bit planes, whose
// tiles are 480 bytes across, in bytes. A run must lie inside the plane.
//
// What was never written reads as zeros and takes no memory of its own.

namespace canvora {

struct TileEntry {
    Tile* tile = nullptr;       // in memory
    uint32_t slot = 0;          // in the swap file; 0 = none
    // False: all pixels are 0, whatever a tile held ready for them contains. In a wet layer
    // that means no paint, in an undo record not saved yet.
    bool has_content = false;
};

// The entries of one plane, row by row. Their tiles and slots go back to the pool with it.
struct TileTable {
    explicit TileTable(size_t count);
    ~TileTable();
    TileTable(const TileTable&) = delete;
    TileTable& operator=(const TileTable&) = delete;

    std::vector<TileEntry> entries;
};

// Moves like any value; its tiles stay where they are.
struct TiledBuffer {
    int columns = 0, rows = 0;          // tiles across and down
    std::unique_ptr<TileTable> table;   // none: no plane
};

// Makes a plane that reads as zeros, and reserves memory or disk space for all of it; undo
// records are dropped for that if need be. Width of an 8-bit plane: (pixels + 3) / 4.
// False when there is no room: the buffer has no table then. May evict.
[[nodiscard]] bool new_tiled_buffer(TiledBuffer& buffer, int width, int height);
// The same without reserving anything, for a plane of which little will be written: room is looked for with each tile.
TiledBuffer new_sparse_buffer(int width, int height);
void free_tiled_buffer(TiledBuffer& buffer);
void clear_tiled_buffer(TiledBuffer& buffer);           // reads as zeros again, space stays reserved
void flush_tiled_buffer(TiledBuffer& buffer);           // to the swap file, if larger than the pool

inline TileEntry& tile_entry(const TiledBuffer& buffer, int column, int row)
{
    return buffer.table->entries[size_t(row) * buffer.columns + column];
}

// Gives back the tile and the slot of one entry, which then reads as zeros.
void drop_tile_entry(TileEntry& entry);
// Trades the pixels of two entries, wherever they are now. Loads nothing.
void exchange_tile_entries(TileEntry& a, TileEntry& b);

// One tile. All may evict. Null when its pixels can't be had: no memory, a disk error, or a
// wrong position. The user or the log has been told; nothing may be read or written there.

// To read. Without content: empty_tile, which all share.
inline const Tile* load_tile(const TiledBuffer& buffer, int column, int row);
// To change some of its pixels, now or while it is pinned.
inline Tile* load_tile_to_change(TiledBuffer& buffer, int column, int row);
// To set every pixel before the next call that may evict. They start undefined.
Tile* load_tile_to_fill(TiledBuffer& buffer, int column, int row);

extern Tile empty_tile;         // zeros; also what to show for a tile that can't be had

// Makes up to `count` tiles free in one go, before a run that needs as many. May evict.
void reserve_tiles_for_run(int count);

// Runs of a 32-bit plane. All may evict. Readers give zeros for tiles that can't be had;
// writers leave those alone and return false.
void read_tiled_row(const TiledBuffer& plane, int row, int column, std::span<uint32_t> out);
void read_tiled_column(const TiledBuffer& plane, int row, int column, std::span<uint32_t> out);
bool write_tiled_row(TiledBuffer& plane, int row, int column, std::span<const uint32_t> pixels);
bool write_tiled_column(TiledBuffer& plane, int row, int column, std::span<const uint32_t> pixels);
// Color only: the top bytes of the plane stay.
bool write_tiled_row_keep_alpha(TiledBuffer& plane, int row, int column, std::span<const uint32_t> pixels);

// Runs of an 8-bit plane; `column` counts bytes.
void read_plane_row(const TiledBuffer& plane, int row, int column, std::span<uint8_t> out);
bool write_plane_row(TiledBuffer& plane, int row, int column, std::span<const uint8_t> bytes);
// The same into or from the top bytes of 32-bit pixels, for what works on pictures and masks alike.
// Reading leaves their color, but where the plane was never written whole pixels become 0.
void read_plane_row_to_alpha(const TiledBuffer& plane, int row, int column, std::span<uint32_t> pixels);
void read_plane_column_to_alpha(const TiledBuffer& plane, int row, int column, std::span<uint32_t> pixels);
bool write_plane_row_from_alpha(TiledBuffer& plane, int row, int column, std::span<const uint32_t> pixels);
bool write_plane_column_from_alpha(TiledBuffer& plane, int row, int column, std::span<const uint32_t> pixels);

Tile* load_missing_tile(const TiledBuffer& buffer, int column, int row, bool to_change);

inline bool tile_in_plane(const TiledBuffer& buffer, int column, int row)
{
    return unsigned(column) < unsigned(buffer.columns) && unsigned(row) < unsigned(buffer.rows);
}

inline const Tile* load_tile(const TiledBuffer& buffer, int column, int row)
{
    if (tile_in_plane(buffer, column, row)) {
        const TileEntry& entry = tile_entry(buffer, column, row);
        if (!entry.has_content)
            return &empty_tile;
        if (entry.tile) {
            entry.tile->stamp = tile_use_stamp++;
            return entry.tile;
        }
    }
    return load_missing_tile(buffer, column, row, false);
}

inline Tile* load_tile_to_change(TiledBuffer& buffer, int column, int row)
{
    if (tile_in_plane(buffer, column, row)) {
        const TileEntry& entry = tile_entry(buffer, column, row);
        if (entry.has_content && entry.tile) {
            entry.tile->stamp = tile_use_stamp++;
            entry.tile->dirty = true;
            return entry.tile;
        }
    }
    return load_missing_tile(buffer, column, row, true);
}

// Row access without a copy, for inner loops. Pixel is uint32_t or, for 8-bit planes,
// uint8_t. `visit(pixels, index, count)` gets one piece of the run after the other: the
// pixels at `index` of the run, at most one tile's width. If `visit` loads other
// tiles, this one may be evicted.

template <typename Pixel>
constexpr int tile_width_of = tile_row_bytes / sizeof(Pixel);

template <typename Pixel = uint32_t, typename Visit>
void visit_row(const TiledBuffer& plane, int row, int column, int count, Visit&& visit)
{
    constexpr int width = tile_width_of<Pixel>;
    for (int index = 0; index < count;) {
        const int x = column + index, left = x % width;
        const int piece = std::min(width - left, count - index);
        const Tile* tile = load_tile(plane, x / width, row / tile_side);
        if (!tile)
            tile = &empty_tile;
        visit(reinterpret_cast<const Pixel*>(tile->pixels) + row % tile_side * width + left, index, piece);
        index += piece;
    }
}

// The same to change them. False when a piece could not be had; the others were visited.
template <typename Pixel = uint32_t, typename Visit>
bool change_row(TiledBuffer& plane, int row, int column, int count, Visit&& visit)
{
    constexpr int width = tile_width_of<Pixel>;
    bool complete = true;
    for (int index = 0; index < count;) {
        const int x = column + index, left = x % width;
        const int piece = std::min(width - left, count - index);
        if (Tile* tile = load_tile_to_change(plane, x / width, row / tile_side))
            visit(reinterpret_cast<Pixel*>(tile->pixels) + row % tile_side * width + left, index, piece);
        else
            complete = false;
        index += piece;
    }
    return complete;
}

// The tiles under `area`, for work that is local to a pixel: `visit(column, row, part)`
// with the part of the area in that tile. `part` counts like the plane. Loads nothing.
template <typename Pixel = uint32_t, typename Visit>
void visit_tiles(const Rect& area, Visit&& visit)
{
    constexpr int width = tile_width_of<Pixel>;
    for (int top = area.top; top < area.bottom; top += tile_side - top % tile_side) {
        for (int left = area.left; left < area.right; left += width - left % width) {
            const int bottom = std::min<int>(area.bottom, (top / tile_side + 1) * tile_side);
            const int right = std::min<int>(area.right, (left / width + 1) * width);
            visit(left / width, top / tile_side, make_rect(top, left, bottom, right));
        }
    }
}

// A wide image is read from more places at once than the processor can follow by itself, and
// the next row is mostly wanted next: asking for it makes reading more than twice as fast.
inline void fetch_next_row(const uint32_t* pixels, int count)
{
    for (int i = 0; i < count; i += 16)
        __builtin_prefetch(pixels + tile_side + i);
}

}  // namespace canvora
