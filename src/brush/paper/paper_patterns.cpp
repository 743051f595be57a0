/*
 * Computes papers as screens of cells, and makes pieces of a picture repeat without a seam. For a
 * screen, lattice_for settles the geometry, cell_levels ranks the pixels of one cell by
 * pattern_value and gives each a gray, and preview_paper_pattern looks up each pixel of the paper
 * by its index within its cell. cross_fade_grain stands apart and works on finished grain.
 */
#include "brush/paper/paper_patterns.h"

#include "foundation/basics/sorting.h"

#include <cmath>
#include <numbers>
#include <numeric>

namespace canvora {

namespace {

constexpr double pi = std::numbers::pi;

// x and y go from -1 to 1 across the cell.
double pattern_value(int pattern, double x, double y)
{
    // Only the order of the values counts, since cell_levels ranks them, so the cases need no
    // common range.
    const double radius = std::hypot(x, y), across = std::abs(x), down = std::abs(y);
    switch (pattern) {
    case 1: return (std::sin(pi * x) + std::sin(pi * y)) / 2;
    // Up to radius 0.9 the value climbs from -1 to -0.1. Beyond, it is 1.1 less the distance to
    // the nearest corner, so it peaks at 1.1 in the corners.
    case 2: return radius - 1 <= -0.1 ? radius - 1 : 1.1 - std::hypot(1 - across, 1 - down);
    case 3: return 1 - down;
    case 4: return 1 - (across + down) / 2;
    case 5: return 1 - std::min(across, down);
    case 6: return 1 - radius;
    case 7: return (1.1 * std::sin(pi * y) + 0.9 * std::sin(pi * x)) / 2;
    default: return x + y;
    }
}

// Rounds down where plain division rounds toward zero: -1 by 25 gives -1, not 0. Needs a positive
// b.
int floor_div(int a, int b) { return a / b - (a % b < 0); }

// Cells follow each other by the step (dx, dy) and at right angles to it. Each has `count` pixels.
struct Lattice {
    int dx, dy, divisor, count, along_start, across_start;

    Lattice(double spacing, double angle)
        : dx(int(std::lround(std::cos(angle) * spacing))), dy(int(std::lround(std::sin(angle) * spacing)))
    {
        // Without a step, divisor and count would be 0, and both are divided by.
        if (dx == 0 && dy == 0)
            dx = 1;
        divisor = std::gcd(dx, dy);
        count = dx * dx + dy * dy;
        const int half = (dx + dy) / divisor / 2;
        along_start = divisor * half;
        across_start = dx - divisor * (half + 1);
    }
    // The paper repeats after this many rows or columns, as they move along and across by
    // multiples of count. Steps (5, 0) give 25 / 5 = 5, steps (3, 4) give 25 / 1 = 25.
    int tile_side() const { return count / divisor; }

