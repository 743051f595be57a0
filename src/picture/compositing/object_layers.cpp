/*
 * Lays floaters, shapes and wet paint over a canvas, at full size or for a reduced view.
 * lay_objects walks the list and sends visible objects to lay_shape or lay_floater; floaters and
 * rendered shapes meet in lay_picture, which goes through the tiles of the floater and blends run
 * by run. The canvas may still be in its tile, described by CanvasRows: the first object can then
 * blend straight from there, and what it doesn't reach is copied before the next one. Wet paint
 * belongs under the objects, so lay_wet_layer has to run before lay_objects.
 */
#include "picture/compositing/object_layers.h"

#include "foundation/basics/random.h"
#include "picture/compositing/object_drawing.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/object_list.h"
#include "picture/feature_hooks.h"
#include "picture/pixels/color_luts.h"

#include <cstring>

namespace canvora {

const Picture* picture_of_object(const Cruiser& object)
{
    // An image object is itself a Picture. A plug-in floater only owns one, and the result is null
    // while it has none.
    if (object.kind == ObjectKind::image)
        return static_cast<const Picture*>(&object);
    if (object.kind == ObjectKind::plugin_floater)
        return static_cast<const DrawnPluginFloater&>(object).picture.get();
    return nullptr;
}

// A part of the document on the grid: the pixels at and after the given edges.
static Rect on_grid(const PixelGrid& grid, const Rect& r)
{
    const auto next = [&](int position, int origin) {
        // Rounds up to the next grid position. With origin 0 and step 4, 5 becomes 8 and 4 stays
        // 4. Since both edges are rounded alike, adjoining pieces still meet without overlap.
        return (position - origin + grid.step - 1) / grid.step * grid.step + origin;
    };
    return make_rect(next(r.top, grid.area.top), next(r.left, grid.area.left), next(r.bottom, grid.area.top),
                     next(r.right, grid.area.left));
}

static ptrdiff_t place_on_grid(const PixelGrid& grid, int row, int column)
{
    // Expects a row and column that lie on the grid. With step 2 and 100 pixels a row, a place 6
    // rows down and 10 columns across is 3 * 100 + 5 = 305.
    return ptrdiff_t(row - grid.area.top) / grid.step * grid.row_width + (column - grid.area.left) / grid.step;
}

void copy_canvas_rows(CanvasRows& canvas, const PixelGrid& grid, int rows)
{
    const int width = rect_width(grid.area);
    // Goes on from the last copied row and does nothing if `rows` is already reached. The source
    // advances by a whole tile row, so the area must lie within one tile and have a step of 1.
    for (uint32_t* to = grid.pixels + ptrdiff_t(canvas.copied) * grid.row_width; canvas.copied < rows; ++canvas.copied) {
        fetch_ahead(canvas.next, width);
        std::memcpy(to, canvas.next, size_t(width) * 4);
        canvas.next += tile_side;
        to += grid.row_width;
    }
}

// The canvas beneath a run that is `rows` long. A run over whole rows finds it in its tile, so that they needn't be copied.
static const uint32_t* canvas_beneath(CanvasRows& canvas, const PixelGrid& grid, int row, int rows, const uint32_t* run,
                                      int count)
{
    // A run that leaves part of its rows free needs the canvas there too. Those rows are copied
    // whole, and the run then blends with what is in the grid.
    if (count < rows * rect_width(grid.area)) {
        copy_canvas_rows(canvas, grid, row + rows);
        return run;
    }
    // Rows above the run are still owed to the grid. Those of the run itself are counted as copied
    // although they aren't, so the caller must write every pixel of them.
    copy_canvas_rows(canvas, grid, row);
    const uint32_t* beneath = canvas.next;
    fetch_ahead(beneath, count);
    canvas.next += rows * tile_side;
    canvas.copied += rows;
    return beneath;
}

static void copy_run(uint32_t* destination, const uint32_t*, const uint32_t* source, int count, uint16_t)
{
    // Has the form of a blend function but ignores what is beneath and the opacity. The top bytes
    // of the floater are copied along with its colors.
    std::memcpy(destination, source, size_t(count) * 4);
}

namespace {

// What happens to a floater's own pixels before they are laid.
struct Preparation {
    const uint32_t* edited = nullptr;           // colors instead of its own, in the layout of the grid
    const MaskPlane* transparency = nullptr;    // instead of its own
    bool through_luts = false, through_mask_lut = false;

