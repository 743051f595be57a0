/*
 * Lays the fill or stroke of a shape over a pixel buffer, or renders them as floaters of their
 * own. Both ways go through for_each_run, which clips the covered runs kept with the shape to a
 * rectangle and hands them to a painting lambda. Drawing blends with the pixels below by the
 * part's method and opacity; a floater gets one color with the coverage in the top byte, and its
 * look carries method and opacity. register_shape_drawing puts these functions into shape_hooks,
 * for callers that know only DrawnShape.
 */
#include "shapes/painting/shape_drawing.h"

#include "picture/feature_hooks.h"
#include "selection/outlines/frisket_geometry.h"
#include "shapes/painting/conversions.h"
#include "shapes/painting/shape_coverage.h"
#include "shapes/painting/stroke_outliner.h"
#include "shapes/paths/path_walk.h"

#include <algorithm>

namespace canvora {

static uint32_t color_of(const Shape& shape, ShapePart part)
{
    return (part == ShapePart::fill ? shape.fill_color : shape.stroke_color) & 0xFFFFFF;
}

static uint16_t opacity_of(const Shape& shape, ShapePart part)
{
    return part == ShapePart::fill ? shape.fill_opacity : shape.stroke_opacity;
}

static uint32_t with_coverage(uint32_t color, int coverage)
{
    // The top byte runs against the coverage: 0 is fully covered, 255 is clear. Coverage 8 gives
    // 255 - 128 = 127; 16 makes 256, which is held at 255 so that the byte ends at 0. `color` must
    // have its top byte clear.
    return uint32_t(255 - std::min(coverage * 16, 255)) << 24 | color;
}

// Calls paint(first pixel, count, coverage) for the covered runs inside `rect`.
template <class Paint>
static void for_each_run(const Shape& shape, ShapePart part, const Rect& rect, int step, uint32_t* pixels, int row_width,
                         Paint paint)
{
    const CoverageGrid grid = coverage_grid(shape, rect, step);
    // The divisions are exact, as a block begins at the corner of `rect`. Both results are
    // negative where `rect` starts above or left of the shape. Sizes round up: 10 pixels at step 4
    // take 3 blocks.
    const int top = (rect.top - grid.top) / step, left = (rect.left - grid.left) / step;
    const int bottom = std::min(top + (rect_height(rect) + step - 1) / step, grid.rows);
    const int right = left + (rect_width(rect) + step - 1) / step;
    if (std::max(top, 0) >= bottom || std::max(left, 0) >= std::min(right, grid.columns))
        return;
    ShapeCoverage& coverage = shape_coverage(shape, part, grid);
    for (int row = std::max(top, 0); row < bottom; ++row) {
        const std::span<const CoverageRun> runs = coverage_of_row(coverage, row);
        uint32_t* line = pixels + ptrdiff_t(row - top) * row_width;
        // The runs go from left to right, so a binary search can skip those that end before the
        // rectangle.
        auto run = std::ranges::partition_point(runs, [&](const CoverageRun& other) { return other.end <= left; });
        for (; run != runs.end() && run->start < right; ++run) {
            const int start = std::max<int>(run->start, left);
            paint(line + (start - left), std::min<int>(run->end, right) - start, run->coverage);
        }
    }
}

namespace {

// The pixels along edges come one or two at a time. They are gathered, so that the blender gets long runs.
struct GatheredPixels {
    static constexpr int capacity = 512;
    RowBlender blend;
    int count = 0;
    uint32_t* places[capacity];
    uint32_t below[capacity], above[capacity];

