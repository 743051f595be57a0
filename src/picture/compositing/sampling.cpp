/*
 * Reads single pixels and blended samples of a picture at any position, and lays the objects of
 * the document over single points. A position is first brought inside the picture by tiled_place
 * or clamped_place, then pixel_at fetches the pixel from its tile. The means gather a point and
 * its neighbors in a ColorMean, while the bilinear samples collect four pixels in find_neighbours
 * and hand them to one of the blends. The buffer to read is a choice of the caller, so the same
 * steps serve the image, the wet layer and the state before an undo step.
 */
#include "picture/compositing/sampling.h"

#include "picture/compositing/bilinear_lanes.h"
#include "picture/compositing/object_drawing.h"
#include "picture/compositing/visible_colors.h"
#include "picture/document/object_list.h"
#include "picture/feature_hooks.h"
#include "picture/pixels/color_math.h"
#include "picture/undo/picture_rows.h"

#include <algorithm>
#include <cstring>
#if defined(__SSE2__)
#include <emmintrin.h>
#endif

namespace canvora {

constexpr uint32_t color_bits = 0x00FFFFFF;
constexpr uint32_t no_paint = 0xFFFFFFFF;

// Rounds down below zero too, where plain division rounds toward zero: -1 by 100 gives -1, and
// floor_modulo then gives 99. `by` must be positive.
static int64_t floor_divide(int64_t value, int64_t by) { return value / by - (value % by < 0); }
static int floor_modulo(int64_t value, int64_t by) { return int(value - floor_divide(value, by) * by); }

static PixelPlace clamped_place(const Picture& picture, int64_t x, int64_t y)
{
    // The inner maximum keeps the range valid for an empty picture, since std::clamp needs a lower
    // bound that isn't above the upper one.
    return {int(std::clamp<int64_t>(x, 0, std::max(picture.width - 1, 0))),
            int(std::clamp<int64_t>(y, 0, std::max(picture.height - 1, 0)))};
}

PixelPlace tiled_place(const Picture& picture, int64_t x, int64_t y)
{
    const PictureTiling& tiling = picture.tiling;
    if (!tiling.on || picture.width <= 0 || picture.height <= 0)
        return clamped_place(picture, x, y);
    // Each further copy of the picture is moved by one more offset. With 100 by 50 pixels, shifted
    // rows and an offset of 30, (10, 60) lies in copy 1, so x becomes -20 and the result is (80,
    // 10). This must come before the modulo, which loses the number of the copy.
    if (tiling.mode == TilingMode::shifted_rows)
        x -= floor_divide(y, picture.height) * tiling.offset;
    else if (tiling.mode == TilingMode::shifted_columns)
        y -= floor_divide(x, picture.width) * tiling.offset;
    return {floor_modulo(x, picture.width), floor_modulo(y, picture.height)};
}

void for_each_repeated_piece(const Picture& picture, int row, int column, size_t count, const PieceVisitor& visit)
{
    for (size_t done = 0; done < count;) {
        // Looked up anew for each piece, since with shifted columns the next copy goes on in
        // another row. In row 0 of a repeating picture 100 wide, 120 pixels from column 250 come
        // as 50 from x 50, then 70 from x 0.
        const PixelPlace place = tiled_place(picture, column + int64_t(done), row);
        const size_t piece = std::min(count - done, size_t(picture.width - place.x));
        visit(place.y, place.x, done, piece);
        done += piece;
    }
}

void read_repeated_run(const Picture& picture, int row, int column, std::span<uint32_t> out, const PieceReader& read)
{
    for_each_repeated_piece(picture, row, column, out.size(), [&](int y, int x, size_t first, size_t count) {
        read(y, x, out.subspan(first, count));
    });
}

static uint32_t pixel_at(const TiledBuffer& plane, PixelPlace place)
{
    const Tile* tile = load_tile(plane, place.x / tile_side, place.y / tile_side);
    return tile ? tile->pixels[place.y % tile_side * tile_side + place.x % tile_side] : 0;
}

uint32_t get_picture_pixel(const Picture& picture, int x, int y)
{
    return pixel_at(picture.image, tiled_place(picture, x, y));
}

uint32_t get_wet_pixel(const Picture& picture, int x, int y)
{
    // A plane without a table is not loaded from but counts as 0, and 0 is reported as no paint. A
    // tile that can't be had ends the same way.
    const uint32_t wet = picture.wet.plane.table ? pixel_at(picture.wet.plane, tiled_place(picture, x, y)) : 0;
    return wet == 0 ? no_paint : wet;
}

uint32_t get_undo_image_pixel(const Picture& picture, int x, int y)
{
    const PixelPlace place = clamped_place(picture, x, y);
    return pixel_at(buffer_before_change(picture, place.x / tile_side, place.y / tile_side), place);
}

uint8_t sample_mask_plane(const Picture& picture, const MaskPlane& plane, int x, int y)
{
    const PixelPlace place = tiled_place(picture, x, y);
    uint8_t value;
    read_plane_row(plane.plane, place.y, place.x, {&value, 1});
    return value;
}

uint32_t composite_cruiser_pixel(const Picture& floater, uint32_t below, uint32_t above)
{
    select_composite_method(floater.look)(&below, &above, 1);
    return below;
}

uint32_t composite_shape_pixel(const DrawnShape& shape, ShapePart part, uint32_t below, uint32_t above)
{
    const uint16_t opacity = part == ShapePart::fill ? shape.fill_opacity : shape.stroke_opacity;
    select_shape_composite(composite_method_of(shape, part), opacity)(&below, &above, 1);
    return below;
}

// What the functions below lay over `pixel` at a point of the document.

static bool is_at(const Cruiser& object, int x, int y)
{
    const Rect& bounds = object.bounds;
    return x >= bounds.left && x < bounds.right && y >= bounds.top && y < bounds.bottom;
}

static uint32_t lay_floater(const Picture& floater, const Rect& bounds, int x, int y, uint32_t pixel)
{
    return composite_cruiser_pixel(floater, pixel, get_picture_pixel(floater, x - bounds.left, y - bounds.top));
}

static uint32_t lay_shape(const DrawnShape& shape, ShapePart part, int x, int y, uint32_t pixel, bool over_canvas)
{
    const bool fill = part == ShapePart::fill;
    // An existing render is used in place of the outline. Its own bounds decide, and outside them
    // this part adds nothing.
    if (const Picture* render = (fill ? shape.fill_render : shape.stroke_render).get())
        return is_at(*render, x, y) ? lay_floater(*render, render->bounds, x, y, pixel) : pixel;
    // The flag and the opacity are checked first, so the hook is asked only about parts that can
    // show. It gets the point with 16 fraction bits: 3 becomes 0x30000.
    const bool drawn = shape.flags & (fill ? shape_filled : shape_stroked) &&
                       (fill ? shape.fill_opacity : shape.stroke_opacity) != 0 &&
                       shape_hooks.contains(shape, part, {x << 16, y << 16});
    if (!drawn)
        return pixel;
    const uint32_t color = fill ? shape.fill_color : shape.stroke_color;
    // Without a canvas there is nothing to blend with, so the plain color replaces what was
    // gathered so far.
    return over_canvas ? composite_shape_pixel(shape, part, pixel, color) : color;
}

static uint32_t lay_objects(const Group& group, int x, int y, uint32_t pixel, bool over_canvas)
{
    // The walk goes from back to front and each object is laid over the result so far, so its
    // order decides the outcome. Within a shape the stroke comes after the fill and covers it.
    ObjectWalk walk = begin_object_walk(group.objects);
    while (const Cruiser* object = next_object_in_walk(walk)) {
        if (object->flags & object_hidden || !is_at(*object, x, y))
            continue;
        if (object->kind == ObjectKind::image) {
            pixel = lay_floater(static_cast<const Picture&>(*object), object->bounds, x, y, pixel);
        } else if (object->kind == ObjectKind::shape) {
            for (const ShapePart part : {ShapePart::fill, ShapePart::stroke})
                pixel = lay_shape(static_cast<const DrawnShape&>(*object), part, x, y, pixel, over_canvas);
        } else if (const Picture* shown = static_cast<const DrawnPluginFloater&>(*object).picture.get();
                   shown && over_canvas) {
            // Whatever is neither image nor shape is taken for a plug-in floater, so a new kind
            // needs its own branch above this one.
            pixel = lay_floater(*shown, object->bounds, x, y, pixel);
        }
    }
    return pixel;
}

uint32_t get_composite_pixel(const Picture& picture, int x, int y)
{
    return lay_objects(picture, x, y, get_picture_pixel(picture, x, y), true);
}

uint32_t get_floaters_pixel(const Group& group, int x, int y)
{
    // Bounds are in document coordinates, so the corner of the group is added here; lay_floater
    // takes off the corner of each object again.
    return lay_objects(group, x + group.bounds.left, y + group.bounds.top, no_paint, false);
}

// A mean of pixels, channel by channel, of the levels or of their densities as dye.
struct ColorMean {
    bool as_dye;
    int sums[3] = {};
    int count = 0;

