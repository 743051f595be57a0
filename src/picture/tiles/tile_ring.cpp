#include "picture/tiles/tile_ring.h"

#include "foundation/dialogs/messages.h"
#include "picture/tiles/swap_file.h"
#include "picture/tiles/tiled_buffer.h"
#include "platform/base/memory.h"

#include <algorithm>
#include <cassert>
#include <deque>
#include <new>
#include <sys/mman.h>
#include <tuple>

#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#else
#define ASAN_POISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#define ASAN_UNPOISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#endif

namespace canvora {

int tiles_in_pool = 0;
int64_t tile_use_stamp = 2;     // 1 marks cleared tiles

// Headers and pixels lie apart, so that choosing among tiles, or reserving thousands of them
// for an undo record, touches no pixel memory.
static Tile* headers = nullptr;
static uint32_t* pixel_blocks = nullptr;
static int capacity = 0;
static int first_unused = 0;                // headers from here on were never used
static std::vector<Tile*> disposed_tiles;

// In the order of the ring. Never destroyed: a buffer may live until the very end.
static std::deque<Tile*>& free_tiles = *new std::deque<Tile*>;
static int64_t ring_tail = 0;               // place of the last tile

constexpr size_t page_bytes = 4096;
constexpr size_t round_to_page(size_t bytes) { return (bytes + page_bytes - 1) / page_bytes * page_bytes; }
static size_t header_bytes(int tiles) { return round_to_page(tiles * sizeof(Tile)); }
static size_t block_bytes(int tiles) { return round_to_page(size_t(tiles) * tile_pixel_bytes); }

int reserve_tile_memory(int tiles)
{
    if (headers) {
        ASAN_UNPOISON_MEMORY_REGION(pixel_blocks, block_bytes(first_unused));
        munmap(headers, header_bytes(capacity) + block_bytes(capacity));
    }
    headers = nullptr;
    free_tiles.clear();
    disposed_tiles.clear();
    forget_eviction_order();
    first_unused = 0;

    // The system may allow less than it has; then the pool is smaller.
    for (capacity = tiles; capacity > 0; capacity /= 2) {
        void* memory = mmap(nullptr, header_bytes(capacity) + block_bytes(capacity), PROT_READ | PROT_WRITE,
                            MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (memory != MAP_FAILED) {
            headers = static_cast<Tile*>(memory);
            pixel_blocks = reinterpret_cast<uint32_t*>(static_cast<char*>(memory) + header_bytes(capacity));
            // A tile spans 14 ordinary pages, and the first use of each costs more than filling it.
            madvise(pixel_blocks, block_bytes(capacity), MADV_HUGEPAGE);
            break;
        }
    }
    return capacity;
}

TileRange all_tiles() { return {headers, headers + first_unused}; }

Tile* allocate_tile()
{
    Tile* tile;
    if (!disposed_tiles.empty()) {
        tile = disposed_tiles.back();
        disposed_tiles.pop_back();
    } else if (first_unused < capacity) {
        tile = new (headers + first_unused++) Tile;
    } else {
        return nullptr;
    }
    tile->pixels = pixel_blocks + (tile - headers) * tile_pixels;
    ++tiles_in_pool;
    memory_budget.used += tile_bytes;
    return tile;
}

void dispose_tile(Tile& tile)
{
    // Blocks begin and end inside pages. Such a page goes with the last of the two tiles on it.
    const int index = int(&tile - headers);
    const auto in_pool = [](int i) { return i >= 0 && i < first_unused && headers[i].pixels; };
    const size_t begin = size_t(index) * tile_pixel_bytes, end = begin + tile_pixel_bytes;
    const size_t first_page = in_pool(index - 1) ? round_to_page(begin) : begin / page_bytes * page_bytes;
    const size_t last_page = in_pool(index + 1) ? end / page_bytes * page_bytes : round_to_page(end);
    ASAN_UNPOISON_MEMORY_REGION(tile.pixels, tile_pixel_bytes);
    madvise(reinterpret_cast<char*>(pixel_blocks) + first_page, last_page - first_page, MADV_DONTNEED);

    tile = {};
    disposed_tiles.push_back(&tile);
    --tiles_in_pool;
    memory_budget.used -= tile_bytes;
}

void return_tile(Tile& tile, RingEnd end)
{
    assert(tile.pins == 0);
    tile = {.pixels = tile.pixels};
    if (end == RingEnd::head)
        free_tiles.push_front(&tile);
    else
        free_tiles.push_back(&tile);
    ASAN_POISON_MEMORY_REGION(tile.pixels, tile_pixel_bytes);
}

void lend_tile(Tile& tile, TileEntry& entry)
{
    tile.entry = &entry;
    tile.stamp = tile_use_stamp++;
    tile.place = ++ring_tail;
    entry.tile = &tile;
}

// Finding the tile with the smallest stamp takes a look at every header. So that look
// finds many at once: `next` holds the first tiles to take, the very next one last. Stamps
// only grow, which makes a tile leave its place in the batch but never enter one; the
// exception, clearing, discards the batch.
struct EvictionOrder {
    struct Candidate {
        int64_t stamp, place;
        Tile* tile;
    };
    std::vector<Candidate> next;
    bool only_dirty;

    void find_next();
    Tile* take();
};
static EvictionOrder eviction_order{{}, false};
static EvictionOrder write_order{{}, true};

void forget_eviction_order()
{
    eviction_order.next.clear();
    write_order.next.clear();
}

void EvictionOrder::find_next()
{
    size_t pinned = 0;
    next.clear();
    for (Tile& tile : all_tiles()) {
        if (tile.entry && (tile.dirty || !only_dirty)) {
            next.push_back({tile.stamp, tile.place, &tile});
            pinned += tile.pins > 0;
        }
    }
    const auto later = [](const Candidate& a, const Candidate& b) {
        return std::tie(a.stamp, a.place) > std::tie(b.stamp, b.place);
    };
    // An eighth of the pool: the cost for each tile taken is the same in every pool.
    const size_t count = std::min(next.size(), pinned + std::max<size_t>(64, next.size() / 8));
    std::nth_element(next.begin(), next.end() - count, next.end(), later);
    next.erase(next.begin(), next.end() - count);
    std::sort(next.begin(), next.end(), later);
}

Tile* EvictionOrder::take()
{
    for (const bool fresh : {false, true}) {
        if (fresh)
            find_next();
        for (size_t i = next.size(); i-- > 0;) {
            const Candidate candidate = next[i];
            Tile* tile = candidate.tile;
            const bool same = tile->entry && tile->stamp == candidate.stamp && (tile->dirty || !only_dirty);
            if (same && tile->pins > 0)
                continue;
            next.erase(next.begin() + i);
            if (same)
                return tile;
        }
    }
    return nullptr;
}

bool save_tile(Tile& tile)
{
    uint32_t& slot = tile.entry->slot;
    if (slot == 0)
        slot = take_swap_slot();
    if (slot == 0 || !write_tile_to_slot(slot, tile.pixels)) {
        tile.stamp = tile_use_stamp++;
        return false;
    }
    tile.dirty = false;
    return true;
}

static void evict_tile(Tile& tile)
{
    tile.entry->tile = nullptr;
    tile = {.pixels = tile.pixels};
}

static Tile* oldest_clean_tile()
{
    Tile* oldest = nullptr;
    for (Tile& tile : all_tiles()) {
        if (tile.entry && !tile.dirty && tile.pins == 0 && (!oldest || tile.stamp < oldest->stamp))
            oldest = &tile;
    }
    return oldest;
}

// Only a part of the disk may be failing. Returns a tile that could be saved, or null.
static Tile* save_other_tile()
{
    constexpr int attempts = 16;
    for (int i = 0; i < attempts; ++i) {
        Tile* tile = eviction_order.take();
        if (!tile || save_tile(*tile))
            return tile;
    }
    return nullptr;
}

static Tile* find_tile(bool allow_new)
{
    if (!free_tiles.empty()) {
        Tile* tile = free_tiles.front();
        free_tiles.pop_front();
        return tile;
    }
    if (allow_new && tiles_in_pool < tile_pool_limit && mtb_free_mem() > free_memory_reserve) {
        if (Tile* tile = allocate_tile())
            return tile;
    }
    if (!swap_file_is_open())
        return nullptr;
    Tile* tile = eviction_order.take();
    if (!tile)
        return nullptr;
    if (tile->dirty && !save_tile(*tile)) {
        // Its pixels exist only here. Rather than lose them, take a tile that has a copy, or
        // let the pool outgrow its limit until the disk works again.
        tile = oldest_clean_tile();
        if (Tile* added = !tile && allow_new ? allocate_tile() : nullptr)
            return added;
        if (!tile)
            tile = save_other_tile();
        if (!tile)
            return nullptr;
    }
    evict_tile(*tile);
    return tile;
}

Tile* take_tile(bool allow_new)
{
    Tile* tile = find_tile(allow_new);
    if (tile)
        ASAN_UNPOISON_MEMORY_REGION(tile->pixels, tile_pixel_bytes);
    return tile;
}

bool write_oldest_dirty_tile()
{
    // A tile can't change without being used.
    static int64_t all_clean_at = 0;
    if (!swap_file_is_open() || tile_use_stamp == all_clean_at)
        return false;
    Tile* tile = write_order.take();
    if (!tile)
        all_clean_at = tile_use_stamp;
    if (!tile || !save_tile(*tile))
        return false;
    tile->place = ++ring_tail;
    return true;
}

int count_free_tiles() { return int(free_tiles.size()); }

void reserve_tiles_for_run(int count)
{
    count = std::min({count, tiles_in_pool - 8, 273});
    if (count < 2)
        return;
    std::vector<Tile*> taken;
    while (int(taken.size()) < count) {
        Tile* tile = take_tile(true);
        if (!tile)
            break;
        taken.push_back(tile);
    }
    for (Tile* tile : taken)
        return_tile(*tile, RingEnd::tail);
}

}  // namespace canvora