    // With a step above 1 the wanted pixels have gaps between them and must be gathered first,
    // even if nothing else is changed.
    bool needed(int step) const { return step > 1 || edited || transparency || through_luts || through_mask_lut; }
};

}  // namespace

// `row` and `column` are the floater's, `place` is where the run lies in the grid.
static void prepare_run(const Preparation& how, const uint32_t* pixels, int row, int column, int step,
                        ptrdiff_t place, uint32_t* run, int count)
{
    // The order matters: own pixels, then replacement colors, which leave the top byte alone, then
    // the mask into that byte. The tables come last, so that they act on what is to be shown.
    for (int i = 0; i < count; ++i)
        run[i] = pixels[i * step];
    if (how.edited) {
        for (int i = 0; i < count; ++i)
            run[i] = (run[i] & 0xFF000000) | (how.edited[place + i] & 0xFFFFFF);
    }
    if (how.transparency) {
        uint8_t mask[tile_side];
        // The mask is read without gaps up to the last pixel used: 3 pixels at step 4 take 9
        // bytes, of which 0, 4 and 8 count. The buffer suffices because a run stays within one
        // tile of the floater.
        read_plane_row(how.transparency->plane, row, column, {mask, size_t((count - 1) * step + 1)});
        for (int i = 0; i < count; ++i)
            run[i] = (run[i] & 0xFFFFFF) | uint32_t(mask[i * step]) << 24;
    }
    if (how.through_mask_lut)
        apply_mask_lut_to_row(run, run, count);
    else if (how.through_luts)
        apply_color_luts_to_row(run, run, count);
}

// Tile by tile of the floater, so that each is asked for once.
static void lay_picture(const Picture& floater, Point place, const Rect& part, const RowBlender& blend,
                        const Preparation& how, const PixelGrid& grid, CanvasRows* canvas_or_null = nullptr)
{
    // The part in the floater's own coordinates, cut to the pixels that it has.
    Rect own = make_rect(part.top - place.v, part.left - place.h, part.bottom - place.v, part.right - place.h);
    if (!floater.image.table || !mtb_intersect_rect(own, whole_picture(floater), own))
        return;
    const int step = grid.step;
    const bool direct = !how.needed(step);
    visit_tiles(own, [&](int tile_column, int tile_row, const Rect& piece) {
        // Back to document coordinates, because the grid is counted from the area and not from the
        // floater's tiles.
        const Rect there = on_grid(grid, make_rect(piece.top + place.v, piece.left + place.h, piece.bottom + place.v,
                                                   piece.right + place.h));
        const int count = rect_width(there) / step, left = there.left - place.h;
        // In a reduced view a narrow piece can fall between two grid columns and hold no pixel to
        // lay.
        if (count <= 0)
            return;
        const Tile* tile = load_tile(floater.image, tile_column, tile_row);
        if (!tile)
            tile = &empty_tile;
        // Preparing a run may read a mask plane and so evict tiles, while `source` points into
        // this one. A direct blend loads nothing in between and needs no pin.
        const TilePin pin(direct ? nullptr : tile);
        int row = there.top - place.v;
        const uint32_t* source = tile->pixels + row % tile_side * tile_side + left % tile_side;
        ptrdiff_t index = place_on_grid(grid, there.top, there.left);
        // Rows without gaps between them go two at a time: short runs cost more.
        const int rows = rect_height(there) / step;
        // Source, canvas and destination must each run on from one row to the next, which takes a
        // piece as wide as a tile and a grid just as wide. An odd number of rows goes singly, so
        // that no pair reaches past the end.
        const int together = direct && count == tile_side && grid.row_width == tile_side && rows % 2 == 0 ? 2 : 1;
        for (int i = 0; i < rows; i += together) {
            fetch_ahead(source, together * count * step, step);
            uint32_t* laid = grid.pixels + index;
            const uint32_t* beneath = laid;
            // Asked anew for each run, since the rows above it may still have to be copied.
            if (canvas_or_null)
                beneath = canvas_beneath(*canvas_or_null, grid, row + place.v - grid.area.top, together, laid,
                                         together * count);
            if (direct) {
                blend(laid, beneath, source, together * count);
            } else {
                uint32_t run[tile_side];
                prepare_run(how, source, row, left, step, index, run, count);
                blend(laid, beneath, run, count);
            }
            row += together * step;
            source += together * step * tile_side;
            index += together * grid.row_width;
        }
    });
}

static void lay_floater(const Cruiser& object, const Picture& floater, const Rect& part, const PixelGrid& grid,
                        const ObjectRules& rules, CanvasRows* canvas_or_null)
{
    Preparation how;
    RowBlender blend = select_composite_method(floater.look);
    if (rules.edited.object == &object) {
        how.edited = rules.edited.pixels;
        if (floater.look.show_mask) {           // the effect works on the mask itself
            // Colors are copied as they are, without blending. This is possible because
            // lay_objects has already completed the canvas for an edited object.
            for (int y = part.top; y < part.bottom; ++y) {
                const ptrdiff_t index = place_on_grid(grid, y, part.left);
                std::memcpy(grid.pixels + index, how.edited + index, size_t(rect_width(part)) * 4);
            }
            return;
        }
    }
    if (rules.on_screen) {
        // A floater that blends takes its transparency from the visible mask; one that covers is
        // copied outright.
        if (cruiser_needs_blending(object))
            how.transparency = find_visible_mask_plane(floater);
        else
            blend = {copy_run, 0xFFFF};
        if (rules.adjusted == &object) {
            const Mask* mask = get_current_mask(current_picture);
            // The tables serve either colors or mask. If the current mask belongs to another
            // floater or there is none, colors are adjusted. If it is this floater's, the mask is
            // adjusted, provided it is the one shown; otherwise neither is.
            how.through_luts = !mask || mask->floater != &floater;
            how.through_mask_lut = !how.through_luts && mask->plane == how.transparency;
        }
    }
    lay_picture(floater, {object.bounds.top, object.bounds.left}, part, blend, how, grid, canvas_or_null);
}

static void lay_shape(const DrawnShape& shape, const Rect& part, const PixelGrid& grid, ObjectRules::Shapes rule)
{
    const bool marked = shape.flags & drawn_as_pixels;
    // Whole blocks: a reduced shape is drawn as one that is smaller, not with pixels left out.
    Rect blocks = on_grid(grid, make_rect(part.top - grid.step + 1, part.left - grid.step + 1, part.bottom, part.right));
    // The fill goes first, so that the stroke lies over it.
    for (const ShapePart what : {ShapePart::fill, ShapePart::stroke}) {
        const bool fill = what == ShapePart::fill;
        const Picture* render = rule == ObjectRules::Shapes::all || !marked ? nullptr
                                : (fill ? shape.fill_render : shape.stroke_render).get();
        // A render has its own bounds and composite method, so it is cut and laid by those and not
        // by the shape's.
        if (render) {
            Rect seen;
            if (mtb_intersect_rect(part, render->bounds, seen))
                lay_picture(*render, {render->bounds.top, render->bounds.left}, seen,
                            select_composite_method(render->look), {}, grid);
        } else if (shape.flags & (fill ? shape_filled : shape_stroked) &&
                   !(marked && rule == ObjectRules::Shapes::marked_rendered)) {
            shape_hooks.draw(shape, what, blocks, grid.step,
                             grid.pixels + place_on_grid(grid, blocks.top, blocks.left), grid.row_width);
        }
    }
}

void lay_objects(const Picture& document, const PixelGrid& grid, const ObjectRules& rules, CanvasRows* canvas_or_null)
{
    // Clearing the pointer makes further calls do nothing, and tells whatever is laid next to
    // blend with the grid.
    const auto copy_rest = [&] {
        if (canvas_or_null)
            copy_canvas_rows(*canvas_or_null, grid, rect_height(grid.area));
        canvas_or_null = nullptr;
    };
    if (list_is_empty(document.objects))
        return copy_rest();
    // Dissolve draws random numbers. It must not take them from the sequence of the strokes, since a replay redraws less.
    const int32_t of_strokes = random_seed();
    // The seed depends on the corner of the area alone, so composing the same area again draws the
    // same numbers. The last shift keeps it from being negative.
    const uint32_t place = (uint32_t(grid.area.top) << 16 ^ uint16_t(grid.area.left)) * 0x9E3779B1u;
    set_random_state(int32_t((place ^ place >> 15) >> 1));
    ObjectWalk walk = begin_object_walk(document.objects);
    while (const Cruiser* object = next_object_in_walk(walk)) {
        Rect part;
        // Leaves the loop rather than the function, because the canvas must still be completed and
        // the random state put back.
        if (object == rules.stop_before)
            break;
        if (object->flags & object_hidden || !mtb_intersect_rect(object->bounds, grid.area, part))
            continue;
        const Picture* floater = picture_of_object(*object);
        // Shapes are drawn into the grid and know nothing of CanvasRows, and an edited object may
        // be copied there unblended. Both need the canvas in place beforehand.
        if (!floater || rules.edited.object == object)
            copy_rest();
        if (object->kind == ObjectKind::shape)
            lay_shape(static_cast<const DrawnShape&>(*object), part, grid, rules.shapes);
        else if (floater && (rules.plugin_floaters || object->kind == ObjectKind::image))
            lay_floater(*object, *floater, part, grid, rules, canvas_or_null);
        copy_rest();                        // the next one may lie above this
    }
    copy_rest();
    set_random_state(of_strokes);
}

bool has_wet_paint(const Picture& document, const Rect& area)
{
    Rect wet;
    // The plane and the flag are asked first; the active rectangle counts only if both say that
    // there is paint.
    return document.wet.plane.table && document.wet.holds_paint &&
           mtb_intersect_rect(document.wet.active_rect, area, wet);
}

void lay_wet_layer(const Picture& document, const PixelGrid& grid)
{
    Rect wet;
    if (!has_wet_paint(document, grid.area) || !mtb_intersect_rect(document.wet.active_rect, grid.area, wet))
        return;
    wet = on_grid(grid, wet);
    visit_tiles(wet, [&](int tile_column, int tile_row, const Rect& piece) {
        // Tile edges needn't fall on the grid, so each piece is rounded again. One without a grid
        // column gets a count of 0, and its tile isn't loaded.
        const Rect part = on_grid(grid, piece);
        const int count = rect_width(part) / grid.step;
        const Tile* tile = count > 0 ? load_tile(document.wet.plane, tile_column, tile_row) : nullptr;
        if (!tile || tile == &empty_tile)
            return;
        for (int y = part.top; y < part.bottom; y += grid.step)
            composite_wet_layer_row(
                grid.pixels + ptrdiff_t(y - grid.area.top) * grid.row_width + (part.left - grid.area.left),
                tile->pixels + y % tile_side * tile_side + part.left % tile_side, count, grid.step);
    });
}

}  // namespace canvora
