#pragma once
#include "platform/base/fixed.h"
#include "platform/base/geometry.h"

#include <array>
#include <cstdint>
#include <optional>

// What the canvas redraw does to whole rows: laying the wet layer over the canvas, and
// turning tiles into the pixels that go to the screen.

namespace canvora {

// How steeply dye gathers where the paint is wettest: "Set Wet Brush Fringe".
extern Fixed wet_fringe_value;

// While it lives, wet paint has the fringe that a file tells: for pictures without a window.
struct WetFringeOfFile {
    explicit WetFringeOfFile(std::optional<Fixed> fringe) { wet_fringe_value = fringe.value_or(of_windows); }
    ~WetFringeOfFile() { wet_fringe_value = of_windows; }
    WetFringeOfFile(const WetFringeOfFile&) = delete;
    WetFringeOfFile& operator=(const WetFringeOfFile&) = delete;

private:
    const Fixed of_windows = wet_fringe_value;
};

// Lays wet paint over the canvas as dye. A wet pixel's top byte is its concentration; a
// wet pixel of 0 is dry. Both rows advance by `step` pixels, `count` times.
void composite_wet_layer_row(uint32_t* destination, const uint32_t* wet, int count, int step);

// The factor on the dye's density, 256 = 1.0, for each four steps of the concentration byte.
std::array<uint16_t, 64> build_density_table(Fixed fringe);

// Writes every step-th pixel of every step-th row of `source`, a rectangle in tile
// pixels, to `output`, which shows a whole tile reduced in the same way: the first pixel
// lands at row top / step, column left / step. `tiles` are the pixels (120 x 120) of as
// many tiles as the combiner needs.
using TileRowCombiner = void(const uint32_t* const* tiles, uint32_t* output, int output_width, int step,
                             const Rect& source);

// One tile: through the tables of color_luts.h, or only where it is selected; its
// control byte as gray, as it is or through the mask table.
TileRowCombiner combine_tile_rows_lut, combine_tile_rows_lut_blend;
TileRowCombiner combine_tile_rows_alpha_gray, combine_tile_rows_alpha_lut;

// Half of the first tile and half of the second.
TileRowCombiner combine_tile_rows_average2;
// Half of the first tile and all of two to four others, which come scaled so that no channel overflows.
TileRowCombiner combine_tile_rows_sum3, combine_tile_rows_sum4, combine_tile_rows_sum5;

}  // namespace canvora
