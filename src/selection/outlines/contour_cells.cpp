#include "selection/outlines/contour_cells.h"

#include "foundation/dialogs/messages.h"
#include "picture/tiles/tiled_buffer.h"
#include "platform/base/cpu.h"
#include "platform/files/resources.h"

#include <cstdlib>
#include <cstring>

namespace canvora {

namespace {

constexpr int16_t tracing_title = 295;
constexpr int level = 128;

const uint32_t* pixels_to_read(const TiledBuffer& image, int column, int row)
{
    const Tile* tile = load_tile(image, column, row);
    return (tile ? tile : &empty_tile)->pixels;
}

const uint32_t* corner_of(const uint32_t* tile, const Rect& part)
{
    return tile + part.top % tile_side * tile_side + part.left % tile_side;
}

CANVORA_WIDE_LOOPS void copy_top_bytes(const uint32_t* __restrict pixels, int width, int height,
                                       uint8_t* __restrict bytes, int stride)
{
    for (int y = 0; y < height; ++y, pixels += tile_side, bytes += stride) {
        for (int x = 0; x < width; ++x)
            bytes[x] = uint8_t(pixels[x] >> 24);
    }
}

// The cell whose bottom right corner is the center of pixel (x, y). `above` and `below` point to
// its left corners.
void emit_marquee_cell(int x, int y, const uint8_t* above, const uint8_t* below, const ContourVisitor& emit)
{
    const int top_left = above[0], top_right = above[1], bottom_left = below[0], bottom_right = below[1];
    const auto crossing = [&](int dx, int dy, int from, int to, bool upright) {
        const int64_t along = from == to ? 0 : (level - from) * fixed_one / (to - from);
        const int64_t h = int64_t(x + dx) * fixed_one - 0x8000, v = int64_t(y + dy) * fixed_one - 0x8000;
        return ContourPoint{{Fixed(upright ? h : h + along), Fixed(upright ? v + along : v)},
                            (uint32_t(y + dy) * 32769 + uint32_t(x + dx)) * 2 + upright};
    };
    const ContourPoint top = crossing(0, 0, top_left, top_right, false), left = crossing(0, 0, top_left, bottom_left, true);
    const ContourPoint right = crossing(1, 0, top_right, bottom_right, true);
    const ContourPoint bottom = crossing(0, 1, bottom_left, bottom_right, false);
    const int inside = (top_left < level) * 8 + (top_right < level) * 4 + (bottom_left < level) * 2 + (bottom_right < level);
    const int falling = std::abs(top_left - bottom_right), rising = std::abs(top_right - bottom_left);
    switch (inside) {
    case 1: case 14: return emit(right, bottom);
    case 2: case 13: return emit(left, bottom);
    case 3: case 12: return right.at.y <= left.at.y ? emit(right, left) : emit(left, right);
    case 4: case 11: return emit(top, right);
    case 5: case 10: return emit(top, bottom);
    case 7: case 8: return emit(top, left);
    case 6: case 9:         // a saddle: the diagonal whose corners are more alike stays joined
        if (inside == 6 ? falling < rising : falling <= rising) {
            emit(top, right);
            emit(left, bottom);
        } else {
            emit(top, left);
            emit(right, bottom);
        }
    }
}

// The cells between two rows of bytes, which begin one pixel left of `left`. A byte's sign bit
// tells the side that it is on, so eight cells are passed over at once.
void trace_row(const uint8_t* above, const uint8_t* below, int cells, int left, int y, const ContourVisitor& emit)
{
    const auto eight = [](const uint8_t* bytes) {
        uint64_t word;
        std::memcpy(&word, bytes, sizeof word);
        return word;
    };
    for (int first = 0; first < cells; first += 8) {
        const uint64_t corner = eight(above + first);
        const uint64_t differ = (corner ^ eight(above + first + 1)) | (corner ^ eight(below + first)) |
                                (corner ^ eight(below + first + 1));
        if (!(differ & 0x8080808080808080))
            continue;
        for (int i = first; i < first + 8; ++i) {
            if (((above[i] ^ above[i + 1]) | (above[i] ^ below[i]) | (above[i] ^ below[i + 1])) & level)
                emit_marquee_cell(left + i, y, above + i, below + i, emit);
        }
    }
}

}  // namespace

bool trace_mask_outline(const TiledBuffer& image, const Rect& rect, bool show_progress, const ContourVisitor& emit)
{
    if (mtb_empty_rect(rect))
        return true;
    // The top bytes of one row of tiles, below the last row of the one before, with 255 at both sides.
    const int cells = rect_width(rect) + 1, stride = cells + 16;
    std::vector<uint8_t> band(size_t(stride) * (tile_side + 1), 255);
    const auto row = [&](int index) { return &band[size_t(index) * stride]; };
    if (show_progress)
        begin_progress_ex(mtb_get_indexed_string(general_strings, tracing_title), true);
    bool stopped = false;
    for (int top = rect.top, rows; top < rect.bottom && !stopped; top += rows) {
        rows = std::min(tile_side - top % tile_side, rect.bottom - top);
        visit_tiles(make_rect(top, rect.left, top + rows, rect.right), [&](int column, int tile_row, const Rect& part) {
            copy_top_bytes(corner_of(pixels_to_read(image, column, tile_row), part), rect_width(part), rows,
                           row(1) + 1 + part.left - rect.left, stride);
        });
        for (int i = 0; i < rows; ++i)
            trace_row(row(i), row(i + 1), cells, rect.left, top + i, emit);
        std::memcpy(row(0), row(rows), stride);
        stopped = show_progress && update_progress(int(int64_t(top - rect.top) * 0xFFFF / rect_height(rect)));
    }
    if (show_progress)
        end_progress();
    std::memset(row(1), 255, stride);
    if (!stopped)
        trace_row(row(0), row(1), cells, rect.left, rect.bottom, emit);
    return !stopped;
}

CANVORA_WIDE_LOOPS static bool all_unselected(const uint32_t* pixels, int width, int height)
{
    for (int y = 0; y < height; ++y, pixels += tile_side) {
        uint32_t all = 0xFF000000;
        for (int x = 0; x < width; ++x)
            all &= pixels[x];
        if (all != 0xFF000000)
            return false;
    }
    return true;
}

bool nothing_selected_in_tile(const uint32_t* pixels, const Rect& part)
{
    return all_unselected(corner_of(pixels, part), rect_width(part), rect_height(part));
}

Rect find_selection_bounds(const TiledBuffer& image, const Rect& rect)
{
    Rect bounds;
    visit_tiles(rect, [&](int column, int row, Rect part) {
        const uint32_t* tile = pixels_to_read(image, column, row);
        if (nothing_selected_in_tile(tile, part))
            return;
        const auto is_clear = [&](int top, int left, int bottom, int right) {
            return nothing_selected_in_tile(tile, make_rect(top, left, bottom, right));
        };
        while (is_clear(part.top, part.left, part.top + 1, part.right))
            ++part.top;
        while (is_clear(part.bottom - 1, part.left, part.bottom, part.right))
            --part.bottom;
        while (is_clear(part.top, part.left, part.bottom, part.left + 1))
            ++part.left;
        while (is_clear(part.top, part.right - 1, part.bottom, part.right))
            --part.right;
        mtb_union_rect(bounds, part, bounds);
    });
    return bounds;
}

}  // namespace canvora