    explicit GatheredPixels(RowBlender blender) : blend(blender) {}
    void add(uint32_t* place, uint32_t pixel)
    {
        places[count] = place;
        // The pixel is copied now and written back in flush, so nothing else may paint this place
        // in between.
        below[count] = *place;
        above[count] = pixel;
        if (++count == capacity)
            flush();
    }
    void flush()
    {
        blend(below, above, count);
        for (int i = 0; i < count; ++i)
            *places[i] = below[i];
        count = 0;
    }
};

}  // namespace

void scan_convert_shape(const Shape& shape, ShapePart part, const Rect& rect, int step, uint32_t* pixels, int row_width)
{
    constexpr int long_run = 16;
    const uint32_t color = color_of(shape, part);
    const int method = composite_method_of(shape, part);
    const bool covers = method == composite_normal && opacity_of(shape, part) == 0xFFFF;
    GatheredPixels gathered(select_shape_composite(method, opacity_of(shape, part)));
    static std::vector<uint32_t> color_row;
    color_row.clear();
    for_each_run(shape, part, rect, step, pixels, row_width, [&, color, covers](uint32_t* run, int count, int coverage) {
        // The normal method at full opacity just replaces the color, so the blender is not needed.
        if (coverage == full_coverage && covers) {
            for (int i = 0; i < count; ++i)
                run[i] = (run[i] & 0xFF000000) | color;
        } else if (coverage == full_coverage && count >= long_run) {
            // Cleared above and then only grown, the row holds nothing but this call's color,
            // whose zero top byte means full coverage. Being static, it is shared by all calls.
            color_row.resize(std::max(color_row.size(), size_t(count)), color);
            gathered.blend(run, color_row.data(), count);
        } else {
            for (int i = 0; i < count; ++i)
                gathered.add(run + i, with_coverage(color, coverage));
        }
    });
    // Up to capacity - 1 pixels are still waiting here and would otherwise never be drawn.
    if (gathered.count > 0)
        gathered.flush();
}

static Owned<Picture> render_part(const Shape& shape, ShapePart part, int margin)
{
    Rect bounds = shape.bounds;
    mtb_inset_rect(bounds, -margin, -margin);
    // Bounds without height or width still make one pixel, so the floater's bounds are built anew
    // from these sizes.
    const int height = std::max(rect_height(bounds), 1), width = std::max(rect_width(bounds), 1);
    Owned<Picture> floater = height <= INT16_MAX && width <= INT16_MAX ? new_picture(height, width) : nullptr;
    if (!floater)
        return nullptr;
    floater->bounds = make_rect(bounds.top, bounds.left, bounds.top + height, bounds.left + width);
    const uint32_t color = color_of(shape, part);
    for (int row = 0; row < floater->image.rows; ++row) {
        for (int column = 0; column < floater->image.columns; ++column) {
            Tile* tile = load_tile_to_fill(floater->image, column, row);
            if (!tile)
                return nullptr;
            // Only covered runs are painted below, so the tile starts out clear but already in the
            // part's color.
            std::fill_n(tile->pixels, tile_side * tile_side, with_coverage(color, 0));
            const int top = bounds.top + row * tile_side, left = bounds.left + column * tile_side;
            for_each_run(shape, part, make_rect(top, left, top + tile_side, left + tile_side), 1, tile->pixels, tile_side,
                         [&](uint32_t* run, int count, int coverage) { std::fill_n(run, count,
                                                                                   with_coverage(color, coverage)); });
        }
    }
    floater->name = shape.name;
    floater->look = {.method = int16_t(composite_method_of(shape, part)), .opacity = opacity_of(shape, part),
                     .floater_mask_on = true};
    floater->selection.feather_margin = margin * fixed_one;
    floater->selection.selection_bounds = whole_picture(*floater);
    if (std::optional<Frisket> outline = shape_to_frisket(shape, part)) {
        // From document coordinates to those of the floater, which count from its top left.
        offset_frisket(*outline, -bounds.left * fixed_one, -bounds.top * fixed_one);
        floater->selection.friskets.push_back(std::move(*outline));
    }
    return floater;
}

bool render_shape_to_floaters(const Shape& shape, int margin, Owned<Picture>& fill, Owned<Picture>& stroke)
{
    if (!is_painted(shape) || shape.points.size() == 1)
        return false;
    if (shape.flags & shape_filled && !(fill = render_part(shape, ShapePart::fill, margin)))
        return false;
    // A part the shape lacks leaves its floater untouched. When the stroke fails, `fill` may
    // already be set although the result is false.
    return !has_stroke(shape) || (stroke = render_part(shape, ShapePart::stroke, margin));
}

bool shape_part_contains(const DrawnShape& drawn, ShapePart part, FixedPoint point)
{
    const auto& shape = static_cast<const Shape&>(drawn);
    if (!fixed_rect_contains_point(point, shape.fixed_bounds))
        return false;
    return part == ShapePart::fill ? shape_contains_point_by_rule(point, shape) : stroke_contains_point(point, shape);
}

void register_shape_drawing()
{
    // The casts in these hooks hold only if each DrawnShape passed in really is a Shape.
    shape_hooks.draw = [](const DrawnShape& shape, ShapePart part, const Rect& rect, int step, uint32_t* pixels, int row_width) {
        scan_convert_shape(static_cast<const Shape&>(shape), part, rect, step, pixels, row_width);
    };
    shape_hooks.render = [](DrawnShape& shape, Owned<Picture>& fill, Owned<Picture>& stroke) {
        return render_shape_to_floaters(static_cast<Shape&>(shape), 0, fill, stroke);
    };
    shape_hooks.contains = shape_part_contains;
}

}  // namespace canvora
