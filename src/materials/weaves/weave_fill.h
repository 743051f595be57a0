#pragma once
#include "materials/weaves/weave.h"
#include "picture/pixels/pic.h"

// Turns a weave into pixels, row by row. A cell is the crossing of two threads with the gaps to
// their right and below. Flat cells have the color of the thread on top. Shaded ones show the gaps,
// and darken a thread where it comes out from under the other.

namespace canvora {

struct WeaveFill {
    Weave weave;                        // a copy, so the user may go on changing the current one
    Point origin;                       // where the cloth has its top left corner
    std::array<uint32_t, max_shafts> raised = {};       // for each treadle one bit for each shaft

    // For each column of pixels from `first_column` on. A row then needs no division.
    int first_column = 0;
    std::vector<uint32_t> shaft_bits, colors, dark_colors, zones;
};

WeaveFill begin_weave_fill(const Weave& weave, const Rect& area);
// Writes row `y` from column `x` on. The cloth goes on outside the area. Top bytes are 0.
void weave_fill_row(WeaveFill& fill, int y, int x, std::span<uint32_t> out);

// Fills the picture with the part of the cloth that begins at `corner`.
void render_weave_rect(const Weave& weave, Point corner, Pic& picture);

uint32_t darken_two_thirds(uint32_t color);

}  // namespace canvora
