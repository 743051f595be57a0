#pragma once
#include "picture/tiles/tile_pool.h"

#include <cstddef>
#include <vector>

// Inside the tile pool: the memory of the tiles, and which one is taken next. Only the
// pool's own files and tiled buffers use it.
//
// Tiles stand in a ring. One that is taken goes to its tail, one that its buffer gives back
// to its head. Free tiles are taken first, from the head on; then the one with the smallest
// use stamp, of equal ones that nearer to the head. A pinned tile never is.

namespace canvora {

struct TileTable;

// Address space for the pool; memory only is used for tiles that are written to. The pool
// must be empty. Returns the number of tiles that there is room for.
int reserve_tile_memory(int tiles);

// A new tile, or null. It counts in tiles_in_pool and in the memory budget until disposed.
Tile* allocate_tile();
void dispose_tile(Tile& tile);                  // one that take_tile or allocate_tile gave

// A tile that belongs to nobody and is in no list, or null. Its pixels are undefined. What it held is
// in the swap file. With `allow_new` the pool may grow.
Tile* take_tile(bool allow_new);
void lend_tile(Tile& tile, TileEntry& entry);   // gives a taken tile to an entry
enum class RingEnd { head, tail };
void return_tile(Tile& tile, RingEnd end);      // makes it free

// Writes a tile to its slot. On failure it stays dirty, and looks just used, so that the
// next attempt is made with another one.
bool save_tile(Tile& tile);

// An owned tile's stamp became smaller: the order of eviction must be found anew.
void forget_eviction_order();

// All that were ever allocated; those without pixels are not in the pool now.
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

// A slot, for which undo records are dropped if need be; 0 = none to be had.
[[nodiscard]] uint32_t make_swap_slot();

std::vector<TileTable*>& tile_tables();         // all that live

}  // namespace canvora
