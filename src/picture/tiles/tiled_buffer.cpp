#include "picture/tiles/tiled_buffer.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/tiles/swap_file.h"
#include "picture/tiles/tile_ring.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace canvora {

// Stands for every tile without content, so that reading one takes no memory.
alignas(64) static uint32_t zeros[tile_pixels];
Tile empty_tile{.pixels = zeros};
uint32_t tile_failure_count = 0;

TileTable::TileTable(size_t count) : entries(count) { tile_tables().push_back(this); }

TileTable::~TileTable()
{
    for (TileEntry& entry : entries)
        drop_tile_entry(entry);
    std::erase(tile_tables(), this);
}

void drop_tile_entry(TileEntry& entry)
{
    if (entry.tile)
        return_tile(*entry.tile, RingEnd::head);
    free_swap_slot(entry.slot);
    entry = {};
}

void exchange_tile_entries(TileEntry& a, TileEntry& b)
{
    std::swap(a, b);
    for (TileEntry* entry : {&a, &b}) {
        if (entry->tile)
            entry->tile->entry = entry;
    }
}

static bool lend_tiles_to_all(TileTable& table)
{
    for (TileEntry& entry : table.entries) {
        Tile* tile = take_tile(true);
        if (!tile) {
            for (TileEntry& lent : table.entries) {
                if (lent.tile)
                    dispose_tile(*std::exchange(lent.tile, nullptr));
            }
            return false;
        }
        lend_tile(*tile, entry);
    }
    return true;
}

static bool give_slots_to_all(TileTable& table)
{
    for (TileEntry& entry : table.entries) {
        if (entry.slot == 0)
            entry.slot = assign_swap_slot();
        if (entry.slot == 0)
            return false;
    }
    return true;
}

// In memory as long as that is enough for everybody, then on the disk: the tiles come when
// they are written to.
static bool fill_tiled_buffer(TileTable& table)
{
    const bool swap_was_open = swap_file_is_open();
    for (;;) {
        if (!swap_was_open && lend_tiles_to_all(table))
            return true;
        if (grow_swap_file(count_virtual_tiles() + int64_t(table.entries.size())) && give_slots_to_all(table))
            break;
        if (!swap_was_open)
            close_swap_file();
        if (!undo_dropper())
            return false;
    }
    if (!swap_was_open)
        virtualize_all_buffers();
    return true;
}

TiledBuffer new_sparse_buffer(int width, int height)
{
    const int columns = (width + tile_side - 1) / tile_side, rows = (height + tile_side - 1) / tile_side;
    return {columns, rows, std::make_unique<TileTable>(size_t(columns) * rows)};
}

bool new_tiled_buffer(TiledBuffer& buffer, int width, int height)
{
    buffer = new_sparse_buffer(width, height);
    if (fill_tiled_buffer(*buffer.table))
        return true;
    free_tiled_buffer(buffer);
    return false;
}

void free_tiled_buffer(TiledBuffer& buffer)
{
    buffer.table.reset();
    buffer.columns = buffer.rows = 0;
}

void clear_tiled_buffer(TiledBuffer& buffer)
{
    if (!buffer.table)
        return;
    for (TileEntry& entry : buffer.table->entries) {
        entry.has_content = false;
        if (entry.tile) {
            entry.tile->dirty = false;
            entry.tile->stamp = 1;      // right after the free tiles
        }
    }
    forget_eviction_order();
}

void flush_tiled_buffer(TiledBuffer& buffer)
{
    if (!buffer.table || !swap_file_is_open() || tiles_in_pool > buffer.columns * buffer.rows)
        return;
    std::vector<TileEntry*> changed;
    for (TileEntry& entry : buffer.table->entries) {
        if (!entry.tile)
            continue;
        if (entry.tile->entry != &entry) {
            debug_message("Tiles: bad tile links");
            return;
        }
        if (entry.tile->dirty && entry.tile->pins == 0)     // a pinned one may still be changing
            changed.push_back(&entry);
    }
    // In one sweep over the disk.
    std::sort(changed.begin(), changed.end(), [](auto* a, auto* b) { return a->slot < b->slot; });
    for (TileEntry* entry : changed)
        save_tile(*entry->tile);
}

// Readers take zeros for a missing tile and writers leave it out, so the document may be spoiled.
static Tile* note_tile_failure()
{
    ++tile_failure_count;
    disk_error_pending = user_abort = true;
    if (current_picture)
        current_picture->file.incomplete = true;
    return nullptr;
}

// Takes a tile for the entry, whatever it held before. Null when there is none.
static Tile* new_tile_for_entry(TileEntry& entry)
{
    if (!entry.tile) {
        Tile* tile = take_tile(true);
        // All memory is in use, and this entry gave its own back with an undo record. With a full
        // disk the pool outgrows its limit.
        if (!tile && !swap_file_is_open())
            tile = open_swap_file() ? take_tile(true) : allocate_tile();
        if (!tile)
            return note_tile_failure();
        lend_tile(*tile, entry);
    }
    entry.tile->stamp = tile_use_stamp++;
    return entry.tile;
}

static TileEntry* checked_entry(const TiledBuffer& buffer, int column, int row)
{
    if (tile_in_plane(buffer, column, row))
        return &tile_entry(buffer, column, row);
    debug_message("Tiles: bad argument to load_tile");
    return nullptr;
}

Tile* load_missing_tile(const TiledBuffer& buffer, int column, int row, bool to_change)
{
    TileEntry* entry = checked_entry(buffer, column, row);
    Tile* tile = entry ? new_tile_for_entry(*entry) : nullptr;
    if (!tile)
        return nullptr;
    if (!entry->has_content) {
        // The memory last held another image.
        std::memset(tile->pixels, 0, tile_pixel_bytes);
    } else if (!read_tile_from_slot(entry->slot, tile->pixels)) {
        // The stored pixels may be readable next time, so they stay the ones that count.
        return_tile(*std::exchange(entry->tile, nullptr), RingEnd::head);
        return note_tile_failure();
    }
    if (to_change)
        tile->dirty = entry->has_content = true;
    return tile;
}

Tile* load_tile_to_fill(TiledBuffer& buffer, int column, int row)
{
    TileEntry* entry = checked_entry(buffer, column, row);
    Tile* tile = entry ? new_tile_for_entry(*entry) : nullptr;
    if (tile)
        tile->dirty = entry->has_content = true;
    return tile;
}

}  // namespace canvora
