/*
 * Copies runs of pixels between flat spans and tiled buffers, along a row or down a column,
 * cutting each run where it crosses a tile edge. Row functions pass whole pieces to a lambda,
 * column functions single pixels. Reads first reserve tiles for the whole run, then load them one
 * after the other; a tile without content reads as zeros. Writes report false when a tile could
 * not be had. The alpha variants move one byte between the top of a 32-bit pixel and an 8-bit
 * plane, whose tiles are 480 pixels across instead of 120.
 */
#include "picture/tiles/tiled_buffer.h"

#include "platform/base/cpu.h"

#include <algorithm>

namespace canvora {

constexpr uint32_t color_bits = 0x00FFFFFF;
constexpr int alpha_shift = 24;

// Makes room for the missing ones of `count` tiles at once, so that their reads follow each
// other on the disk. `step` leads from one entry to the next.
static void reserve_for_tiles(const TileEntry* first, int count, int step)
{
    // Entries without content don't count: reading them needs no tile, as the shared zeros stand
    // in.
    int missing = 0;
    for (int i = 0; i < count; ++i)
        missing += first[i * step].has_content && !first[i * step].tile;
    // A single read has no other to follow, so grouping gains nothing.
    if (missing < 2)
        return;
    // The tiles of the run that are already loaded must not be evicted.
    for (int i = 0; i < count; ++i) {
        // The fresh stamp also voids a place in an eviction batch chosen earlier, because take()
        // compares stamps.
        if (const Tile* tile = first[i * step].tile)
            tile->stamp = tile_use_stamp++;
    }
    // This evicts, and saves changed tiles, before the first read; the loads then find free tiles
    // and no swap write falls between them. The count is capped there, so the rest of a very long
    // run loads without a reservation.
    reserve_tiles_for_run(missing);
}

template <typename Pixel>
static void reserve_for_row(const TiledBuffer& plane, int row, int column, size_t count)
{
    constexpr int width = tile_width_of<Pixel>;
    // For 32-bit pixels, column 100 and count 300 give tiles 0 to 399 / 120 = 3, so four entries.
    // An empty run never makes last exceed first, so nothing is reserved.
    const int first = column / width, last = int(column + count - 1) / width;
    if (first < last)
        reserve_for_tiles(&tile_entry(plane, first, row / tile_side), last - first + 1, 1);
}

// Takes the column as a tile index, already divided by the tile width of the plane's pixel type.
// Entries lie row by row, so the tile below is plane.columns entries further on.
static void reserve_for_column(const TiledBuffer& plane, int row, int tile_column, size_t count)
{
    const int first = row / tile_side, last = int(row + count - 1) / tile_side;
    if (first < last)
        reserve_for_tiles(&tile_entry(plane, tile_column, first), last - first + 1, plane.columns);
}

// As visit_row and change_row, but down a column: visit(pixel, index) for each pixel.
template <typename Pixel, typename Visit>
static void visit_column(const TiledBuffer& plane, int row, int column, int count, Visit&& visit)
{
    constexpr int width = tile_width_of<Pixel>;
    for (int index = 0; index < count;) {
        // Loaded anew for each tile crossed, as the pointer is good only until the next load. From
        // row 110, 20 pixels take rows 110 to 119 here and 0 to 9 of the tile below.
        const Tile* tile = load_tile(plane, column / width, (row + index) / tile_side);
        const auto* pixels = reinterpret_cast<const Pixel*>((tile ? tile : &empty_tile)->pixels) + column % width;
        for (int y = (row + index) % tile_side; y < tile_side && index < count; ++y)
            visit(pixels[y * width], index++);
    }
}

// Returns false if any tile could not be loaded. The pixels of that tile are skipped without a
// visit, but the rest of the run is still written.
template <typename Pixel, typename Visit>
static bool change_column(TiledBuffer& plane, int row, int column, int count, Visit&& visit)
{
    constexpr int width = tile_width_of<Pixel>;
    bool complete = true;
    for (int index = 0; index < count;) {
        // Computed before loading, so that a failed tile can be stepped over whole: row 110 with
        // 20 pixels left gives y = 110 and an end 10 further on.
        const int y = (row + index) % tile_side, end = index + std::min(tile_side - y, count - index);
        Tile* tile = load_tile_to_change(plane, column / width, (row + index) / tile_side);
        if (!tile) {
            complete = false;
            index = end;
            continue;
        }
        for (Pixel* pixel = reinterpret_cast<Pixel*>(tile->pixels) + y * width + column % width; index < end;
             pixel += width)
            visit(*pixel, index++);
    }
    return complete;
}

// After a short run the next row would be wanted before it has come, so the eighth is asked for.
static void fetch_rows_below(const uint32_t* pixels, int count, size_t whole_run)
{
    // The length of the whole run decides, not that of the piece, which is never wider than a
    // tile.
    const uint32_t* above = whole_run > 4 * tile_side ? pixels : pixels + 7 * tile_side;
    fetch_next_row(above, count);
    // A piece may begin inside a cache line, so its last pixel can lie on one line more than its
    // length suggests: 16 pixels from column 8 touch two.
    fetch_next_row(above + count - 1, 1);
}

// Here and below not memcpy: knowing that the piece is short, the compiler makes a slow string instruction of that.
void read_tiled_row(const TiledBuffer& plane, int row, int column, std::span<uint32_t> out)
{
    // May evict, as may the loads after it, so `out` must not point into an unpinned tile.
    reserve_for_row<uint32_t>(plane, row, column, out.size());
    visit_row(plane, row, column, int(out.size()), [&](const uint32_t* pixels, int index, int count) {
        fetch_rows_below(pixels, count, out.size());
        std::copy_n(pixels, count, &out[index]);
    });
}

void read_tiled_column(const TiledBuffer& plane, int row, int column, std::span<uint32_t> out)
{
    reserve_for_column(plane, row, column / tile_side, out.size());
    visit_column<uint32_t>(plane, row, column, int(out.size()), [&](uint32_t pixel, int index) { out[index] = pixel; });
}

bool write_tiled_row(TiledBuffer& plane, int row, int column, std::span<const uint32_t> pixels)
{
    return change_row(plane, row, column, int(pixels.size()), [&](uint32_t* stored, int index, int count) {
        fetch_rows_below(stored, count, pixels.size());
        std::copy_n(&pixels[index], count, stored);
    });
}

bool write_tiled_column(TiledBuffer& plane, int row, int column, std::span<const uint32_t> pixels)
{
    return change_column<uint32_t>(plane, row, column, int(pixels.size()),
                                   [&](uint32_t& stored, int index) { stored = pixels[index]; });
}

CANVORA_WIDE_LOOPS static void copy_colors(const uint32_t* __restrict colors, int count, uint32_t* __restrict stored)
{
    // Alpha stays as stored: 0x80112233 with the color 0xFF445566 becomes 0x80445566. The two
    // ranges must not overlap, as __restrict promises.
    for (int i = 0; i < count; ++i)
        stored[i] = (stored[i] & ~color_bits) | (colors[i] & color_bits);
}

bool write_tiled_row_keep_alpha(TiledBuffer& plane, int row, int column, std::span<const uint32_t> pixels)
{
    return change_row(plane, row, column, int(pixels.size()), [&](uint32_t* stored, int index, int count) {
        fetch_rows_below(stored, count, pixels.size());
        copy_colors(&pixels[index], count, stored);
    });
}

void read_plane_row(const TiledBuffer& plane, int row, int column, std::span<uint8_t> out)
{
    reserve_for_row<uint8_t>(plane, row, column, out.size());
    visit_row<uint8_t>(plane, row, column, int(out.size()), [&](const uint8_t* bytes, int index, int count) {
        std::copy_n(bytes, count, &out[index]);
    });
}

bool write_plane_row(TiledBuffer& plane, int row, int column, std::span<const uint8_t> bytes)
{
    return change_row<uint8_t>(plane, row, column, int(bytes.size()), [&](uint8_t* stored, int index, int count) {
        std::copy_n(&bytes[index], count, stored);
    });
}

// The color that stays beside a byte of the plane: none where the plane was never written.
static uint32_t kept_colors(const TiledBuffer& plane, int row, int column)
{
    // The answer holds for a whole tile, not for the single byte.
    return tile_entry(plane, column / tile_row_bytes, row / tile_side).has_content ? color_bits : 0;
}

void read_plane_row_to_alpha(const TiledBuffer& plane, int row, int column, std::span<uint32_t> pixels)
{
    reserve_for_row<uint8_t>(plane, row, column, pixels.size());
    visit_row<uint8_t>(plane, row, column, int(pixels.size()), [&](const uint8_t* bytes, int index, int count) {
        // One lookup serves the piece because all of it lies in one tile. With content, 0xFF102030
        // and byte 0x40 give 0x40102030; without, mask and byte are both 0 and the pixel becomes
        // 0.
        const uint32_t kept = kept_colors(plane, row, column + index);
        uint32_t* out = &pixels[index];
        for (int i = 0; i < count; ++i)
            out[i] = (out[i] & kept) | uint32_t(bytes[i]) << alpha_shift;
    });
}

void read_plane_column_to_alpha(const TiledBuffer& plane, int row, int column, std::span<uint32_t> pixels)
{
    // Divides by 480, not 120: column 500 is in tile 1 of an 8-bit plane, but would be in tile 4
    // of a 32-bit one.
    reserve_for_column(plane, row, column / tile_row_bytes, pixels.size());
    visit_column<uint8_t>(plane, row, column, int(pixels.size()), [&](uint8_t byte, int index) {
        // Looked up for each pixel, since the run may pass from a tile with content to one
        // without. If a tile with content fails to load, alpha becomes 0 but the colors stay.
        pixels[index] = (pixels[index] & kept_colors(plane, row + index, column)) | uint32_t(byte) << alpha_shift;
    });
}

bool write_plane_row_from_alpha(TiledBuffer& plane, int row, int column, std::span<const uint32_t> pixels)
{
    return change_row<uint8_t>(plane, row, column, int(pixels.size()), [&](uint8_t* stored, int index, int count) {
        const uint32_t* in = &pixels[index];
        // Only the top byte is stored, so 0x40102030 leaves 0x40 and its colors are dropped.
        for (int i = 0; i < count; ++i)
            stored[i] = uint8_t(in[i] >> alpha_shift);
    });
}

bool write_plane_column_from_alpha(TiledBuffer& plane, int row, int column, std::span<const uint32_t> pixels)
{
    return change_column<uint8_t>(plane, row, column, int(pixels.size()), [&](uint8_t& stored, int index) {
        stored = uint8_t(pixels[index] >> alpha_shift);
    });
}

}  // namespace canvora
