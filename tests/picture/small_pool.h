#pragma once
#include "foundation/dialogs/messages.h"
#include "picture/tiles/swap_file.h"
#include "picture/tiles/tile_ring.h"
#include "platform/base/does_nothing.h"
#include "platform/base/memory.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

// A tile pool that fills up quickly, and a swap file that fails on demand.
struct SmallPool : testing::Test {
    static inline int failing_writes = 0, failing_reads = 0;    // in 100
    static inline bool disk_full = false;
    static constexpr int64_t reserve = 200'000;

    static void start_pool(int tiles)
    {
        while (canvora::tiles_in_pool > 0)
            canvora::dispose_tile(*canvora::take_tile(false));
        canvora::close_swap_file();
        canvora::memory_budget = {tiles * canvora::tile_bytes + reserve, 0};
        ASSERT_TRUE(canvora::init_tile_pool(false));
        ASSERT_EQ(canvora::tiles_in_pool, std::min(tiles, 30));
    }

    void SetUp() override
    {
        failing_writes = failing_reads = 0;
        disk_full = false;
        canvora::swap_file_calls = {
            [](int file, const void* bytes, size_t count, off_t offset) {
                errno = EIO;
                return std::rand() % 100 < failing_writes ? -1 : pwrite(file, bytes, count, offset);
            },
            [](int file, void* bytes, size_t count, off_t offset) {
                errno = EIO;
                return std::rand() % 100 < failing_reads ? -1 : pread(file, bytes, count, offset);
            },
            [](int file, off_t offset, off_t count) {
                return disk_full ? ENOSPC : posix_fallocate(file, offset, count);
            },
        };
        start_pool(12);
    }

    void TearDown() override
    {
        canvora::undo_dropper = canvora::does_nothing;
        canvora::disk_error_pending = canvora::undo_error_pending = canvora::user_abort = false;
        canvora::pool_floor_one = false;
    }
};
