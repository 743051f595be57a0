/*
 * Builds the pixels of a view one tile at a time. plan_canvas or plan_plain_canvas first settles,
 * for a whole run of tiles, what is shown and which combiner mixes it; compose_canvas_tile then
 * follows that plan for each tile. There the canvas, with its wet paint or replaced by a mask,
 * goes through the combiner, and mask colors, objects, grid and output preview are laid over the
 * result in that order. The buffers are static and shared between calls, so the pixels of one tile
 * must be used before the next is composed.
 */
#include "picture/view/canvas_tiles.h"

#include "picture/compositing/compositing.h"
#include "picture/compositing/object_layers.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/pixels/color_luts.h"
#include "picture/pixels/color_math.h"
#include "picture/view/canvas_overlays.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

namespace canvora {

// Here these are read while a plan is made, not while tiles are composed, so a change needs a new
// plan to be seen.
bool canvas_grid_shown = false, tracing_paper_on = false, clone_source_in_place = true;
// Compared by address alone. plan_canvas leaves color adjustments, Tracing Paper and the grid out
// for this picture.
const Picture* brush_look_preview = nullptr;

using TilePixels = std::array<uint32_t, tile_pixels>;
// Two buffers are needed because a combiner reads its input from this one while it writes to the
// other.
alignas(64) static TilePixels canvas;   // a canvas tile that was changed, in full size
alignas(64) static TilePixels composed; // in the size in which it is seen

// The sizes must be equal because the source's tiles are fetched by the same column and row as the
// canvas tiles, without an offset.
bool fits_clone_source(const Picture& document)
{
    const Picture* source = clone_source_picture;
    return source && source != &document && clone_source_in_place && source->width == document.width &&
           source->height == document.height;
}

static void plan_tracing(CanvasPlan& plan)
{
    // The index is the number of traced frames, which must stay within 0 to 4: none gives null and
    // leaves the canvas as it is, two give combine_tile_rows_sum3, for the canvas and two frames.
    static constexpr TileRowCombiner* by_frames[] = {nullptr, combine_tile_rows_average2, combine_tile_rows_sum3,
                                                     combine_tile_rows_sum4, combine_tile_rows_sum5};
    const Picture& picture = *plan.picture;
    // A fitting clone source goes before movie frames; the two aren't mixed.
    if (fits_clone_source(picture)) {
        plan.shining[0] = clone_source_picture;
        plan.combine = combine_tile_rows_average2;
    } else {
        plan.combine = by_frames[movie_hooks.frames_to_trace(picture, plan.shining)];
    }
}

static void plan_objects(CanvasPlan& plan)
{
    ObjectWalk walk = begin_object_walk(plan.picture->objects);
    while (const Cruiser* object = next_object_in_walk(walk)) {
        if (object->flags & object_hidden)
            continue;
        mtb_union_rect(plan.objects, object->bounds, plan.objects);
        // Noted once here, so that compose_canvas_tile needn't search the object list for a cover
        // at each tile when there can't be one.
        plan.has_covering_floaters |= object->kind == ObjectKind::image && !cruiser_needs_blending(*object);
    }
}

// The cases exclude each other in a fixed order: a mask shown in gray, then an adjustment within a
// selection, then Tracing Paper, and last an adjustment of the whole canvas.
CanvasPlan plan_canvas(const Picture& picture, int step)
{
    CanvasPlan plan;
    plan.picture = &picture;
    plan.step = step;
    const bool plain = &picture == brush_look_preview;
    if (picture.look.show_mask && picture.masks.image_hidden && !picture.masks.overlay)
        plan.gray_plane = find_visible_mask_plane(picture);
    const bool adjusting = !luts_identity && !plain && &picture == current_picture;
    const Mask* mask = get_current_mask(&picture);
    // With a stored mask as the current one, the adjustment belongs to that mask and not to the
    // colors.
    const bool adjusts_plane = adjusting && mask && mask->kind == MaskKind::stored;
    // If a mask is shown in gray, it has to be the one being adjusted, which needn't be the one
    // found above.
    if (adjusts_plane && plan.gray_plane)
        plan.gray_plane = mask->plane;
    plan.mask_overlay = picture.look.show_mask && !picture.masks.image_hidden && picture.masks.overlay;
    // With a gray plane the object bounds stay empty, so that no objects are laid over the mask.
    if (!plan.gray_plane)
        plan_objects(plan);

    // The tables reach as far as the effect will.
    const Selection selection = query_selection(&picture);
    // A current object takes the adjustment in place of the canvas; use_luts below is then false.
    if (adjusting && !adjusts_plane)
        plan.adjusted = picture.current_cruiser;
    // The tables apply only if what they change is what is seen: a mask while a plane is shown, or
    // the colors while none is. Adjusting a mask while the colors are shown leaves the canvas as
    // it is.
    const bool use_luts = adjusting && !plan.adjusted && adjusts_plane == (plan.gray_plane != nullptr);
    if (plan.gray_plane) {
        // One of these has to be set, since show_plane puts the mask into the top byte of each
        // pixel, where it isn't yet visible as gray.
        plan.combine = use_luts ? combine_tile_rows_alpha_lut : combine_tile_rows_alpha_gray;
    } else if (use_luts && selection) {
        // An unmasked selection needs no blending, so its rectangle alone limits the effect.
        plan.combine = selection.unmasked ? combine_tile_rows_lut : combine_tile_rows_lut_blend;
        plan.combined_area = selection.unmasked ? picture.selection.target_rect : picture.selection.selection_bounds;
    } else if (tracing_paper_on && !plain) {
        plan_tracing(plan);
    }
    // Reached without a selection, and also when Tracing Paper found nothing to trace. A tracing
    // combiner that was set stays, and the tables are then left out.
    if (!plan.combine && use_luts)
        plan.combine = combine_tile_rows_lut;

    plan.grid = canvas_grid_shown && !plain;
    plan.output_preview = picture.output_preview && plugin_hooks.output_preview_chosen();
    return plan;
}

CanvasPlan plan_plain_canvas(const Picture& picture, int step)
{
    CanvasPlan plan;
    plan.picture = &picture;
    plan.step = step;
    // The tables can reach the current object here, but not the canvas, whose combiner stays null.
    plan.adjusted = luts_identity ? nullptr : picture.current_cruiser;
    plan_objects(plan);
    return plan;
}

// A floater under which nothing else of the part is seen.
static const Cruiser* find_cover(const CanvasPlan& plan, const Rect& part)
{
    const Cruiser* cover = nullptr;
    ObjectWalk walk = begin_object_walk(plan.picture->objects);
    while (const Cruiser* object = next_object_in_walk(walk)) {
        const Rect& r = object->bounds;
        if (object->kind == ObjectKind::image && r.top <= part.top && r.left <= part.left && r.bottom >= part.bottom &&
            r.right >= part.right && !cruiser_needs_blending(*object))
            cover = object;
    }
    return cover;
}

// The part of a tile in its full size, where it can be changed.
static PixelGrid copy_to_canvas(const uint32_t* tile, const Rect& part, int step)
{
    // The copy keeps each pixel at its place in the tile, so callers can index this buffer and a
    // loaded tile alike.
    const int first = part.top % tile_side * tile_side + part.left % tile_side;
    // Rows between the steps keep what an earlier tile left there, so whoever reads the copy must
    // use the same step.
    for (int y = 0; y < rect_height(part); y += step)
        std::memcpy(&canvas[size_t(first + y * tile_side)], tile + first + y * tile_side, size_t(rect_width(part)) * 4);
    return {part, &canvas[size_t(first)], tile_side, step};
}

// Replaces the top byte of each pixel by the mask and keeps the colors below it.
static void show_plane(const MaskPlane& plane, const PixelGrid& grid)
{
    const int width = rect_width(grid.area);
    for (int y = 0; y < rect_height(grid.area); y += grid.step) {
        uint32_t* pixels = grid.pixels + y * tile_side;
        uint8_t mask[tile_side];
        read_plane_row(plane.plane, grid.area.top + y, grid.area.left, {mask, size_t(width)});
        for (int i = 0; i < width; ++i)
            pixels[i] = (pixels[i] & 0xFFFFFF) | uint32_t(mask[i]) << 24;
    }
}

// Returns the start of a full-size tile, not of the part. The loaded tile itself is handed out if
// nothing changes it; otherwise a copy is, so that the document's own pixels stay untouched.
static const uint32_t* read_canvas(const CanvasPlan& plan, int column, int row, const Rect& part)
{
    const Picture& picture = *plan.picture;
    const Tile* tile = load_tile(picture.image, column, row);
    if (!tile)
        tile = &empty_tile;
    // Tested before wet paint, so a mask shown in gray has no paint over it.
    if (plan.gray_plane)
        show_plane(*plan.gray_plane, copy_to_canvas(tile->pixels, part, plan.step));
    else if (has_wet_paint(picture, part))
        lay_wet_layer(picture, copy_to_canvas(tile->pixels, part, plan.step));
    else if (plan.shining[0])           // whose tiles may take the place of this one
        copy_to_canvas(tile->pixels, part, plan.step);
    else
        return tile->pixels;
    return canvas.data();
}

static void subsample_tile(const uint32_t* tile, const PixelGrid& grid)
{
    // With step 2, a part 8 pixels wide gives 4 pixels, taken from columns 0, 2, 4 and 6 of the
    // part.
    const int step = grid.step, count = rect_width(grid.area) / step;
    tile += grid.area.top % tile_side * tile_side + grid.area.left % tile_side;
    uint32_t* out = grid.pixels;
    for (int rows = rect_height(grid.area) / step; rows > 0; --rows, tile += step * tile_side, out += grid.row_width) {
        fetch_ahead(tile, count * step, step);
        if (step == 1) {
            std::memcpy(out, tile, size_t(count) * 4);
            continue;
        }
        for (int i = 0; i < count; ++i)
            out[i] = tile[i * step];
    }
}

// What a brush would copy from the clone source: its wet paint and objects, too.
static const uint32_t* read_shining(const Picture& picture, const Tile* tile, const Rect& part)
{
    alignas(64) static TilePixels flattened;
    Rect inside;
    const uint32_t* pixels = (tile ? tile : &empty_tile)->pixels;
    // With nothing to lay over it, the loaded tile can be used directly and the copy is saved.
    const bool flat = list_is_empty(picture.objects) && !has_wet_paint(picture, part);
    if (flat || !mtb_intersect_rect(part, whole_picture(picture), inside))
        return pixels;
    // Compositing writes over its target, so it works on a copy and not on the tile that belongs
    // to the source.
    std::memcpy(flattened.data(), pixels, sizeof flattened);
    const int first = inside.top % tile_side * tile_side + inside.left % tile_side;
    composite_picture_rect(picture, inside, &flattened[size_t(first)], tile_side);
    return flattened.data();
}

static void combine(const CanvasPlan& plan, const uint32_t* canvas_pixels, int column, int row, const Rect& part)
{
    // Combiners count from the tile's corner: a part that begins 10 rows below the top of its tile
    // gets 10 as its top, whatever the tile's row.
    const Rect in_tile = make_rect(part.top - row * tile_side, part.left - column * tile_side,
                                   part.bottom - row * tile_side, part.right - column * tile_side);
    const uint32_t* tiles[5] = {canvas_pixels};
    // Loading the next picture's tile may evict an earlier one, so the pins have to live until the
    // combiner has run.
    std::vector<TilePin> pins;
    // The first null ends the list, so a plan must fill `shining` from the front without gaps.
    for (int i = 0; i < 4 && plan.shining[i]; ++i) {
        const Tile* tile = load_tile(plan.shining[i]->image, column, row);
        pins.emplace_back(tile);
        tiles[i + 1] = read_shining(*plan.shining[i], tile, part);
    }
    plan.combine(tiles, composed.data(), tile_side / plan.step, plan.step, in_tile);
}

// Around those pixels of the rectangle that a reduced view shows.
static Rect on_steps(const Rect& r, int step)
{
    // Rounds up to a shown position. With step 4, columns 5 to 9 become 8 to 12, the one reduced
    // pixel that shows column 8; columns 5 to 8 become empty, as none of them is shown.
    const auto next = [&](int position) { return std::min((std::max(position, 0) + step - 1) / step * step, int(INT16_MAX)); };
    return make_rect(next(r.top), next(r.left), next(r.bottom), next(r.right));
}

// Tints what each mask that is shown selects.
static void overlay_mask_planes_on_tile(const Picture& picture, const PixelGrid& grid)
{
    const int width = rect_width(grid.area), count = width / grid.step;
    for (const MaskPlane& plane : picture.masks.planes) {
        if (!plane.shown)
            continue;
        // One row of the plain color serves all rows of the plane; the weights alone differ from
        // pixel to pixel.
        std::array<uint32_t, tile_side> colors;
        colors.fill(plane.color & 0xFFFFFF);
        for (int y = grid.area.top; y < grid.area.bottom; y += grid.step) {
            uint8_t mask[tile_side];
            uint16_t weights[tile_side];
            read_plane_row(plane.plane, y, grid.area.left, {mask, size_t(width)});
            for (int i = 0; i < count; ++i)
                weights[i] = uint16_t(plane.opacity / 255 * (255 - mask[i * grid.step]));
            mix_run(grid.pixels + (y - grid.area.top) / grid.step * grid.row_width, colors.data(), weights, count);
        }
    }
}

ComposedTile compose_canvas_tile(const CanvasPlan& plan, int column, int row, const Rect& part)
{
    const int step = plan.step, width = tile_side / step;
    // The part's place in the reduced tile: with step 4, row 8 of the tile is row 2 here.
    const int first = part.top % tile_side / step * width + part.left % tile_side / step;
    const PixelGrid grid = {part, &composed[size_t(first)], width, step};
    Rect shared;
    const bool has_objects = mtb_intersect_rect(part, plan.objects, shared);
    // Under a cover the canvas isn't even loaded. `composed` then still holds an earlier tile,
    // which the objects have to paint over completely.
    const Cruiser* cover = has_objects && plan.has_covering_floaters ? find_cover(plan, part) : nullptr;
    if (!cover) {
        const uint32_t* pixels = read_canvas(plan, column, row, part);
        if (plan.combined_area) {
            // The whole part is filled first, since the combiner then replaces just the pixels
            // inside the area.
            subsample_tile(pixels, grid);
            if (mtb_intersect_rect(part, on_steps(*plan.combined_area, step), shared))
                combine(plan, pixels, column, row, shared);
        } else if (plan.combine) {
            combine(plan, pixels, column, row, part);
        } else {
            // The quickest way: nothing will be drawn on the tile, so it is returned without a
            // copy, with the row width of a full tile. Every later step that writes needs its own
            // test here, or it would write into nothing that is shown.
            if (step == 1 && !has_objects && !plan.mask_overlay && !plan.grid && !plan.output_preview)
                return {pixels, tile_side};
            subsample_tile(pixels, grid);
        }
        if (plan.mask_overlay)
            overlay_mask_planes_on_tile(*plan.picture, grid);
    }
    if (has_objects) {
        ObjectRules rules;
        rules.on_screen = true;
        rules.adjusted = plan.adjusted;
        lay_objects(*plan.picture, grid, rules);
    }
    if (plan.grid)
        ruler_hooks.draw_grid(grid.area, grid.step, grid.pixels, grid.row_width);
    // Comes last, so that it converts the objects and the grid as well.
    if (plan.output_preview)
        plugin_hooks.preview_output(grid.pixels, rect_width(part) / step, rect_height(part) / step, width);
    return {composed.data(), width};
}

}  // namespace canvora
