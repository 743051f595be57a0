#pragma once
#include "picture/tiles/tile_pool.h"

#include <cstddef>
#include <vector>

// Inside the tile pool: the memory of the tiles, and which one is taken next. Only the
// pool's own files and tiled buffers use it.
//
// The tiles form a ring. One that is taken goes to its tail, one that its buffer gives back
// to its head. Free tiles are taken first, from the head on; then the one with the smallest
// use stamp, among equal stamps the one nearest the head. A pinned tile is never taken.

namespace canvora {

struct TileTable;

// Reserves address space for the pool; memory is used only for tiles that are written to. The pool
// must be empty. Returns the number of tiles that there is room for.
int reserve_tile_memory(int tiles);

// A new tile, or null. It counts in tiles_in_pool and in the memory budget until disposed.
Tile* allocate_tile();
void dispose_tile(Tile& tile);                  // one that take_tile or allocate_tile gave

// Returns an unowned tile that is in no list, or null. Its pixels are undefined; its former content is
// in the swap file. With `allow_new` the pool may grow.
Tile* take_tile(bool allow_new);
void lend_tile(Tile& tile, TileEntry& entry);   // gives a taken tile to an entry
enum class RingEnd { head, tail };
void return_tile(Tile& tile, RingEnd end);      // makes it free

// Writes a tile to its slot. On failure it stays dirty, and looks just used, so that the
// next attempt is made with another one.
bool save_tile(Tile& tile);

// Call when an owned tile's stamp was lowered: the order of eviction must be recomputed.
void forget_eviction_order();

// All tiles that were ever allocated; those without pixels are not in the pool now.
struct TileRange {
    Tile* first;
    Tile* last;
    Tile* begin() const { return first; }
    Tile* end() const { return last; }
};
TileRange all_tiles();

// Gives swap space to every tile in memory, which opens the swap file. False when the disk
// has no room for all.
bool virtualize_all_buffers();
bool open_swap_file();          // the same if it isn't open yet; on a failure it stays closed

// Returns a free slot, dropping undo records if needed; 0 if there is no disk space.
[[nodiscard]] uint32_t assign_swap_slot();

std::vector<TileTable*>& tile_tables();         // all existing tables

}  // namespace canvora