    void add(uint32_t pixel)
    {
        for (int i = 0; i < 3; ++i) {
            const int level = pixel >> 8 * i & 255;
            sums[i] += as_dye ? density_table[level] : level;
        }
        ++count;
    }

    uint32_t color() const
    {
        // Half the count, rounded up, is added before dividing: a sum of 10 over four pixels gives
        // (10 + 2) / 4 = 3. A single pixel gets nothing added, or its level would rise by 1. The
        // count must not be 0.
        const int rounding = count > 1 ? (count + 1) / 2 : 0;
        uint32_t result = 0;
        for (int i = 0; i < 3; ++i) {
            const int mean = (sums[i] + rounding) / count;
            result |= uint32_t(as_dye ? level_of_density(mean) : mean) << 8 * i;
        }
        return result;
    }
};

// `counts` tells whether a pixel is included in the mean.
template <typename GetPixel, typename Counts>
static uint32_t average_around(int x, int y, Fixed radius, bool as_dye, GetPixel&& get_pixel, Counts&& counts)
{
    const uint32_t center = get_pixel(x, y);
    if (radius < 0x18000)
        return center;
    // Half the radius, rounded to whole pixels: 5 gives 3, and 1.5, the smallest that gets here,
    // gives 1. So the neighbors never fall on the center.
    const int distance = int((int64_t(radius) / 2 + 0x8000) >> 16);
    ColorMean mean{as_dye};
    for (const uint32_t pixel : {get_pixel(x - distance, y), get_pixel(x + distance, y), get_pixel(x, y - distance),
                                 get_pixel(x, y + distance)}) {
        if (counts(pixel))
            mean.add(pixel);
    }
    // The center joins when it counts itself or when no neighbor did, so color() never divides by
    // zero.
    if (counts(center) || mean.count == 0)
        mean.add(center);
    return mean.color();
}

// Tells which pixels count in a mean of what is being painted. Those that nobody sees lend no color.
static auto lets_be_painted(const Picture& picture)
{
    const MaskMode side = frisket_draw_mode_value(&picture);
    // Only this exact top byte is left out: with `inside`, 255 drops out while 254 still counts in
    // full.
    const uint32_t left_out = side == MaskMode::inside ? 255 : 0;
    return [&picture, side, left_out](uint32_t pixel) {
        return (side == MaskMode::off || pixel >> 24 != left_out) && !is_hidden(picture, pixel);
    };
}

template <uint32_t get_pixel(const Picture&, int, int)>
static uint32_t average_of_picture(const Picture& picture, int x, int y, Fixed radius, bool is_painted)
{
    const auto pixel_at_place = [&](int px, int py) { return get_pixel(picture, px, py); };
    if (is_painted)
        return average_around(x, y, radius, false, pixel_at_place, lets_be_painted(picture));
    return average_around(x, y, radius, false, pixel_at_place, [](uint32_t) { return true; });
}

uint32_t average_picture_pixels(const Picture& picture, int x, int y, Fixed radius, bool is_painted)
{
    return average_of_picture<get_picture_pixel>(picture, x, y, radius, is_painted);
}

uint32_t average_composite_pixels(const Picture& picture, int x, int y, Fixed radius, bool is_painted)
{
    return average_of_picture<get_composite_pixel>(picture, x, y, radius, is_painted);
}

uint32_t get_painted_pixel(const PaintedPlane& plane, int x, int y)
{
    // A mask goes before wet_layer if both are set. Its value fills three channels, so 0x80
    // becomes 0x808080 with top byte 0.
    if (plane.mask)
        return sample_mask_plane(plane.picture, *plane.mask, x, y) * 0x010101u;
    return plane.wet_layer ? get_wet_pixel(plane.picture, x, y) : get_picture_pixel(plane.picture, x, y);
}

uint32_t average_picture_pixels_dye(const PaintedPlane& plane, int x, int y, Fixed radius)
{
    const auto get_pixel = [&](int px, int py) { return get_painted_pixel(plane, px, py); };
    // The grays of a mask have top byte 0, which lets_be_painted can take for pixels to leave out,
    // so here all of them count.
    if (plane.mask)
        return average_around(x, y, radius, true, get_pixel, [](uint32_t) { return true; });
    return average_around(x, y, radius, true, get_pixel, lets_be_painted(plane.picture));
}

// `buffer_of(tile column, tile row)` tells where the pixels of a tile are.
template <typename BufferOf>
static BilinearNeighbours find_neighbours(const Picture& picture, Fixed x, Fixed y, bool tiles, BufferOf&& buffer_of)
{
    const auto place_of = tiles ? tiled_place : clamped_place;
    // Taking off half a pixel leads to the upper left of the four centers. An x of 10.75 becomes
    // 10.25: column 10, with a fraction of 8,192 out of 32,768 toward column 11.
    int64_t left = int64_t(x) - 0x8000, top = int64_t(y) - 0x8000;
    if (!tiles) {
        // Up to the last pixel but one, and almost all the way from there to the last.
        left = std::clamp<int64_t>(left, 0, std::max((int64_t(picture.width) << 16) - 0x10001, int64_t(0)));
        top = std::clamp<int64_t>(top, 0, std::max((int64_t(picture.height) << 16) - 0x10001, int64_t(0)));
    }
    BilinearNeighbours result;
    result.x_fraction = int(left >> 1 & 0x7FFF);
    result.y_fraction = int(top >> 1 & 0x7FFF);
    left >>= 16;
    top >>= 16;

    const PixelPlace place = place_of(picture, left, top);
    const int column = place.x % tile_side, row = place.y % tile_side;
    // The short way needs all four pixels in one tile and inside the picture. In the last column
    // or row the next pixel is a wrapped or repeated one, even where the tile has room left.
    const bool in_one_tile = column < tile_side - 1 && row < tile_side - 1 && place.x < picture.width - 1 &&
                             place.y < picture.height - 1;
    if (in_one_tile) {
        const int tile_column = place.x / tile_side, tile_row = place.y / tile_side;
        if (const Tile* tile = load_tile(buffer_of(tile_column, tile_row), tile_column, tile_row)) {
            const uint32_t* pixel = tile->pixels + row * tile_side + column;
            result.upper = {pixel[0], pixel[1]};
            result.lower = {pixel[tile_side], pixel[tile_side + 1]};
        }
        return result;
    }
    // Each pixel is mapped by itself, as its neighbor may wrap to the far side and lie in another
    // tile. Its value is copied out before the next load, which may evict this tile.
    const auto pixel = [&](int right, int down) {
        const PixelPlace at = place_of(picture, left + right, top + down);
        return pixel_at(buffer_of(at.x / tile_side, at.y / tile_side), at);
    };
    result.upper = {pixel(0, 0), pixel(1, 0)};
    result.lower = {pixel(0, 1), pixel(1, 1)};
    return result;
}

static BilinearNeighbours neighbours_in(const Picture& picture, const TiledBuffer& plane, Fixed x, Fixed y, bool tiles)
{
    // The return type is written out because the lambda would otherwise return a copy of the
    // buffer.
    return find_neighbours(picture, x, y, tiles, [&](int, int) -> const TiledBuffer& { return plane; });
}

BilinearNeighbours get_bilinear_neighbours(const Picture& picture, bool wet_layer, Fixed x, Fixed y)
{
    // Gives the wet plane's pixels as stored: a place without paint is 0 here, not all bits set as
    // from get_wet_pixel.
    return neighbours_in(picture, wet_layer ? picture.wet.plane : picture.image, x, y, picture.tiling.on);
}

static uint32_t to_pixel(Lanes lanes)
{
#if defined(__SSE2__)
    // Packing limits each lane to 0 to 255, as the clamp in the other branch does, so no lane
    // spills into the next byte.
    return uint32_t(_mm_cvtsi128_si32(_mm_packus_epi16(__m128i(lanes), __m128i(lanes))));
#else
    uint32_t pixel = 0;
    for (int i = 0; i < 4; ++i)
        pixel |= uint32_t(std::clamp<int>(lanes[i], 0, 255)) << 8 * i;
    return pixel;
#endif
}

uint32_t blend_four_pixels(const BilinearNeighbours& pixels) { return to_pixel(blend_lanes(pixels, 1, false)); }

// The lanes hold 32 times the level, and adding 16 rounds to the nearest: 3,216, or 100.5, gives
// 101. The same shift in blend() lacks this and gives 100.
uint32_t blend_to_nearest(const BilinearNeighbours& pixels) { return to_pixel((blend_lanes(pixels, 64, true) + 16) >> 5); }

static uint32_t blend(const BilinearNeighbours& pixels)
{
    return fast_blending ? to_pixel(blend_lanes(pixels, 64, true) >> 5) : blend_four_pixels(pixels);
}

static FinePixel blend_fine(const BilinearNeighbours& pixels)
{
    const Lanes lanes = blend_fine_lanes(pixels, fast_blending);
    FinePixel result;
    std::memcpy(&result, &lanes, sizeof result);
    return result;
}

uint32_t sample_picture_bilinear(const Picture& picture, Fixed x, Fixed y)
{
    return blend(neighbours_in(picture, picture.image, x, y, picture.tiling.on)) & color_bits;
}

uint32_t sample_picture_bilinear_clamped(const Picture& picture, Fixed x, Fixed y)
{
    return blend(neighbours_in(picture, picture.image, x, y, false));
}

uint32_t sample_undo_image_bilinear(const Picture& picture, Fixed x, Fixed y)
{
    // The buffer is asked for by tile, so four pixels around a tile border may come from different
    // buffers.
    return blend(find_neighbours(picture, x, y, false, [&](int column, int row) -> const TiledBuffer& {
        return buffer_before_change(picture, column, row);
    }));
}

FinePixel sample_picture_bilinear_fine(const Picture& picture, Fixed x, Fixed y)
{
    FinePixel pixel = sample_picture_bilinear_fine_alpha(picture, x, y);
    pixel[3] = 0;
    return pixel;
}

FinePixel sample_picture_bilinear_fine_alpha(const Picture& picture, Fixed x, Fixed y)
{
    return blend_fine(neighbours_in(picture, picture.image, x, y, picture.tiling.on));
}

}  // namespace canvora
