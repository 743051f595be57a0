#include "bench.h"

#include "picture/tiles/swap_file.h"
#include "picture/tiles/tile_ring.h"
#include "picture/tiles/tiled_buffer.h"
#include "platform/base/memory.h"

#include <vector>

// Image memory: rows of a picture that is all there, and tiles that are not.

namespace canvora::bench {

static constexpr int side = 8000;
static TiledBuffer image;
static std::vector<uint32_t> row;

static bool start_pool(int tiles)
{
    memory_budget = {tiles * tile_bytes + 500'000, 0};
    return init_tile_pool(false);
}

static void end_pool()
{
    free_tiled_buffer(image);
    row = {};
    while (tiles_in_pool > 0)
        dispose_tile(*take_tile(false));
    close_swap_file();
}

static double write_rows()
{
    const double seconds = seconds_of([] {
        for (int y = 0; y < side; ++y)
            write_tiled_row(image, y, 0, row);
    });
    return side * side / seconds / 1e6;
}

static double read_rows()
{
    const double seconds = seconds_of([] {
        for (int y = 0; y < side; ++y)
            read_tiled_row(image, y, 0, row);
    });
    return side * side / seconds / 1e6;
}

static bool make_image()
{
    row.assign(side, 0x123456);
    return start_pool(5000) && new_tiled_buffer(image, side, side) && write_rows() > 0;
}

// Every second tile of the picture finds a place in the pool, so each load reads one from the disk.
static constexpr int resident = 1000;

static bool make_paged_image()
{
    row.assign(2 * resident * tile_side, 0x123456);
    return start_pool(resident) && new_tiled_buffer(image, 2 * resident * tile_side, 1) &&
           write_tiled_row(image, 0, 0, row);
}

static double load_missing_tiles()
{
    const double seconds = seconds_of([] {
        for (int column = 0; column < image.columns; ++column)
            load_tile(image, column, 0);
    });
    return seconds * 1e6 / image.columns;
}

// Only the choice of the tile to evict, among `tiles` of which some are used in between.
template <int tiles>
static double choose_tiles()
{
    static constexpr int count = 200'000;
    TileTable table(2 * tiles);
    size_t next = 0;
    const auto lend_next = [&] {
        while (table.entries[next].tile)
            next = (next + 1) % table.entries.size();
        lend_tile(*take_tile(true), table.entries[next]);
    };
    for (int i = 0; i < tiles; ++i)
        lend_next();
    const double seconds = seconds_of([&] {
        for (int i = 0; i < count; ++i) {
            lend_next();
            if (const Tile* used = table.entries[i * size_t(7919) % table.entries.size()].tile)
                used->stamp = tile_use_stamp++;
        }
    });
    return seconds * 1e9 / count;
}

template <int tiles>
static bool fill_pool() { return start_pool(tiles) && grow_swap_file(1); }

std::span<const Workload> tile_workloads()
{
    static constexpr Workload rows[] = {
        {"tiles.read", "Mpx/s", read_rows, make_image, end_pool},
        {"tiles.write", "Mpx/s", write_rows, make_image, end_pool},
        {"tiles.miss", "us/tile", load_missing_tiles, make_paged_image, end_pool},
        {"tiles.miss.choice_of_100", "ns/tile", choose_tiles<100>, fill_pool<100>, end_pool},
        {"tiles.miss.choice_of_100000", "ns/tile", choose_tiles<100'000>, fill_pool<100'000>, end_pool},
    };
    return rows;
}

}  // namespace canvora::bench
