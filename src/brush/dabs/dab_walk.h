#pragma once
#include "brush/dabs/dab.h"
#include "brush/dabs/dab_writers.h"
#include "brush/paper/paper.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"

#include <algorithm>

// The loops of the dab writers: the tiles under a dab, and the runs of its mask that lie
// inside a tile or a picture.

namespace canvora {

// Part of a picture, with edges beyond 16 bits.
struct DabArea {
    int top, left, bottom, right;
};

inline DabArea dab_rect_at_point(const DabMask& mask, DabPlace place)
{
    const int top = place.row - mask.origin_row, left = place.column - mask.origin_column;
    return {top, left, top + mask.height, left + mask.width};
}

// A copy of a part of a picture, row by row. Beyond its edges the picture goes on as in get_picture_pixel.
struct Surroundings {
    std::vector<uint32_t> pixels;
    void read(const Picture& picture, const DabArea& area);
};

// Calls `visit(tile)` for each tile of a plane of the target under the dab. Tiles that can't
// be loaded are left out. Pixel is uint8_t for a stored mask.
template <typename Pixel = uint32_t, typename Visit>
void for_each_dab_tile(const DabMask& mask, DabPlace place, const Picture& target, TiledBuffer& plane, Visit&& visit)
{
    constexpr int tile_width = tile_width_of<Pixel>;
    const DabArea area = dab_rect_at_point(mask, place);
    const int first_column = std::max(area.left, 0) / tile_width, first_row = std::max(area.top, 0) / tile_side;
    const int right = std::min(area.right, target.width), bottom = std::min(area.bottom, target.height);
    for (int row = first_row; row * tile_side < bottom; ++row) {
        for (int column = first_column; column * tile_width < right; ++column) {
            DabTile tile;
            tile.tile = save_tile_before_write(stroke.undo, plane, column, row);
            tile.left = column * tile_width;
            tile.top = row * tile_side;
            tile.width = std::min(tile_width, target.width - tile.left);
            tile.height = std::min(tile_side, target.height - tile.top);
            tile.dab = {area.top - tile.top, area.left - tile.left};
            if (tile.tile)
                visit(tile);
        }
    }
}

// The part of a run inside a tile or a picture.
struct ClippedRun {
    int row, column, count;
    uint32_t coverage;                  // where its bytes begin in the mask
};

// Calls `visit(run)` for the runs inside `height` rows of `width` pixels; `place` is the top left
// corner of the mask there.
template <typename Visit>
void for_each_run(const DabMask& mask, DabPlace place, int height, int width, Visit&& visit)
{
    const int top = std::max(0, -place.row), bottom = std::min<int>(mask.height, height - place.row);
    if (top >= bottom)
        return;
    const DabRun* const end = mask.runs.data() + mask.first_runs[size_t(bottom)];
    for (const DabRun* run = mask.runs.data() + mask.first_runs[size_t(top)]; run != end; ++run) {
        const int start = place.column + run->column, column = std::max(start, 0);
        const int count = std::min(start + run->length, width) - column;
        if (count > 0)
            visit(ClippedRun{place.row + run->row, column, count, run->coverage + uint32_t(column - start)});
    }
}

// Spans write back pixels beyond the end of a run. At the end of a tile there are none.
void paint_span_in_copy(const SpanRecord& span, const DabPaintParams& params);

// Hands the runs in a tile of 32-bit pixels to the span function. `source`, for cloning, has a
// pixel for each byte of the mask's coverage.
template <bool with_grain, bool with_canvas = false>
void drive_rows(const DabMask& mask, const DabTile& tile, const DabPaintParams& params, const uint32_t* source = nullptr)
{
    SpanFunction* const paint = stroke.procs.paint_span;
    const uint8_t* const coverage = mask.coverage.data();
    SpanRecord span;
    span.selection_mode = params.selection_mode;
    for_each_run(mask, tile.dab, tile.height, tile.width, [&](const ClippedRun& run) {
        const int place = run.row * tile_side + run.column;
        span.pixels = tile.tile->pixels + place;
        span.count = run.count;
        span.coverage = coverage + run.coverage;
        span.x = tile.left + run.column;
        span.y = tile.top + run.row;
        if (source)
            span.source = source + run.coverage;
        if constexpr (with_grain)
            span.grain = get_paper_grain_row(span.x, span.y, span.count);
        if constexpr (with_canvas)
            span.canvas = tile.canvas->pixels + place;
        if (place + span.count + run_slack <= tile_pixels)
            paint(span, params);
        else
            paint_span_in_copy(span, params);
    });
}

inline bool paints_a_mask() { return stroke.mask && stroke.mask->kind != MaskKind::image_selection; }
void mark_document_changed();

}  // namespace canvora