    struct Place {
        int index, row, column;         // within its cell
    };
    Place place_of(int row, int column) const
    {
        // With steps (5, 0), row 7 and column 12 give along 35 and across 60: one cell down, two
        // to the right, index 10 + 10 / 5 = 12, and row 2, column 2 within the cell.
        const int along = along_start + row * dx + column * dy, across = across_start - row * dy + column * dx;
        const int down = floor_div(along, count), right = floor_div(across, count);
        return {along - down * count + (across - right * count) / tile_side(), row - (down * dx - right * dy),
                column - (right * dx + down * dy)};
    }
};

Lattice lattice_for(const PaperPattern& pattern)
{
    constexpr int largest_side = 4096;
    const Lattice exact(pattern.spacing, pattern.angle);
    if (exact.tile_side() <= largest_side)
        return exact;
    // Here the steps share a large divisor. Spacing 100 at 30 degrees has steps (87, 50) and side
    // 10,069; at 45 degrees they are (71, 71) and the side is 142.
    return {pattern.spacing, std::min(std::round(pattern.angle / (pi / 4)), 3.0) * pi / 4};
}

// Deals out all grays evenly to the pixels of a cell, the darkest to the highest values.
std::vector<uint8_t> cell_levels(const Lattice& lattice, int pattern)
{
    struct Cell {
        int index;
        float value, angle;
    };
    std::vector<Cell> cells(size_t(lattice.count), Cell{-1, 0, 0});
    const float k = float(lattice.dx) / float(lattice.count), j = float(lattice.dy) / float(lattice.count);
    const int side = std::abs(lattice.dx) + std::abs(lattice.dy) + 1;       // holds a whole cell
    for (int i = 0; i < side * side; ++i) {
        const Lattice::Place place = lattice.place_of(i / side, i % side);
        if (cells[size_t(place.index)].index >= 0)
            continue;
        const float column = float(place.column) + 0.5f, row = float(place.row) + 0.5f;
        const float x = 2 * (k * column - j * row) - 1, y = 2 * (j * column + k * row) - 1;
        cells[size_t(place.index)] = {place.index, float(pattern_value(pattern, x, y)), x == 0 && y == 0 ? 0 : std::atan2(y, x)};
    }
    quick_sort(cells, [](const Cell& a, const Cell& b) {
        return std::abs(a.value - b.value) > 0.001f ? a.value < b.value : a.angle < b.angle;
    });
    std::vector<uint8_t> levels(cells.size());
    // 25 pixels get levels from 256 / 26 = 9 to 256 * 25 / 26 = 246. As order + 1 stays below the
    // divisor, no level reaches 256.
    for (size_t order = 0; order < cells.size(); ++order)
        levels[size_t(cells[order].index)] = uint8_t(256 * (order + 1) / (cells.size() + 1));
    return levels;
}

}  // namespace

PaperGrainBytes preview_paper_pattern(const PaperPattern& pattern, int width, int height)
{
    const Lattice lattice = lattice_for(pattern);
    const std::vector<uint8_t> levels = cell_levels(lattice, pattern.pattern);
    PaperGrainBytes grain{width, height, std::vector<uint8_t>(size_t(width) * height)};
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < width; ++column)
            grain.bytes[size_t(row) * width + column] = levels[size_t(lattice.place_of(row, column).index)];
    return grain;
}

PaperGrainBytes make_paper_pattern(const PaperPattern& pattern)
{
    const int side = lattice_for(pattern).tile_side();
    return preview_paper_pattern(pattern, side, side);
}

PaperGrainBytes cross_fade_grain(PaperGrainBytes grain, int fade)
{
    fade = std::min({fade, grain.width / 2, grain.height / 2});
    PaperGrainBytes faded{grain.width - fade, grain.height - fade, {}};
    const auto at = [&](int row, int column) -> uint8_t& { return grain.bytes[size_t(row) * grain.width + column]; };
    // Falls from 1 toward 0 away from the edge. With width 100 and fade 16, column 0 becomes
    // column 84, the old neighbour of the last one kept, and column 8 is half itself, half column
    // 92. With a fade of 0 the loops don't run, so nothing is divided by it.
    const auto weight = [&](int i) { return int(std::lround(std::pow(std::cos(i * pi / 2 / fade), 2) * fixed_one)); };
    const auto mix = [](uint8_t& level, int other, int part) {
        level = uint8_t(level + ((part * (other - level) + 0x8000) >> 16));
    };
    for (int i = 0; i < fade; ++i)
        for (int row = 0, part = weight(i); row < grain.height; ++row)
            mix(at(row, i), at(row, faded.width + i), part);
    // Comes after the columns, so the bottom rows it reads are already faded at their left ends
    // and the corner blends both ways.
    for (int i = 0; i < fade; ++i)
        for (int column = 0, part = weight(i); column < faded.width; ++column)
            mix(at(i, column), at(faded.height + i, column), part);
    for (int row = 0; row < faded.height; ++row)
        faded.bytes.insert(faded.bytes.end(), &at(row, 0), &at(row, 0) + faded.width);
    return faded;
}

}  // namespace canvora
