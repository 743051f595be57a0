/*
 * Keeps a set of colors as one bit per cell and turns it into selection strengths. Colors are
 * added, grown and combined as bits; build_soft_cube then makes one byte per cell, which can be
 * blurred and is sampled by pixel color. Both forms number the cells as cube_cell does, so a
 * change of that order reaches the bits, the strides and the packed bytes.
 */
#include "selection/wand/color_cube.h"

#include <algorithm>
#include <bit>

namespace canvora {

namespace {

constexpr int cell_count = red_cells * green_cells * blue_cells, cube_bytes = cell_count / 8;
constexpr int blue_stride = red_cells, green_stride = blue_cells * blue_stride;

// Where a byte of the cube stands among the packed ones: lines along blue, for each green, for each byte of red.
size_t transposed(size_t byte) { return byte % 8 * (green_cells * blue_cells) + byte / 8; }

// Calls `change(line)` with a copy of each line of cells along red, then green, then blue.
template <typename Change> void change_lines(std::vector<uint8_t>& cells, Change&& change)
{
    constexpr struct { int stride, count; } axes[] = {{1, red_cells}, {green_stride, green_cells}, {blue_stride, blue_cells}};
    uint8_t line[red_cells] = {};
    for (const auto [stride, count] : axes) {
        // For blue a block is 64 * 32 = 2048 cells and holds 64 lines. Each axis works on what the
        // one before left.
        for (int block = 0; block < cell_count; block += stride * count) {
            for (int start = block; start < block + stride; ++start) {
                for (int i = 0; i < count; ++i)
                    line[i] = cells[size_t(start + i * stride)];
                change(line, count);
                for (int i = 0; i < count; ++i)
                    cells[size_t(start + i * stride)] = line[i];
            }
        }
    }
}

}  // namespace

void add_color_to_cube(ColorCube& cube, uint32_t color)
{
    const size_t cell = cube_cell(color);
    // Cells count from the top bit down: pure red, 0xFF0000, is cell 63, so bit 0 of row 0.
    cube.rows[cell / red_cells] |= uint64_t(1) << (63 - cell % red_cells);
}

void dilate_color_cube(ColorCube& cube, int tolerance)
{
    // Rotation carries red from cell 63 on to cell 0. An empty row has nothing to grow and is left
    // at once.
    for (uint64_t& row : cube.rows) {
        for (int step = 0; step < tolerance && row; ++step)
            row |= std::rotl(row, 1) | std::rotr(row, 1);
    }
    // Reads from a copy, since rows grown in this pass would otherwise spread again, beyond the
    // reach. Green and blue stop at their ends and don't wrap.
    const auto dilate = [&](int stride, int count, int reach) {
        const ColorCube before = cube;
        for (int row = 0; row < int(cube.rows.size()); ++row) {
            const int place = row / stride % count, last = std::min(place + reach, count - 1);
            for (int other = std::max(place - reach, 0); other <= last && before.rows[size_t(row)]; ++other)
                cube.rows[size_t(row + (other - place) * stride)] |= before.rows[size_t(row)];
        }
    };
    dilate(blue_cells, green_cells, tolerance);
    // Blue has half as many cells for the same range: 8 becomes 4, and 1 becomes 0.
    dilate(1, blue_cells, tolerance * blue_cells / red_cells);
}

void combine_color_cubes(const ColorCube& from, ColorCube& into, bool subtract)
{
    for (size_t i = 0; i < into.rows.size(); ++i)
        into.rows[i] = subtract ? into.rows[i] & ~from.rows[i] : into.rows[i] | from.rows[i];
}

// Records of a count of zeros (16 bits, low byte first), a count of other bytes, and those
// bytes. When that saves nothing, the bytes of the cube as they are.
std::vector<uint8_t> pack_color_cube_cells(const ColorCube& cube)
{
    std::vector<uint8_t> plain(cube_bytes), turned(cube_bytes), packed;
    for (size_t i = 0; i < cube_bytes; ++i)
        turned[transposed(i)] = plain[i] = uint8_t(cube.rows[i / 8] >> (56 - i % 8 * 8));
    for (size_t at = 0; at < cube_bytes;) {
        size_t first = at;
        while (first < cube_bytes && turned[first] == 0)
            ++first;
        size_t end = first;
        // A single zero between other bytes stays in the run, as a new record would cost three
        // bytes; two zeros or a length of 255 end it. An empty cube becomes one record, 0, 64, 0:
        // 16384 zeros and no other bytes.
        while (end < cube_bytes && end - first < 255 && (turned[end] != 0 || end + 1 == cube_bytes || turned[end + 1] != 0))
            ++end;
        packed.insert(packed.end(), {uint8_t(first - at), uint8_t((first - at) >> 8), uint8_t(end - first)});
        packed.insert(packed.end(), turned.begin() + ptrdiff_t(first), turned.begin() + ptrdiff_t(end));
        at = end;
    }
    // Packed bytes must be shorter, because unpacking knows the plain form by its exact size.
    return packed.size() < cube_bytes ? packed : plain;
}

std::optional<ColorCube> unpack_color_cube_cells(std::span<const uint8_t> packed)
{
    const bool plain = packed.size() == cube_bytes;
    std::vector<uint8_t> turned(cube_bytes);
    for (size_t at = 0; !plain && !packed.empty();) {
        if (packed.size() < 3)
            return std::nullopt;
        const size_t count = packed[2];
        at += size_t(packed[0] | packed[1] << 8);
        if (packed.size() < 3 + count || at + count > cube_bytes)
            return std::nullopt;
        std::ranges::copy(packed.subspan(3, count), turned.begin() + ptrdiff_t(at));
        at += count;
        packed = packed.subspan(3 + count);
    }
    ColorCube cube;
    for (size_t i = 0; i < cube_bytes; ++i)
        cube.rows[i / 8] = cube.rows[i / 8] << 8 | (plain ? packed[i] : turned[transposed(i)]);
    return cube;
}

SoftCube build_soft_cube(const ColorCube& cube, int feather)
{
    SoftCube soft = {std::vector<uint8_t>(cell_count), feather > 0};
    for (size_t cell = 0; cell < cell_count; ++cell)
        soft.cells[cell] = cube.rows[cell / red_cells] >> (63 - cell % red_cells) & 1 ? 255 : 0;
    if (!soft.feathered)
        return soft;
    // One pass each way gives a cell the larger of its own value and its neighbor's less the step.
    // Feather 200 makes a step of 55, so the cells beside a lone set one get 200, 145, 90, 35 and
    // 0.
    change_lines(soft.cells, [step = 255 - feather](uint8_t* line, int count) {
        for (int i = 1; i < count; ++i)
            line[i] = uint8_t(std::max<int>(line[i], line[i - 1] - step));
        for (int i = count - 2; i >= 0; --i)
            line[i] = uint8_t(std::max<int>(line[i], line[i + 1] - step));
    });
    return soft;
}

void blur_soft_cube(SoftCube& cube)
{
    constexpr int reach = 3;
    change_lines(cube.cells, [](uint8_t* line, int count) {
        // The copy keeps the old values while the line is overwritten. Its ends are repeated so
        // that each sum has seven terms.
        uint8_t padded[red_cells + 2 * reach];
        std::fill_n(padded, reach, line[0]);
        std::copy_n(line, count, padded + reach);
        std::fill_n(padded + reach + count, reach, line[count - 1]);
        for (int i = 0; i < count; ++i) {
            uint16_t sum = 0;
            for (int k = 0; k <= 2 * reach; ++k)
                sum += padded[i + k];
            line[i] = uint8_t(sum / (2 * reach + 1));
        }
    });
}

uint8_t sample_soft_cube(const SoftCube& cube, uint32_t color)
{
    const uint8_t* cell = &cube.cells[cube_cell(color)];
    if (!cube.feathered)
        return uint8_t(255 - *cell);
    const int red = color >> 16 & 255, green = color >> 8 & 255, blue = color & 255;
    // After the last red cell comes the first, 63 places back. At the ends of green and blue a
    // cell is blended with itself.
    const int next_red = red / 4 == red_cells - 1 ? 1 - red_cells : 1;
    const int next_green = green / 4 == green_cells - 1 ? 0 : green_stride;
    const int next_blue = blue / 8 == blue_cells - 1 ? 0 : blue_stride;
    // Values are 8.8 numbers, fractions count to 256.
    const auto between = [](int a, int b, int fraction) { return a + ((b - a) * fraction >> 8); };
    // Red 2 is halfway through its cell, fraction 128. Between 255 and 0, with the same values
    // along green and blue, the mix is 32640, which rounds to 128 and returns 127.
    const auto along_red = [&](int at) { return between(cell[at] * 256, cell[at + next_red] * 256, red % 4 * 64); };
    const auto along_blue = [&](int at) { return between(along_red(at), along_red(at + next_blue), blue % 8 * 32); };
    return uint8_t(255 - (between(along_blue(0), along_blue(next_green), green % 4 * 64) + 128) / 256);
}

}  // namespace canvora
