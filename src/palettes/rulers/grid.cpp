#include "palettes/rulers/grid.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace canvora {

GridSettings layout_grid;

namespace {

// Line k begins at first + k x spacing. Each pixel is tested by itself, so tiles fit together.
struct Lines {
    double first = 0, spacing = 0;      // picture pixels
    double thickness = 1;               // pixels of the buffer
    int step = 1;

    bool cover(int position) const
    {
        const double end = position + step, last_line = first + (std::ceil((end - first) / spacing) - 1) * spacing;
        return spacing <= 1 || last_line >= end - thickness * step;
    }
};

double drawn_thickness(double thickness, int step)
{
    const double whole = std::floor(std::trunc(thickness) / step);
    return std::max(1.0, whole < thickness / step - 0.5 ? whole + 1 : whole);
}

constexpr int run_length = 128;

// A part of a row, ready to be laid over pixels.
struct Run {
    std::array<uint32_t, run_length> kept, color;       // the bits that stay, and those that come

    void set(int index, const GridSettings& grid, bool on_line)
    {
        const bool stays = grid.transparent && !on_line;
        kept[size_t(index)] = stays ? 0xFFFFFFFF : 0xFF000000;
        color[size_t(index)] = stays ? 0 : (on_line ? grid.line_color : grid.background_color) & 0xFFFFFF;
    }
};

void lay_run(uint32_t* __restrict pixels, const uint32_t* __restrict kept, const uint32_t* __restrict color, int count)
{
    for (int i = 0; i < count; ++i)
        pixels[i] = (pixels[i] & kept[i]) | color[i];
}

}  // namespace

void render_grid(const GridSettings& grid, const Rect& rect, int step, uint32_t* pixels, int row_width)
{
    const double half = grid.thickness / 2.0, thickness = drawn_thickness(grid.thickness, step);
    const Lines columns = {grid.offset_x - half, grid.spacing_x, thickness, step};
    const Lines rows = {grid.offset_y - half, grid.spacing_y, thickness, step};
    const bool whole_columns = grid.kind == grid_both_ways || grid.kind == grid_vertical;
    const bool whole_rows = grid.kind == grid_both_ways || grid.kind == grid_horizontal;
    const int width = rect_width(rect) / step, height = rect_height(rect) / step;
    for (int left = 0; left < width; left += run_length) {
        const int count = std::min(run_length, width - left);
        Run on_row, between_rows;
        for (int i = 0; i < count; ++i) {
            const bool on_column = columns.cover(rect.left + (left + i) * step);
            between_rows.set(i, grid, on_column && whole_columns);
            on_row.set(i, grid, whole_rows || (on_column && (whole_columns || grid.kind == grid_blocks)));
        }
        for (int y = 0; y < height; ++y) {
            const Run& run = rows.cover(rect.top + y * step) ? on_row : between_rows;
            lay_run(pixels + ptrdiff_t(y) * row_width + left, run.kept.data(), run.color.data(), count);
        }
    }
}

void draw_layout_grid(const Rect& rect, int step, uint32_t* pixels, int row_width)
{
    render_grid(layout_grid, rect, step, pixels, row_width);
}

}  // namespace canvora
