#include "selection/wand/wand_selection.h"

#include "picture/document/picture.h"
#include "platform/base/cpu.h"

#include <algorithm>
#include <cstring>

namespace canvora {

namespace {

CANVORA_WIDE_LOOPS void test_cells(const uint32_t* __restrict pixels, uint8_t* __restrict inside, int count,
                                   const uint8_t* __restrict cells)
{
    uint32_t places[tile_side];         // computed for all pixels at once; only the look-up is not
    for (int i = 0; i < count; ++i)
        places[i] = uint32_t(cube_cell(pixels[i]));
    for (int i = 0; i < count; ++i)
        inside[i] = cells[places[i]] != 0;
}

CANVORA_WIDE_LOOPS void copy_top_bytes(const uint32_t* __restrict pixels, uint8_t* __restrict out, int count)
{
    for (int i = 0; i < count; ++i)
        out[i] = uint8_t(pixels[i] >> 24);
}

// The rows have one more value before and after them. Sets `edges` to 1 or 0.
CANVORA_WIDE_LOOPS void find_edges(const uint8_t* __restrict above, const uint8_t* __restrict row,
                                   const uint8_t* __restrict below, uint8_t* __restrict edges, int count)
{
    for (int i = 0; i < count; ++i) {
        const auto beside = [i](const uint8_t* values) { return std::max(values[i - 1], values[i + 1]); };
        const uint8_t least_selected = std::max(std::max(std::max(above[i], below[i]), beside(row)),
                                                std::max(beside(above), beside(below)));
        edges[i] = (least_selected == 255) & (row[i] != 255);
    }
}

void read_values(const FillTarget& target, int y, int x, std::span<uint8_t> out)
{
    if (target.plane)
        return read_plane_row(target.plane->plane, y, x, out);
    visit_row(target.picture->image, y, x, int(out.size()),
              [&](const uint32_t* pixels, int index, int count) { copy_top_bytes(pixels, out.data() + index, count); });
}

}  // namespace

InsideTest cube_test(const Picture& document, const SoftCube& cube)
{
    return [&](int y, int x, std::span<uint8_t> inside) {
        visit_row(document.image, y, x, int(inside.size()), [&](const uint32_t* pixels, int, int count) {
            test_cells(pixels, inside.data(), count, cube.cells.data());
        });
    };
}

bool apply_wand_to_region(UndoRecord* record_or_null, const FillTarget& target, const MarkedRegion& region,
                          const SoftCube& cube)
{
    const RowChange select = [&](int y, int x, std::span<uint32_t> pixels) {
        uint32_t colors[tile_side];
        if (cube.feathered)
            read_tiled_row(target.picture->image, y, x, {colors, pixels.size()});
        for_each_bit_run(marked_bits(region, x / tile_side, y) >> x % tile_side, [&](int first, int count) {
            for (int i = first; i < first + count; ++i)
                pixels[size_t(i)] &= 0xFFFFFF;
            for (int i = first; i < first + count && cube.feathered; ++i)
                pixels[size_t(i)] |= uint32_t(sample_soft_cube(cube, colors[i])) << 24;
        });
    };
    bool complete = true;
    visit_tiles(region.bounds, [&](int column, int row, const Rect& part) {
        if (region.tiles[size_t(row * region.columns + column)])
            complete = complete && change_tile_part(record_or_null, target, part, select);
    });
    return complete;
}

bool antialias_wand_edge(UndoRecord* record_or_null, const FillTarget& target, const Rect& rect, SoftCube cube)
{
    if (mtb_empty_rect(rect))
        return true;
    blur_soft_cube(cube);
    // Three rows as they were before the pass. All around the rectangle nothing is selected.
    const size_t width = size_t(rect_width(rect));
    std::vector<uint8_t> values(3 * (width + 2), 255), edges(width);
    uint8_t* above = &values[1];
    uint8_t* row = above + width + 2;
    uint8_t* below = row + width + 2;
    const RowChange soften = [&](int y, int x, std::span<uint32_t> pixels) {
        uint32_t colors[tile_side];
        read_tiled_row(target.picture->image, y, x, {colors, pixels.size()});
        for (size_t k = 0; k < pixels.size(); ++k) {
            const int i = x - rect.left + int(k);
            const int sides = above[i] + below[i] + row[i - 1] + row[i + 1];
            const int corners = above[i - 1] + above[i + 1] + below[i - 1] + below[i + 1];
            const uint32_t value = uint32_t(48 * sample_soft_cube(cube, colors[k]) + 30 * sides + 22 * corners) >> 8;
            pixels[k] = value << 24 | (pixels[k] & 0xFFFFFF);
        }
    };

    read_values(target, rect.top, rect.left, {row, width});
    for (int y = rect.top; y < rect.bottom; ++y) {
        if (y + 1 < rect.bottom)
            read_values(target, y + 1, rect.left, {below, width});
        else
            std::fill_n(below, width, 255);
        find_edges(above, row, below, edges.data(), int(width));
        for (size_t at = 0; const void* edge = std::memchr(edges.data() + at, 1, width - at);) {
            const size_t first = size_t(static_cast<const uint8_t*>(edge) - edges.data());
            at = first + 1;
            while (at < width && edges[at] && (size_t(rect.left) + at) % tile_side != 0)
                ++at;
            const Rect run = make_rect(y, rect.left + int(first), y + 1, rect.left + int(at));
            if (!change_tile_part(record_or_null, target, run, soften))
                return false;
        }
        std::swap(above, row);
        std::swap(row, below);
    }
    return true;
}

}  // namespace canvora
