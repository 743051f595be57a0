#pragma once
#include "platform/base/geometry.h"

#include <cstdint>

// A grid of lines. The layout grid lies over all documents while it is shown; Grid Paper paints
// one with settings of its own. Neither is stored.

namespace canvora {

enum GridKind : int16_t { grid_both_ways = 1, grid_vertical, grid_horizontal, grid_blocks };        // in scripts

struct GridSettings {
    float offset_x = 0, offset_y = 0, spacing_x = 12, spacing_y = 12, thickness = 1;        // picture pixels
    uint32_t line_color = 0x8080FF, background_color = 0xFFFFFF;
    int16_t kind = grid_both_ways;      // any other number has no lines
    int16_t units_x = 1, units_y = 1, units_thickness = 1;      // DisplayUnit of the dialog's fields
    bool transparent = false;           // what lies between the lines stays
};
extern GridSettings layout_grid;

// Draws it over the pixels of `rect`, of which every step-th of every step-th row is there. Top bytes stay.
void render_grid(const GridSettings& grid, const Rect& rect, int step, uint32_t* pixels, int row_width);

// As `ruler_hooks` want it. A grid with a background is mixed half and half with the pixels, and spoils their top bytes.
void draw_layout_grid(const Rect& rect, int step, uint32_t* pixels, int row_width);

}  // namespace canvora
