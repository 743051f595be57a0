#include "foundation/basics/memory_room.h"
#include "picture/document/picture.h"
#include "picture/tiles/tile_pool.h"
#include "platform/files/files.h"
#include "picture/small_pool.h"

#include <csignal>
#include <filesystem>
#include <random>
#include <sys/resource.h>
#include <tuple>

using namespace canvora;

namespace {

struct TilePool : SmallPool {
    // A buffer of one row of tiles, each with content.
    static TiledBuffer painted(int tiles)
    {
        TiledBuffer buffer;
        EXPECT_TRUE(new_tiled_buffer(buffer, tiles * tile_side, 1));
        EXPECT_TRUE(write_tiled_row(buffer, 0, 0, std::vector<uint32_t>(tiles * tile_side, 1)));
        return buffer;
    }

    // The open file has no name, so it is reached through its descriptor.
    static std::filesystem::path swap_path()
    {
        for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
            std::error_code ignored;
            if (std::filesystem::read_symlink(entry, ignored).string().ends_with(".TMP (deleted)"))
                return entry.path();
        }
        return {};
    }
};

// The rule itself: a look at every tile.
const Tile* next_to_evict()
{
    const Tile* oldest = nullptr;
    for (const Tile& tile : all_tiles()) {
        const bool earlier = !oldest || std::tie(tile.stamp, tile.place) < std::tie(oldest->stamp, oldest->place);
        if (tile.entry && tile.pins == 0 && earlier)
            oldest = &tile;
    }
    return oldest;
}

TEST_F(TilePool, TakesTheTileUnusedForLongest)
{
    start_pool(300);
    std::mt19937 random(2);
    TiledBuffer image = painted(600), layer = painted(40);
    std::vector<TilePin> pins;
    for (int step = 0; step < 20'000; ++step) {
        const int column = random() % 600;
        if (random() % 500 == 0)
            clear_tiled_buffer(layer);
        if (random() % 100 == 0)
            write_oldest_dirty_tile();
        if (random() % 50 == 0)
            pins.emplace_back(load_tile_to_change(layer, random() % 40, 0));
        if (random() % 2000 == 0)
            pins.clear();
        if (tile_entry(image, column, 0).tile || count_free_tiles() > 0) {
            load_tile(image, column, 0);
            continue;
        }
        const Tile* expected = next_to_evict();
        ASSERT_EQ(load_tile(image, column, 0), expected) << "step " << step;
    }
}

TEST_F(TilePool, TakesFreeTilesFirstThenClearedOnes)
{
    TiledBuffer image = painted(8), layer = painted(4), more = painted(20);     // 12 tiles: the swap file is open
    for (int column : {0, 1, 2})
        load_tile(image, column, 0);
    load_tile(layer, 3, 0);
    load_tile(layer, 1, 0);
    const Tile* cleared[] = {tile_entry(layer, 3, 0).tile, tile_entry(layer, 1, 0).tile};
    clear_tiled_buffer(layer);
    Tile* dropped = tile_entry(image, 1, 0).tile;
    drop_tile_entry(tile_entry(image, 1, 0));

    const auto next = [&](int column) { return load_tile_to_change(more, column, 0); };
    EXPECT_EQ(next(0), dropped);
    EXPECT_EQ(next(1), cleared[0]);
    EXPECT_EQ(next(2), cleared[1]);
    EXPECT_EQ(load_tile(layer, 3, 0), &empty_tile);
}

TEST_F(TilePool, LeavesPinnedTilesChanged)
{
    TiledBuffer image = painted(20);
    Tile* tile = load_tile_to_change(image, 0, 0);
    {
        const TilePin pin(tile);
        flush_tiled_buffer(image);
        while (write_oldest_dirty_tile()) {
        }
        for (int column = 1; column < 20; ++column)
            load_tile(image, column, 0);
        tile->pixels[0] = 5;
    }
    for (int column = 1; column < 20; ++column)
        load_tile(image, column, 0);
    EXPECT_FALSE(tile_entry(image, 0, 0).tile);
    EXPECT_EQ(load_tile(image, 0, 0)->pixels[0], 5u);
}

TEST_F(TilePool, WithoutSwapFileNothingIsEvicted)
{
    disk_full = true;
    TiledBuffer image = painted(12), more;
    EXPECT_FALSE(new_tiled_buffer(more, 1, 1));
    EXPECT_FALSE(swap_file_is_open());
    EXPECT_EQ(swap_path(), "");
    EXPECT_EQ(release_tiles_for_bytes(1), 0);
    EXPECT_EQ(count_virtual_tiles(), 12);

    // Undo records make room, oldest first.
    static TiledBuffer records[2];
    records[0] = painted(0);
    std::swap(records[1], image);
    undo_dropper = [] {
        for (TiledBuffer& record : records) {
            if (record.table) {
                free_tiled_buffer(record);
                return true;
            }
        }
        return false;
    };
    EXPECT_TRUE(new_tiled_buffer(more, 1, 1));
    EXPECT_FALSE(records[1].table);
}

TEST_F(TilePool, OpensTheSwapFileForATileThatWasGivenBack)
{
    TiledBuffer image = painted(2);
    drop_tile_entry(tile_entry(image, 1, 0));
    const TiledBuffer others = painted(11);
    ASSERT_FALSE(swap_file_is_open());
    EXPECT_TRUE(write_tiled_row(image, 0, 0, std::vector<uint32_t>(240, 2)));
}

