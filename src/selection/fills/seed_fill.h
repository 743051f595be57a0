#pragma once
#include "picture/tiles/tile_pool.h"
#include "platform/base/geometry.h"

#include <array>
#include <bit>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

// Finds the pixels that hang together with one pixel, side by side or above each other, and
// pass a test. A tile is tested when the flood first reaches it, and the flood moves a whole row
// of a tile at once, so a small region costs little in a large picture.

namespace canvora {

// One bit for each pixel in a row of a tile; bit 0 is the leftmost.
using RowBits = __uint128_t;
using TileBits = std::array<RowBits, tile_side>;

// The marked pixels of a picture.
struct MarkedRegion {
    MarkedRegion(int height, int width);

    int columns = 0, rows = 0;                      // tiles across and down
    std::vector<std::unique_ptr<TileBits>> tiles;   // row by row; null where nothing is marked
    Rect bounds;                                    // empty while nothing is marked
};

// Return the marks of picture row `y` in one column of tiles; none outside the picture.
RowBits marked_bits(const MarkedRegion& region, int tile_column, int y);
RowBits inner_bits(const MarkedRegion& region, int tile_column, int y);     // whose 8 neighbors are marked too
// Returns the bits of the picture columns from `left` to before `right`.
RowBits column_bits(int tile_column, int left, int right);

// Sets `inside` to 1 for each pixel that passes and to 0 for the others. The run lies in one tile.
using InsideTest = std::function<void(int y, int x, std::span<uint8_t> inside)>;

// `limit` must lie inside the picture. `stop` is asked now and then; when it returns true, the
// region is left as far as it was found and false is returned.
bool seed_fill(MarkedRegion& region, Point seed, const Rect& limit, const InsideTest& test,
               const std::function<bool()>& stop);
// The same for the user, who can stop it and is told to wait when it takes long.
void seed_fill_region(MarkedRegion& region, Point seed, const Rect& limit, const InsideTest& test);
// Marks all pixels of `limit` that pass, whether they hang together or not.
void mark_passing_pixels(MarkedRegion& region, const Rect& limit, const InsideTest& test);

// Returns the region grown by one pixel to each side, within `limit`.
MarkedRegion dilate_region(const MarkedRegion& region, const Rect& limit);

inline int lowest_bit(RowBits bits)
{
    return uint64_t(bits) ? std::countr_zero(uint64_t(bits)) : 64 + std::countr_zero(uint64_t(bits >> 64));
}

// Calls `visit(first, count)` for each run of set bits, from left to right.
template <typename Visit> void for_each_bit_run(RowBits bits, Visit&& visit)
{
    while (bits) {
        const int first = lowest_bit(bits), count = lowest_bit(~(bits >> first));
        visit(first, count);
        bits = bits >> (first + count) << (first + count);
    }
}

}  // namespace canvora
