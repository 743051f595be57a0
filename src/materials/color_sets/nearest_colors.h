#pragma once
#include "materials/color_sets/color_set.h"

#include <span>

namespace canvora {

// Finds for many pixels what nearest_color_set_index finds for one. The colors are parted into
// 32 x 32 x 32 cells; each lists, when it is first needed, the entries that can win inside it.
class NearestColors {
public:
    explicit NearestColors(const ColorSet& set);        // it must have an entry
    void replace(std::span<uint32_t> pixels);           // the top bytes stay

private:
    struct Cell {
        uint32_t first = 0, count = 0;                  // in `candidates`
    };
    void list_candidates(Cell& cell, uint32_t pixel);

    std::vector<uint32_t> colors, candidates;
    std::vector<Cell> cells;
};

}  // namespace canvora
