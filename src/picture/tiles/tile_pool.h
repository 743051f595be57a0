#pragma once
#include <cstdint>
#include <string>

// The tile pool owns all image memory: tiles of 120 x 120 pixels. It lends them to the
// entries of tiled buffers. When it is full it takes back the tile unused for longest and
// saves it to the swap file first if it changed. Main thread only.
//
// Memory of a tile never moves, but a tile that is taken back serves another entry. So a
// pointer to a Tile, or into its pixels, is valid until the next call marked "may evict";
// a TilePin keeps it for longer.

namespace canvora {

struct Picture;
struct TileEntry;
struct TiledBuffer;

constexpr int tile_side = 120;                              // pixels across and down
constexpr int tile_row_bytes = tile_side * 4;               // also the pixels across of an 8-bit plane
constexpr int tile_pixels = tile_side * tile_side;
constexpr int tile_pixel_bytes = tile_pixels * 4;
constexpr int64_t tile_bytes = tile_pixel_bytes + 32;       // the size of a tile in memory budgets

struct Tile {
    uint32_t* pixels = nullptr;     // 120 rows without gaps, on a 64-byte boundary; never moves
    TileEntry* entry = nullptr;     // that holds the tile; null while it is free
    mutable int64_t stamp = 0;      // tile_use_stamp at the last use; 0 free, 1 cleared
    int64_t place = 0;              // in the ring: of equal stamps the smallest is taken first
    mutable int pins = 0;           // above 0: must not be taken
    bool dirty = false;             // differs from its copy in the swap file
};

// Keeps a tile from being taken while it lives. Let go before the tile's buffer is freed.
class TilePin {
public:
    explicit TilePin(const Tile* tile_or_null) : tile(tile_or_null) { if (tile) ++tile->pins; }
    TilePin(TilePin&& other) noexcept : tile(other.tile) { other.tile = nullptr; }
    TilePin& operator=(TilePin&&) = delete;
    ~TilePin() { if (tile) --tile->pins; }

private:
    const Tile* tile;
};

extern int tiles_in_pool;           // allocated now
extern int tiles_that_fit;          // in the memory free at start-up
extern int tile_pool_limit;         // largest size of the pool while the swap file works
extern int64_t tile_use_stamp;      // counts uses of tiles; for the stamps only
extern int64_t free_memory_reserve; // bytes of the budget to keep free
extern bool pool_floor_one;         // while set, the pool may shrink to one tile

// Set when a swap read or write failed. The event loop tells the user once and clears it.
extern bool disk_error_pending;
extern bool undo_error_pending;     // the same when there was no room for an undo record

// Counts the tiles that could not be loaded. Each also sets disk_error_pending and user_abort,
// so that the running command ends, and marks the current document's file as incomplete.
extern uint32_t tile_failure_count;

// Frees the oldest undo record of any picture; false when there is none. Set by undo, which
// lies above the tiles in this folder.
extern bool (*undo_dropper)();

// Volume for the swap file, the first 31 bytes of its name. Empty, or one that can't be
// written: the user's cache folder.
extern std::string swap_volume_name;

// Sizes the pool by the memory budget, once at start-up. False, after a message, when
// fewer than 8 tiles fit: the program can't run.
[[nodiscard]] bool init_tile_pool(bool half_memory);
// Call when the half-memory preference changes. May evict.
void use_half_memory_for_tiles(bool half_memory);

// These free pool memory for other uses. All may evict, but never a pinned tile.
void keep_memory_reserve();                             // call after commands and large allocations
int64_t tile_bytes_available();                         // bytes that the pool could release; may be negative
int64_t picture_tile_bytes_available(const Picture* picture_or_null);
int64_t release_tiles_for_bytes(int64_t bytes);         // returns what was given back, in whole tiles
int64_t release_tiles_keeping_picture(const Picture& picture, int64_t bytes);   // two rows stay, for who writes it by rows
void trim_tile_pool();                                  // before a scanner or a plug-in needs much memory

int count_free_tiles();
int count_possible_free_tiles();                        // if the pool grew to its limit
void show_memory_info();

// Writes the changed tile unused for longest; false when there is nothing to do. One step
// of the event loop's idle work.
bool write_oldest_dirty_tile();

// The swap file is made when tiles must first leave the memory, with room for all.
bool swap_file_is_open();
void close_swap_file();             // deletes the file; only at quit, as swapped-out tiles are lost
// Tiles that all buffers need together.
int64_t count_virtual_tiles();

}  // namespace canvora
