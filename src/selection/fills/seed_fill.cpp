#include "selection/fills/seed_fill.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "picture/tiles/tiled_buffer.h"
#include "platform/base/time.h"

#include <cstring>

namespace canvora {

namespace {

constexpr int last_bit = tile_side - 1;
constexpr RowBits whole_row = (RowBits(1) << tile_side) - 1;

RowBits& bits_to_mark(MarkedRegion& region, int tile_column, int y)
{
    std::unique_ptr<TileBits>& tile = region.tiles[size_t(y / tile_side * region.columns + tile_column)];
    if (!tile)
        tile = std::make_unique<TileBits>();
    return (*tile)[size_t(y % tile_side)];
}

void find_bounds(MarkedRegion& region)
{
    region.bounds = {};
    for (size_t i = 0; i < region.tiles.size(); ++i) {
        if (!region.tiles[i])
            continue;
        RowBits any = 0;
        int top = tile_side, bottom = 0;
        for (int y = 0; y < tile_side; ++y) {
            if (const RowBits bits = (*region.tiles[i])[size_t(y)]) {
                any |= bits;
                top = std::min(top, y);
                bottom = y + 1;
            }
        }
        const int x0 = int(i) % region.columns * tile_side, y0 = int(i) / region.columns * tile_side;
        for_each_bit_run(any, [&](int first, int count) {
            mtb_union_rect(region.bounds, make_rect(y0 + top, x0 + first, y0 + bottom, x0 + first + count), region.bounds);
        });
    }
}

// `part` lies in one tile.
void test_pixels(MarkedRegion& passed, const Rect& part, const InsideTest& test)
{
    std::array<uint8_t, 128> inside = {};
    for (int y = part.top; y < part.bottom; ++y) {
        test(y, part.left, std::span(inside).subspan(size_t(part.left % tile_side), size_t(rect_width(part))));
        uint8_t packed[sizeof(RowBits)];
        for (size_t i = 0; i < sizeof packed; ++i) {
            uint64_t eight;
            std::memcpy(&eight, &inside[8 * i], 8);
            packed[i] = uint8_t(eight * 0x0102040810204080 >> 56);      // gathers the lowest bit of each byte
        }
        std::memcpy(&bits_to_mark(passed, part.left / tile_side, y), packed, sizeof packed);
    }
}

// Returns the runs of `open` that hold one of the seeds.
RowBits runs_with(RowBits seeds, RowBits open)
{
    if (open == whole_row)
        return open;
    RowBits runs = seeds | (((open + seeds) ^ open) & open);    // a carry runs to the right end
    for (int step = 1; step < tile_side; step *= 2) {
        runs |= runs >> step & open;
        open &= open >> step;
    }
    return runs;
}

RowBits left_neighbors(const MarkedRegion& region, int tile_column, int y)
{
    return (marked_bits(region, tile_column, y) << 1 | marked_bits(region, tile_column - 1, y) >> last_bit) & whole_row;
}

RowBits right_neighbors(const MarkedRegion& region, int tile_column, int y)
{
    return marked_bits(region, tile_column, y) >> 1 | (marked_bits(region, tile_column + 1, y) & 1) << last_bit;
}

}  // namespace

MarkedRegion::MarkedRegion(int height, int width)
    : columns((width + last_bit) / tile_side), rows((height + last_bit) / tile_side), tiles(size_t(columns * rows))
{
}

RowBits marked_bits(const MarkedRegion& region, int tile_column, int y)
{
    if (tile_column < 0 || tile_column >= region.columns || y < 0 || y >= region.rows * tile_side)
        return 0;
    const TileBits* tile = region.tiles[size_t(y / tile_side * region.columns + tile_column)].get();
    return tile ? (*tile)[size_t(y % tile_side)] : 0;
}

RowBits inner_bits(const MarkedRegion& region, int tile_column, int y)
{
    RowBits inner = whole_row;
    for (int row = y - 1; row <= y + 1; ++row) {
        inner &= marked_bits(region, tile_column, row) & left_neighbors(region, tile_column, row) &
                 right_neighbors(region, tile_column, row);
    }
    return inner;
}

RowBits column_bits(int tile_column, int left, int right)
{
    const auto before = [&](int x) { return (RowBits(1) << std::clamp(x - tile_column * tile_side, 0, tile_side)) - 1; };
    return before(right) & ~before(left);
}

bool seed_fill(MarkedRegion& region, Point seed, const Rect& limit, const InsideTest& test,
               const std::function<bool()>& stop)
{
    struct Seeds {
        RowBits bits;
        int tile_column, y;
    };
    std::vector<Seeds> pending;
    MarkedRegion open(region.rows * tile_side, region.columns * tile_side);     // passed, and not yet marked
    const auto reach = [&](RowBits bits, int tile_column, int y) {
        const int left = tile_column * tile_side, top = y - y % tile_side;
        if (!bits || y < limit.top || y >= limit.bottom || left >= limit.right || left + tile_side <= limit.left)
            return;
        if (!open.tiles[size_t(y / tile_side * open.columns + tile_column)]) {
            Rect part;
            mtb_intersect_rect(make_rect(top, left, top + tile_side, left + tile_side), limit, part);
            test_pixels(open, part, test);
        }
        if (bits & bits_to_mark(open, tile_column, y))
            pending.push_back({bits, tile_column, y});
    };

    if (mtb_point_in_rect(seed, limit))
        reach(RowBits(1) << seed.h % tile_side, seed.h / tile_side, seed.v);
    constexpr int steps_between_stops = 4096;
    for (int64_t step = 1; !pending.empty() && (step % steps_between_stops != 0 || !stop()); ++step) {
        const auto [bits, tile_column, y] = pending.back();
        pending.pop_back();
        RowBits& row = bits_to_mark(open, tile_column, y);
        if (!(bits & row))
            continue;
        const RowBits runs = runs_with(bits & row, row);
        row &= ~runs;
        bits_to_mark(region, tile_column, y) |= runs;
        reach((runs & 1) << last_bit, tile_column - 1, y);
        reach(runs >> last_bit, tile_column + 1, y);
        reach(runs, tile_column, y - 1);
        reach(runs, tile_column, y + 1);
    }
    find_bounds(region);
    return pending.empty();
}

void seed_fill_region(MarkedRegion& region, Point seed, const Rect& limit, const InsideTest& test)
{
    constexpr int16_t searching_dialog = 43;
    constexpr uint32_t patience = 120;      // ticks
    const uint32_t start = mtb_tick_count();
    const PortScope port(mtb_get_port());
    Dialog* dialog = nullptr;
    user_abort = false;
    seed_fill(region, seed, limit, test, [&] {
        if (!dialog && mtb_tick_count() - start > patience && (dialog = open_dialog(searching_dialog))) {
            mtb_show_window(dialog);
            mtb_draw_dialog(dialog);
        }
        return user_cancelled();
    });
    if (dialog)
        mtb_dispose_dialog(dialog);
    user_abort = false;
}

void mark_passing_pixels(MarkedRegion& region, const Rect& limit, const InsideTest& test)
{
    visit_tiles(limit, [&](int, int, const Rect& part) { test_pixels(region, part, test); });
    find_bounds(region);
}

MarkedRegion dilate_region(const MarkedRegion& region, const Rect& limit)
{
    MarkedRegion grown(region.rows * tile_side, region.columns * tile_side);
    Rect area = region.bounds;
    mtb_inset_rect(area, -1, -1);
    mtb_intersect_rect(area, limit, area);
    visit_tiles(area, [&](int tile_column, int, const Rect& part) {
        const RowBits allowed = column_bits(tile_column, part.left, part.right);
        for (int y = part.top; y < part.bottom; ++y) {
            RowBits bits = marked_bits(region, tile_column, y);
            if (bits != whole_row) {
                bits |= left_neighbors(region, tile_column, y) | right_neighbors(region, tile_column, y) |
                        marked_bits(region, tile_column, y - 1) | marked_bits(region, tile_column, y + 1);
            }
            if (bits & allowed)
                bits_to_mark(grown, tile_column, y) = bits & allowed;
        }
    });
    find_bounds(grown);
    return grown;
}

}  // namespace canvora
