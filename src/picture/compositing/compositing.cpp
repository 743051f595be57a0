/*
 * Flattens a picture into rows, columns, rectangles or single pixels, and samples it between
 * pixels for objects that need what lies behind them. The first group turns a request into a
 * PixelGrid and ObjectRules and ends in compose, which puts down the canvas, then the wet paint,
 * then the objects. Rectangles reach it in pieces of one tile each, runs as a whole. The sampler
 * goes its own way: it takes four neighbors from the canvas and blends the matching four of the
 * objects over them.
 */
#include "picture/compositing/compositing.h"

#include "picture/compositing/object_drawing.h"
#include "picture/compositing/object_layers.h"
#include "picture/compositing/sampling.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/object_list.h"

#include <algorithm>
#include <cstring>

namespace canvora {

// One tile, or one run, is composed whole before the next: what was just written is still in the cache.
static void compose(const Picture& picture, const PixelGrid& grid, const ObjectRules& rules)
{
    // Wet paint lies between canvas and objects. Where there is some, objects can't be blended
    // straight with the canvas in its tile, so the canvas has to be copied out first.
    const bool wet = has_wet_paint(picture, grid.area);
    bool laid = false;
    visit_tiles(grid.area, [&](int column, int row, const Rect& part) {
        const Tile* tile = load_tile(picture.image, column, row);
        if (!tile)
            tile = &empty_tile;
        CanvasRows canvas = {tile->pixels + part.top % tile_side * tile_side + part.left % tile_side};
        const ptrdiff_t index = ptrdiff_t(part.top - grid.area.top) * grid.row_width + (part.left - grid.area.left);
        // An area within one tile comes back as a single part equal to itself, and one call of
        // lay_objects finishes it. When the area crosses a tile edge, the parts differ from it and
        // are merely copied here.
        laid = part == grid.area && !wet;
        if (laid) {
            // Laying objects loads tiles of floaters, which may evict others. `canvas` points into
            // this tile, so it must stay in place until the call is over.
            const TilePin pin(tile);
            lay_objects(picture, grid, rules, &canvas);
        } else {
            copy_canvas_rows(canvas, {part, grid.pixels + index, grid.row_width}, rect_height(part));
        }
    });
    if (laid)
        return;
    lay_wet_layer(picture, grid);
    lay_objects(picture, grid, rules);
}

static void compose_run(const Picture& picture, const Rect& run, std::span<uint32_t> out, const ObjectRules& rules)
{
    // The row width is that of the run. A column, one pixel wide, therefore fills `out` without
    // gaps, just as a row does.
    compose(picture, {run, out.data(), rect_width(run)}, rules);
}

void composite_picture_row(const Picture& picture, int row, int column, std::span<uint32_t> out)
{
    compose_run(picture, make_rect(row, column, row + 1, column + int(out.size())), out, {});
}

static ObjectRules rules_below(const Cruiser& object)
{
    ObjectRules rules;
    // A marked shape comes from its renders or not at all, so composing never falls back to
    // drawing it as an outline.
    rules.shapes = ObjectRules::Shapes::marked_rendered;
    rules.stop_before = &object;
    return rules;
}

void composite_picture_row_below(const Picture& picture, const Cruiser& object, int row, int column,
                                 std::span<uint32_t> out)
{
    compose_run(picture, make_rect(row, column, row + 1, column + int(out.size())), out, rules_below(object));
}

void composite_picture_column_below(const Picture& picture, const Cruiser& object, int row, int column,
                                    std::span<uint32_t> out)
{
    compose_run(picture, make_rect(row, column, row + int(out.size()), column + 1), out, rules_below(object));
}

static void compose_rect(const Picture& picture, const PixelGrid& grid, const ObjectRules& rules)
{
    visit_tiles(grid.area, [&](int, int, const Rect& part) {
        // Where the piece begins in the caller's buffer. For an area from row 10, column 20, with
        // 300 pixels a row, a piece at row 12, column 25 begins at 2 * 300 + 5 = 605.
        const ptrdiff_t index = ptrdiff_t(part.top - grid.area.top) * grid.row_width + (part.left - grid.area.left);
        ObjectRules here = rules;
        // Replacement colors are laid out like the whole area, so they move along with the piece.
        // A null pointer has to stay null, since it means that nothing is replaced.
        if (here.edited.pixels)
            here.edited.pixels += index;
        compose(picture, {part, grid.pixels + index, grid.row_width}, here);
    });
}

void composite_picture_rect(const Picture& picture, const Rect& rect, uint32_t* pixels, int row_width)
{
    compose_rect(picture, {rect, pixels, row_width}, {});
}

uint32_t get_visible_pixel(const Picture& picture, int x, int y)
{
    // The point is brought to a place in the picture first, because the rectangle below must not
    // reach beyond it.
    const auto [column, row] = tiled_place(picture, x, y);
    uint32_t pixel;
    composite_picture_rect(picture, make_rect(row, column, row + 1, column + 1), &pixel, 1);
    return pixel;
}

void composite_picture_rows_clipped(const Picture& picture, const Rect& rect, uint32_t* pixels, int row_width,
                                    const EditedPixels& edited)
{
    Rect inside;
    const bool seen = mtb_intersect_rect(rect, whole_picture(picture), inside);
    if (!seen || inside != rect) {
        // Paper goes over the whole rectangle, and the part inside the picture is overwritten
        // afterwards. A rectangle that lies wholly inside skips this.
        for (int y = 0; y < rect_height(rect); ++y)
            std::fill_n(pixels + ptrdiff_t(y) * row_width, rect_width(rect), paper_color);
    }
    if (!seen)
        return;
    // With a rectangle from row -2, column -3, and rows of 10 pixels, the picture begins at 2 * 10
    // + 3 = 23. The edited colors share that layout and get the same offset.
    const ptrdiff_t index = ptrdiff_t(inside.top - rect.top) * row_width + (inside.left - rect.left);
    ObjectRules rules;
    rules.plugin_floaters = false;
    if (edited.object)
        rules.edited = {edited.object, edited.pixels + index};
    compose_rect(picture, {inside, pixels + index, row_width}, rules);
}

void composite_picture_rows_for_preview(const Picture& picture, int row, int column, std::span<uint32_t> out,
                                        const EditedPixels& edited)
{
    const int count = int(out.size());
    composite_picture_rows_clipped(picture, make_rect(row, column, row + 1, column + count), out.data(), count, edited);
}

bool cruiser_needs_blending(const Cruiser& object)
{
    // A hidden object covers nothing, so what lies beneath it is still needed.
    if (object.flags & object_hidden)
        return true;
    if (object.kind == ObjectKind::shape) {
        const auto& shape = static_cast<const DrawnShape&>(object);
        const int method = composite_method_of(shape, ShapePart::fill);
        return (shape.flags & shape_filled && shape.fill_opacity != 0xFFFF) ||
               (shape.flags & shape_stroked && shape.stroke_opacity != 0xFFFF) ||
               (method != composite_normal && method != composite_normal_again);
    }
    // Anything without a picture of its own, such as a group, counts as not blending.
    const Picture* picture = picture_of_object(object);
    if (!picture)
        return false;
    const CompositeLook& look = picture->look;
    return look.floater_mask_on || look.mask_on || look.opacity != 0xFFFF || look.method != composite_normal ||
           look.show_mask;
}

// Lays four neighbors over those beneath them.
static void lay_neighbours(BilinearNeighbours& below, const BilinearNeighbours& above, const RowBlender& blend)
{
    // The two pixels of a pair are blended as a run of two. The fractions of `below` stay as they
    // are: objects lie at whole pixels, so the position between neighbors is the same in each of
    // them.
    blend(below.upper.data(), above.upper.data(), 2);
    blend(below.lower.data(), above.lower.data(), 2);
}

static void lay_sample(BilinearNeighbours& below, const Cruiser& object, const Picture& floater, Fixed x, Fixed y)
{
    // From document to floater coordinates: 10.25 with an edge at 8 becomes 2.25. The caller tests
    // the shape's bounds, but a render is placed by its own, so the difference could fall below
    // zero without the limit.
    const auto offset = [](Fixed position, int edge) { return std::max(0, position - edge * fixed_one); };
    lay_neighbours(below,
                   get_bilinear_neighbours(floater, false, offset(x, object.bounds.left), offset(y, object.bounds.top)),
                   select_composite_method(floater.look));
}

BilinearNeighbours sample_composite_bilinear_below(Picture& picture, const Cruiser& object, Fixed x, Fixed y)
{
    BilinearNeighbours result = get_bilinear_neighbours(picture, false, x, y);
    if (picture.look.show_mask) {
        for (auto* pair : {&result.upper, &result.lower}) {
            for (uint32_t& pixel : *pair)
                pixel = (pixel >> 24) * 0x01010101;
        }
    }
    ObjectWalk walk = begin_object_walk(picture.objects);
    while (Cruiser* behind = next_object_in_walk(walk)) {
        const Rect& r = behind->bounds;
        if (behind == &object)
            break;
        // Right and bottom edges are exclusive, as in any Rect here: with a right edge of 20, x =
        // 20.0 is already outside.
        if (behind->flags & object_hidden || x < r.left * fixed_one || x >= r.right * fixed_one ||
            y < r.top * fixed_one || y >= r.bottom * fixed_one)
            continue;
        if (const Picture* floater = picture_of_object(*behind)) {
            lay_sample(result, *behind, *floater, x, y);
        } else if (behind->kind == ObjectKind::shape) {
            auto& shape = static_cast<DrawnShape&>(*behind);
            // Sampling needs pixels, so an outline is rendered on demand, marked or not. The
            // renders stay with the shape, and later samples find them there.
            if (!render_missing_parts(shape))
                continue;
            for (const Owned<Picture>* render : {&shape.fill_render, &shape.stroke_render}) {
                if (*render)
                    lay_sample(result, **render, **render, x, y);
            }
        }
    }
    if (picture.wet.plane.table && picture.wet.holds_paint) {
        const BilinearNeighbours wet = get_bilinear_neighbours(picture, true, x, y);
        composite_wet_layer_row(result.upper.data(), wet.upper.data(), 2, 1);
        composite_wet_layer_row(result.lower.data(), wet.lower.data(), 2, 1);
    }
    return result;
}

}  // namespace canvora
