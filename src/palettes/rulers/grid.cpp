#include "palettes/rulers/grid.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace canvora {

GridSettings layout_grid;

namespace {

constexpr int run_length = 128;         // of the squares in which it is drawn; a tile is one

double drawn_thickness(double thickness, int step)
{
    const double whole = std::floor(std::trunc(thickness) / step);
    return std::max(1.0, whole < thickness / step - 0.5 ? whole + 1 : whole);
}

// The lines of one direction. Each is computed from its number, so that tiles fit together.
struct Lines {
    double first = 0, spacing = 0;      // picture pixels: line k begins at first + k x spacing
    double thickness = 1;               // pixels of the buffer
    int step = 1;

    // Returns which pixels of the buffer lie on a line, from the picture's pixel `start` on.
    std::array<uint8_t, run_length> cover(int start, int count) const
    {
        std::array<uint8_t, run_length> covered;
        covered.fill(spacing <= 1);
        if (spacing <= 1)
            return covered;
        const double near = std::fmod(first, spacing) - start;      // scripts may give any offset
        for (double k = std::floor(-near / spacing) - 1;; ++k) {
            const double from = std::floor((near + k * spacing) / step), to = std::min<double>(from + thickness, count);
            if (!(from < count))
                return covered;
            if (to > 0)
                std::fill(covered.begin() + int(std::max(from, 0.0)), covered.begin() + int(to), 1);
        }
    }
};

// A part of a row, ready to be laid over pixels.
struct Run {
    std::array<uint32_t, run_length> kept, color;       // the bits that stay, and those that come

    void prepare(const GridSettings& grid, const uint8_t* on_column, bool shows_columns, bool is_line, int count)
    {
        const uint32_t line = grid.line_color & 0xFFFFFF, between = grid.transparent ? 0 : grid.background_color & 0xFFFFFF;
        const uint32_t kept_between = grid.transparent ? 0xFFFFFFFF : 0xFF000000;
        for (size_t i = 0; i < size_t(count); ++i) {
            const bool on_line = is_line | (on_column[i] & shows_columns);
            kept[i] = on_line ? 0xFF000000 : kept_between;
            color[i] = on_line ? line : between;
        }
    }
};

void lay_run(uint32_t* __restrict pixels, const Run& __restrict run, int count)
{
    for (size_t i = 0; i < size_t(count); ++i)
        pixels[i] = (pixels[i] & run.kept[i]) | run.color[i];
}

// Half and half. Byte by byte, since processors have one instruction for that.
void veil_run(uint32_t* __restrict pixels, const Run& __restrict run, int count)
{
    auto* bytes = reinterpret_cast<uint8_t*>(pixels);
    const auto* others = reinterpret_cast<const uint8_t*>(run.color.data());
    for (int i = 0; i < 4 * count; ++i)
        bytes[i] = uint8_t((bytes[i] + others[i] + 1) >> 1);
}

template <auto put_run> void draw_grid(const GridSettings& grid, const Rect& rect, int step, uint32_t* pixels, int row_width)
{
    const double half = grid.thickness / 2.0, thickness = drawn_thickness(grid.thickness, step);
    const Lines columns = {grid.offset_x - half, grid.spacing_x, thickness, step};
    const Lines rows = {grid.offset_y - half, grid.spacing_y, thickness, step};
    const bool whole_columns = grid.kind == grid_both_ways || grid.kind == grid_vertical;
    const bool whole_rows = grid.kind == grid_both_ways || grid.kind == grid_horizontal;
    const int width = rect_width(rect) / step, height = rect_height(rect) / step;
    for (int left = 0; left < width; left += run_length) {
        const int count = std::min(run_length, width - left);
        const auto on_column = columns.cover(rect.left + left * step, count);
        Run on_row, between_rows;
        between_rows.prepare(grid, on_column.data(), whole_columns, false, count);
        on_row.prepare(grid, on_column.data(), whole_columns || grid.kind == grid_blocks, whole_rows, count);
        for (int top = 0; top < height; top += run_length) {
            const int row_count = std::min(run_length, height - top);
            const auto is_row = rows.cover(rect.top + top * step, row_count);
            for (int y = 0; y < row_count; ++y)
                put_run(pixels + ptrdiff_t(top + y) * row_width + left, is_row[size_t(y)] ? on_row : between_rows, count);
        }
    }
}

}  // namespace

void render_grid(const GridSettings& grid, const Rect& rect, int step, uint32_t* pixels, int row_width)
{
    draw_grid<lay_run>(grid, rect, step, pixels, row_width);
}

void draw_layout_grid(const Rect& rect, int step, uint32_t* pixels, int row_width)
{
    (layout_grid.transparent ? render_grid : draw_grid<veil_run>)(layout_grid, rect, step, pixels, row_width);
}

}  // namespace canvora
