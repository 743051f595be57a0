/*
 * Balances the number of tiles in memory against free memory and the swap file. init_tile_pool
 * must run first: it measures memory, sets the limits and installs make_room as the room maker.
 * Later releases go through release_tiles, which tries to open the swap file when free tiles don't
 * suffice; opening it means that each tile in use gets a slot. Counting and closing walk the
 * entries of the registered tables, so a buffer's table must be in that list.
 */
#include "picture/tiles/tile_pool.h"

#include "foundation/basics/memory_room.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/tiles/swap_file.h"
#include "picture/tiles/tile_ring.h"
#include "picture/tiles/tiled_buffer.h"
#include "platform/base/does_nothing.h"
#include "platform/base/memory.h"
#include "platform/dialogs/dialogs.h"

#include <algorithm>
#include <string>

namespace canvora {

int tiles_that_fit = 0;
int tile_pool_limit = 0;
int64_t free_memory_reserve = 200'000;
bool pool_floor_one = false;
// Called when no swap slot can be had. True makes assign_swap_slot try again, so it must return
// false in the end.
bool (*undo_dropper)() = does_nothing;

constexpr int smallest_pool = 8;
constexpr int too_little_memory_to_run = 67;
constexpr int16_t memory_info_alert = 109;

// With 10 tiles this is 8, not 5; with 6 it is 6.
static int half_tiles() { return std::max(tiles_that_fit / 2, std::min(tiles_that_fit, smallest_pool)); }

static bool make_room(int64_t bytes)
{
    const int64_t missing = bytes - mtb_free_mem();
    if (missing + 100'000 <= 0)
        return true;
    // The release below aims at 100,000 spare bytes, but tiles for 36,000 are enough to go ahead.
    if (tile_bytes_available() < missing + 36'000)
        return false;
    release_tiles_for_bytes(missing + 100'000);
    return true;
}

bool init_tile_pool(bool half_memory)
{
    const int64_t fit = mtb_free_mem() / tile_bytes;
    // Twice as much address space: while the swap file can't be written the pool may outgrow its limit.
    const int room = reserve_tile_memory(int(std::min<int64_t>(fit, INT32_MAX / 4)) * 2 + 1024);
    tiles_that_fit = int(std::min<int64_t>(fit, room));
    tile_pool_limit = half_memory ? half_tiles() : tiles_that_fit;
    free_memory_reserve = tiles_that_fit >= 80 ? 500'000 : 200'000;
    room_maker = make_room;

    while (tiles_in_pool < std::min(30, tile_pool_limit)) {
        Tile* tile = allocate_tile();
        if (!tile)
            break;
        return_tile(*tile, RingEnd::tail);
    }
    // The tiles just made may have eaten into the reserve, so some go back.
    while (mtb_free_mem() < free_memory_reserve && tiles_in_pool > 0)
        dispose_tile(*take_tile(false));
    if (tiles_in_pool >= smallest_pool)
        return true;
    show_message(too_little_memory_to_run);
    return false;
}

void use_half_memory_for_tiles(bool half_memory)
{
    if (half_memory) {
        tile_pool_limit = half_tiles();
        release_tiles_for_bytes((tiles_that_fit - tile_pool_limit) * tile_bytes);
    } else {
        tile_pool_limit = tiles_that_fit;
        keep_memory_reserve();
    }
}

std::vector<TileTable*>& tile_tables()
{
    // Never destroyed, so that it still exists while other static objects are torn down.
    static std::vector<TileTable*>& tables = *new std::vector<TileTable*>;
    return tables;
}

int64_t count_virtual_tiles()
{
    int64_t count = 0;
    for (const TileTable* table : tile_tables()) {
        // An entry with both a tile and a slot counts once.
        count += std::count_if(table->entries.begin(), table->entries.end(),
                               [](const TileEntry& entry) { return entry.tile || entry.slot; });
    }
    return count;
}

uint32_t assign_swap_slot()
{
    for (;;) {
        if (const uint32_t slot = take_swap_slot())
            return slot;
        if (!undo_dropper())
            return 0;
    }
}

bool virtualize_all_buffers()
{
    // Space for all tiles is taken first, so that a full disk shows before slots are handed out.
    if (!grow_swap_file(count_virtual_tiles()))
        return false;
    for (Tile& tile : all_tiles()) {
        if (!tile.entry || tile.entry->slot)
            continue;
        const uint32_t slot = assign_swap_slot();
        if (slot == 0) {
            debug_message("Tiles: bad virtual space calculation!");
            return false;
        }
        if (tile.entry)     // not dropped with an undo record just now
            tile.entry->slot = slot;
        else
            free_swap_slot(slot);
    }
    return true;
}

void close_swap_file()
{
    if (!swap_file_is_open())
        return;
    delete_swap_file();
    // Another file may follow: no entry may keep a slot that it gives to someone else.
    for (TileTable* table : tile_tables()) {
        for (TileEntry& entry : table->entries) {
            entry.slot = 0;
            // Content that was only in the file is gone with it. What is in memory becomes dirty,
            // since no file holds it any more.
            entry.has_content &= entry.tile != nullptr;
            if (entry.has_content)
                entry.tile->dirty = true;
        }
    }
}

bool open_swap_file()
{
    if (swap_file_is_open() || virtualize_all_buffers())
        return true;
    // A failure may leave a file and some assigned slots behind, so both are undone.
    close_swap_file();
    return false;
}

// Down to `floor` tiles.
static int64_t release_tiles(int64_t bytes, int floor)
{
    if (bytes <= 0)
        return 0;
    // Rounded up, so a request for 1 byte releases one tile.
    const int64_t wanted = (bytes + tile_bytes - 1) / tile_bytes;
    // Used tiles will have to leave too, which needs slots. If the file can't be opened, the loop
    // still releases what take_tile finds.
    if (count_free_tiles() < wanted)
        open_swap_file();
    int64_t released = 0;
    while (released < wanted && tiles_in_pool > floor) {
        Tile* tile = take_tile(false);
        if (!tile)
            break;
        dispose_tile(*tile);
        ++released;
    }
    return released * tile_bytes;
}

int64_t release_tiles_for_bytes(int64_t bytes) { return release_tiles(bytes, pool_floor_one ? 1 : smallest_pool); }

// A sweep down an image reuses a row of tiles, so two rows should stay.
static int tiles_to_keep(const Picture& picture)
{
    // An image 10 columns wide keeps 21 tiles, one 3 columns wide keeps 8.
    return pool_floor_one ? 1 : std::max(smallest_pool, 2 * picture.image.columns + 1);
}

int64_t release_tiles_keeping_picture(const Picture& picture, int64_t bytes)
{
    return release_tiles(bytes, tiles_to_keep(picture));
}

int64_t picture_tile_bytes_available(const Picture* picture)
{
    // Negative when the pool is already smaller than what should stay.
    return (picture ? tiles_in_pool - tiles_to_keep(*picture) : count_free_tiles() - 5) * tile_bytes;
}

int64_t tile_bytes_available() { return picture_tile_bytes_available(current_picture); }

void keep_memory_reserve()
{
    if (current_picture)
        flush_tiled_buffer(current_picture->image);
    // One tile at a time, until the reserve is reached or nothing more can be released.
    while (mtb_free_mem() < free_memory_reserve && release_tiles_for_bytes(1) > 0) {
    }
}

void trim_tile_pool()
{
    const int64_t half = (tiles_in_pool - tiles_in_pool / 2) * tile_bytes;
    const int64_t free = std::min((count_free_tiles() - 1) * tile_bytes, half);
    // Free tiles alone will do if they give 2 MiB. Otherwise half the pool goes, but only if the
    // swap file is open to take the used ones.
    release_tiles_for_bytes(free < 2'097'152 && open_swap_file() ? half : free);
}

int count_possible_free_tiles()
{
    const int64_t spare = mtb_free_mem() - free_memory_reserve;
    // Negative when the pool is over its limit or memory is below the reserve; that counts as no
    // growth.
    const int64_t growth = std::min<int64_t>(tile_pool_limit - tiles_in_pool, (spare + tile_bytes - 1) / tile_bytes);
    return count_free_tiles() + int(std::max<int64_t>(growth, 0));
}

void show_memory_info()
{
    mtb_set_param_text(std::to_string(tiles_in_pool), std::to_string(count_possible_free_tiles()),
                       std::to_string(count_virtual_tiles()), std::to_string(mtb_free_mem() / 1024));
    show_alert_by_id(memory_info_alert);
}

}  // namespace canvora
