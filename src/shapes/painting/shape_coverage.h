#pragma once
#include "shapes/paths/shape.h"

#include <span>

// Which pixels a shape's fill or stroke covers, and how much of each. A pixel has 4 x 4 samples,
// each at the top left of its part. The result is kept with the shape until that changes, and
// is computed in bands of rows when they are first asked for.

namespace canvora {

constexpr int full_coverage = 16;

// Pixels of one row that are covered alike.
struct CoverageRun {
    uint16_t start = 0, end = 0;        // columns of the grid
    uint16_t coverage = 0;              // 1 to full_coverage
};

// Its pixels are blocks of step x step pixels of the document, and it spans the shape's bounds.
struct CoverageGrid {
    int step = 1;
    int top = 0, left = 0;              // in the document
    int rows = 0, columns = 0;
    bool operator==(const CoverageGrid&) const = default;
};

// The grid on which a block begins at the top left of `rect`.
CoverageGrid coverage_grid(const Shape& shape, const Rect& rect, int step);
// Valid until the shape changes or is asked for another grid.
ShapeCoverage& shape_coverage(const Shape& shape, ShapePart part, const CoverageGrid& grid);
std::span<const CoverageRun> coverage_of_row(ShapeCoverage& coverage, int row);     // from left to right

}  // namespace canvora