TEST_F(TilePool, SwapFileIsPrivateAndReusesItsLowestSlots)
{
    TiledBuffer image = painted(20);
    const std::filesystem::path path = swap_path();
    EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0600));
    EXPECT_EQ(std::filesystem::file_size(path), 21 * swap_slot_size);
    EXPECT_EQ(tile_entry(image, 19, 0).slot, 20u);

    free_swap_slot(7);
    free_swap_slot(3);
    EXPECT_EQ(take_swap_slot(), 3u);
    EXPECT_EQ(take_swap_slot(), 7u);
    EXPECT_EQ(take_swap_slot(), 21u);
    EXPECT_EQ(std::filesystem::file_size(path), 32 * swap_slot_size);

    // What is in memory outlives the file, and goes to the next one.
    const Tile* tile = load_tile(image, 0, 0);
    EXPECT_FALSE(tile->dirty);
    close_swap_file();
    EXPECT_FALSE(std::filesystem::exists(path));
    EXPECT_TRUE(tile->dirty);
}

TEST_F(TilePool, GivesTheDiskBackWhatAClosedPictureTook)
{
    TiledBuffer image = painted(20);
    TiledBuffer closed = painted(3000), later = painted(70);
    const std::filesystem::path path = swap_path();
    free_tiled_buffer(closed);
    EXPECT_FALSE(shrink_swap_file());                   // a later picture lies behind the gap
    EXPECT_EQ(std::filesystem::file_size(path), 3091 * swap_slot_size);

    free_tiled_buffer(later);
    while (shrink_swap_file()) {
    }
    EXPECT_EQ(std::filesystem::file_size(path), 21 * swap_slot_size);
    later = painted(100);
    EXPECT_EQ(tile_entry(later, 99, 0).slot, 120u);
    for (const TiledBuffer* buffer : {&image, &later}) {
        for (int column = 0; column < buffer->columns; ++column)
            EXPECT_EQ(load_tile(*buffer, column, 0)->pixels[0], 1u);
    }
}

TEST_F(TilePool, LimitOnFileSizesLooksLikeAFullDisk)
{
    rlimit old;
    getrlimit(RLIMIT_FSIZE, &old);
    const rlimit small = {30 * swap_slot_size, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    {
        TiledBuffer image = painted(20), more;
        EXPECT_FALSE(new_tiled_buffer(more, 20 * tile_side, 1));
        EXPECT_TRUE(new_tiled_buffer(more, 9 * tile_side, 1));
        EXPECT_EQ(std::filesystem::file_size(swap_path()), 30 * swap_slot_size);
    }
    setrlimit(RLIMIT_FSIZE, &old);
}

TEST_F(TilePool, GivesMemoryToOthers)
{
    start_pool(20);
    const int64_t free = mtb_free_mem();
    EXPECT_TRUE(make_room_for(free - 100'000));
    EXPECT_EQ(tiles_in_pool, 20);
    EXPECT_EQ(tile_bytes_available(), 15 * tile_bytes);

    TiledBuffer image = painted(10);
    EXPECT_FALSE(make_room_for(free + 10 * tile_bytes));
    EXPECT_TRUE(make_room_for(free + tile_bytes));
    EXPECT_GE(mtb_free_mem(), free + tile_bytes);
    EXPECT_EQ(tiles_in_pool, 17);

    EXPECT_EQ(release_tiles_for_bytes(100 * tile_bytes), 9 * tile_bytes);   // 8 stay
    pool_floor_one = true;
    EXPECT_EQ(release_tiles_for_bytes(100 * tile_bytes), 7 * tile_bytes);
    EXPECT_EQ(count_possible_free_tiles(), 19);
    std::vector<uint32_t> row(1200);
    read_tiled_row(image, 0, 0, row);
    EXPECT_EQ(row, std::vector<uint32_t>(1200, 1));
}

TEST_F(TilePool, KeepsTwoRowsOfTheCurrentPicture)
{
    start_pool(30);
    {
        const Owned<Picture> picture = new_picture(500, 600);      // 5 x 5 tiles
        current_picture = picture.get();
        EXPECT_EQ(tile_bytes_available(), 19 * tile_bytes);
        EXPECT_EQ(release_tiles_keeping_picture(*picture, 100 * tile_bytes), 19 * tile_bytes);
        EXPECT_EQ(tiles_in_pool, 11);

        // Somebody else takes almost everything.
        memory_budget.limit = memory_budget.used + reserve - 2 * tile_bytes;
        keep_memory_reserve();
        EXPECT_EQ(tiles_in_pool, 9);
        current_picture = nullptr;
    }
    EXPECT_EQ(count_free_tiles(), 9);
}

TEST_F(TilePool, SizesItselfByTheMemoryAtStart)
{
    const struct { int fit; bool half; bool starts; int limit; } cases[] = {
        {20,  false, true,  20},
        {20,  true,  true,  10},
        {12,  true,  true,  8},
        {10,  false, false, 10},    // the reserve leaves fewer than 8
        {5,   true,  false, 5},
        {200, true,  true,  100},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.fit);
        start_pool(8);
        while (tiles_in_pool > 0)
            dispose_tile(*take_tile(false));
        memory_budget.limit = c.fit * tile_bytes;
        EXPECT_EQ(init_tile_pool(c.half), c.starts);
        EXPECT_EQ(tile_pool_limit, c.limit);
    }
    use_half_memory_for_tiles(false);
    EXPECT_EQ(tile_pool_limit, 200);
}

}  // namespace
