#include "materials/color_sets/nearest_colors.h"

#include "platform/base/cpu.h"

#include <algorithm>
#include <cstdlib>

namespace canvora {

constexpr uint32_t inside_cell = 0x070707;

NearestColors::NearestColors(const ColorSet& set) : cells(32 * 32 * 32)
{
    for (const ColorSetEntry& entry : set.entries)
        colors.push_back(entry.color);
}

// Gives each color's squared distance to the nearest point of the cell. Returns the smallest
// distance to its farthest point that any color has: whatever can't come that close never wins.
CANVORA_WIDE_LOOPS static int measure_cell(const uint32_t* __restrict colors, int count, uint32_t corner, int* __restrict nearest)
{
    int limit = INT32_MAX;
    for (int i = 0; i < count; ++i) {
        int near = 0, far = 0;
        for (const int shift : {16, 8, 0}) {
            const int above = int(colors[i] >> shift & 255) - int(corner >> shift & 255);
            const int outside = std::max(std::max(-above, above - 7), 0), across = std::max(above, 7 - above);
            near += outside * outside;
            far += across * across;
        }
        nearest[i] = near;
        limit = std::min(limit, far);
    }
    return limit;
}

void NearestColors::list_candidates(Cell& cell, uint32_t pixel)
{
    std::vector<int> nearest(colors.size());
    const int limit = measure_cell(colors.data(), int(colors.size()), pixel & ~inside_cell, nearest.data());
    cell.first = uint32_t(candidates.size());
    for (size_t i = 0; i < colors.size(); ++i)
        if (nearest[i] <= limit && std::find(candidates.begin() + cell.first, candidates.end(), colors[i]) == candidates.end())
            candidates.push_back(colors[i]);
    cell.count = uint32_t(candidates.size()) - cell.first;
}

void NearestColors::replace(std::span<uint32_t> pixels)
{
    for (uint32_t& pixel : pixels) {
        Cell& cell = cells[(pixel >> 9 & 0x7C00) | (pixel >> 6 & 0x03E0) | (pixel >> 3 & 0x001F)];
        if (cell.count == 0)
            list_candidates(cell, pixel);
        // Distance and place in one number: the smallest is the first of the nearest.
        const uint32_t* listed = &candidates[cell.first];
        uint64_t best = UINT64_MAX;
        for (uint32_t i = 0; i < cell.count; ++i)
            best = std::min(best, uint64_t(squared_rgb_distance(listed[i], pixel)) << 32 | i);
        pixel = (pixel & 0xFF000000) | listed[uint32_t(best)];
    }
}

}  // namespace canvora
