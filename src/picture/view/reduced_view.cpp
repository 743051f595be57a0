/*
 * Composes the document tile by tile from one plain plan and copies the pieces into the target.
 * Positions in the document divided by the step give positions in the target.
 */
#include "picture/view/reduced_view.h"

#include "picture/view/canvas_tiles.h"

namespace canvora {

static int reduction_for(Fixed scale)
{
    // For a scale of 0.3, 3 is too little, as a third is above it; 4 gives 0.25 and is taken if it
    // divides tile_side.
    constexpr int largest = 60;
    int factor = 1;
    while (factor < largest && (tile_side % factor != 0 || fixed_one / factor > scale))
        ++factor;
    return factor;
}

void render_reduced_view(const Picture& document, const Rect& rect, Pic& target, Fixed scale)
{
    const int step = reduction_for(scale);
    const int height = std::min(document.height / step, rect_height(rect));
    const int width = std::min(document.width / step, rect_width(rect));
    const bool centered = rect.top == 0 && rect.left == 0;
    const int top = centered ? (rect.bottom - height) / 2 : rect.top, left = centered ? (rect.right - width) / 2 : rect.left;
    const CanvasPlan plan = plan_plain_canvas(document, step);
    // Visits whole steps only, as compose_canvas_tile demands; a remainder at the right or bottom
    // edge is dropped.
    visit_tiles(make_rect(0, 0, height * step, width * step), [&](int column, int row, const Rect& part) {
        const ComposedTile tile = compose_canvas_tile(plan, column, row, part);
        for (int y = 0; y < rect_height(part) / step; ++y) {
            const size_t first = size_t(top + part.top / step + y) * target.bounds.right + left + part.left / step;
            std::copy_n(tile.pixels + y * tile.row_width, rect_width(part) / step, &target.pixels[first]);
        }
    });
}

}  // namespace canvora
