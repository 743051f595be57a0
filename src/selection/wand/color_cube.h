#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// The colors that the magic wand selects, as cells of the space of all colors: 64 along red, 64
// along green and 32 along blue. Along red the cube is a circle.

namespace canvora {

constexpr int red_cells = 64, green_cells = 64, blue_cells = 32;

// One bit for each cell. Rows go by green, then by blue; the top bit of a row is red cell 0.
struct ColorCube {
    std::array<uint64_t, green_cells * blue_cells> rows = {};
    bool operator==(const ColorCube&) const = default;
};

void add_color_to_cube(ColorCube& cube, uint32_t color);
// Grows every cell by `tolerance` cells along red and green, and half as many along blue.
void dilate_color_cube(ColorCube& cube, int tolerance);
void combine_color_cubes(const ColorCube& from, ColorCube& into, bool subtract);

// The cells as scripts store them. Unpacking returns nothing for damaged bytes.
std::vector<uint8_t> pack_color_cube_cells(const ColorCube& cube);
std::optional<ColorCube> unpack_color_cube_cells(std::span<const uint8_t> packed);

// How far each cell is selected: 255 fully, 0 not at all.
struct SoftCube {
    std::vector<uint8_t> cells;         // by cube_cell
    bool feathered = false;
};

constexpr size_t cube_cell(uint32_t color) { return (color >> 10 & 63) * 2048 + (color >> 3 & 31) * 64 + (color >> 18 & 63); }
// For filling what has such colors.
inline bool color_in_soft_cube(const SoftCube& cube, uint32_t color) { return cube.cells[cube_cell(color)] != 0; }

// Around the set cells the value falls by 255 - `feather` with each cell.
SoftCube build_soft_cube(const ColorCube& cube, int feather);
void blur_soft_cube(SoftCube& cube);    // by a box of 7 cells
// Returns the top byte that a pixel of this color gets: 0 selected, 255 not.
uint8_t sample_soft_cube(const SoftCube& cube, uint32_t color);

}  // namespace canvora
