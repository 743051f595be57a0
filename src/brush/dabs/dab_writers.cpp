/*
 * Carries a dab's mask onto the tiles of a picture's image, its wet layer or a mask. A writer
 * first checks that the stroke's target is its own kind and returns before any change if not. Then
 * it marks the document changed and walks the tiles under the dab, calling the row driver in
 * stroke.procs for each. The driver cuts the mask into runs and hands them to the span function,
 * also in stroke.procs, so set_brush_method_procs must have chosen three that fit together.
 */
#include "brush/dabs/dab_writers.h"

#include "brush/dabs/dab.h"
#include "brush/dabs/dab_walk.h"
#include "brush/paper/paper.h"
#include "brush/paper/wet_layer.h"
#include "picture/compositing/sampling.h"
#include "picture/document/masks.h"
#include "picture/document/picture.h"
#include "picture/pixels/luminance.h"

#include <algorithm>
#include <array>
#include <bit>

namespace canvora {

void mark_document_changed()
{
    if (current_picture)
        current_picture->changed = true;
}

void Surroundings::read(const Picture& picture, const DabArea& area)
{
    const int width = area.right - area.left;
    // The buffer only grows, so a caller that keeps it between dabs seldom allocates. It may be
    // larger than the area: rows are packed by the width of this area, and what lies after them is
    // left from earlier reads.
    pixels.resize(std::max(pixels.size(), size_t(width) * (area.bottom - area.top)));
    const auto at = [&](int x, int y) { return &pixels[size_t(y - area.top) * width + (x - area.left)]; };
    const Rect inside = make_rect(std::max(area.top, 0), std::max(area.left, 0), std::min(area.bottom, picture.height),
                                  std::min(area.right, picture.width));
    visit_tiles(inside, [&](int column, int row, const Rect& part) {
        // Where no tile can be loaded, empty_tile stands in, so no pixel of the area keeps a color
        // from an earlier read.
        const Tile* tile = load_tile(picture.image, column, row);
        const uint32_t* from = (tile ? tile : &empty_tile)->pixels + part.top % tile_side * tile_side + part.left % tile_side;
        for (int y = part.top; y < part.bottom; ++y, from += tile_side)
            std::copy_n(from, rect_width(part), at(part.left, y));
    });
    // Fills what lies beyond the picture. With columns -2 to 11 and a picture 10 wide, a row that
    // crosses it gets -2 and -1 from the first loop and 10 and 11 from the second. A row above or
    // below gets all 14 from the first.
    for (int y = area.top; y < area.bottom; ++y) {
        const bool crosses = y >= inside.top && y < inside.bottom;
        for (int x = area.left; x < (crosses ? inside.left : area.right); ++x)
            *at(x, y) = get_picture_pixel(picture, x, y);
        for (int x = inside.right; crosses && x < area.right; ++x)
            *at(x, y) = get_picture_pixel(picture, x, y);
    }
}

void write_dab_image(const DabMask& mask, DabPlace place, Picture& target, const DabPaintParams& params)
{
    // The opposite of the check in write_dab_channel: of these two writers, just one paints for a
    // given target.
    if (paints_a_mask())
        return;
    place_paper_grain();
    mark_document_changed();
    for_each_dab_tile(mask, place, target, target.image,
                      [&](const DabTile& tile) { stroke.procs.drive_rows(mask, tile, params); });
}

void write_dab_wet(const DabMask& mask, DabPlace place, Picture& target, const DabPaintParams& params)
{
    if (paints_a_mask() || !target.wet.plane.table)
        return;
    place_paper_grain();
    mark_document_changed();
    mark_undo_wet_layer(stroke.undo);
    DabPaintParams wet_params = params;
    // The flag is the top byte of wet_settled, or 0 if the paint is still to diffuse. It is set in
    // a copy because the caller's parameters are const.
    wet_params.wet_flag = current_brush.method.wet_diffusion > 0 ? 0 : wet_settled >> 24;
    for_each_dab_tile(mask, place, target, target.wet.plane, [&](DabTile& tile) {
        // The pin is held while the image's tile is loaded and both are used. Without an image
        // tile the wet one stays as it was, though it has been saved for undo by then.
        const TilePin pin(tile.tile);
        tile.canvas = load_tile(target.image, tile.left / tile_side, tile.top / tile_side);
        if (tile.canvas)
            stroke.procs.drive_rows(mask, tile, wet_params);
    });
}

// The transparency of a floater lies in the top bytes of its pixels.
void write_dab_channel(const DabMask& mask, DabPlace place, Picture& target, const DabPaintParams& params)
{
    if (!paints_a_mask())
        return;
    place_paper_grain();
    mark_document_changed();
    MaskPlane* stored = stroke.mask->plane;
    DabPaintParams byte_params = params;
    // A mask holds one byte for each pixel, so the color is reduced to its luminance once here,
    // not in each span.
    byte_params.paint_color = luminance_of(params.paint_color);
    // A stored mask has its bytes side by side. In an image they are 4 apart, and the top byte of
    // a pixel comes last in memory on a little-endian machine (offset 3) and first on a big-endian
    // one (offset 0).
    byte_params.channel_step = stored ? 1 : 4;
    byte_params.channel_offset = stored || std::endian::native == std::endian::big ? 0 : 3;
    const auto drive = [&](const DabTile& tile) { stroke.procs.drive_rows(mask, tile, byte_params); };
    if (stored)
        for_each_dab_tile<uint8_t>(mask, place, target, stored->plane, drive);
    else
        for_each_dab_tile(mask, place, target, target.image, drive);
}

void paint_span_in_copy(const SpanRecord& span, const DabPaintParams& params)
{
    // A run is clipped to its tile, so it has at most tile_side pixels, and the slack takes what
    // the span function writes beyond them. The slack is never initialised and never copied back,
    // so its contents don't matter.
    std::array<uint32_t, tile_side + run_slack> pixels;
    std::copy_n(span.pixels, span.count, pixels.begin());
    SpanRecord copy = span;
    copy.pixels = pixels.data();
    stroke.procs.paint_span(copy, params);
    std::copy_n(pixels.begin(), span.count, span.pixels);
}

void drive_rows_image(const DabMask& mask, const DabTile& tile, const DabPaintParams& params)
{
    drive_rows<false>(mask, tile, params);
}

void drive_rows_image_grain(const DabMask& mask, const DabTile& tile, const DabPaintParams& params)
{
    drive_rows<true>(mask, tile, params);
}

// Reads tile.canvas for each run, so the writer must have set it; write_dab_wet skips tiles that
// have none.
void drive_rows_wet(const DabMask& mask, const DabTile& tile, const DabPaintParams& params)
{
    drive_rows<true, true>(mask, tile, params);
}

template <bool with_grain> static void drive_byte_rows(const DabMask& mask, const DabTile& tile, const DabPaintParams& params)
{
    uint8_t* const bytes = reinterpret_cast<uint8_t*>(tile.tile->pixels) + params.channel_offset;
    for_each_run(mask, tile.dab, tile.height, tile.width, [&](const ClippedRun& run) {
        // Counts stay in pixels while places are in bytes: row 2, column 5 of an image on a
        // little-endian machine begins at 2 * tile_row_bytes + 5 * 4 + 3.
        SpanRecord span = {.bytes = bytes + run.row * tile_row_bytes + run.column * params.channel_step, .count = run.count,
                           .coverage = &mask.coverage[run.coverage], .x = tile.left + run.column, .y = tile.top + run.row};
        if constexpr (with_grain)
            span.grain = get_paper_grain_row(span.x, span.y, span.count);
        stroke.procs.paint_span(span, params);
    });
}

void drive_rows_channel(const DabMask& mask, const DabTile& tile, const DabPaintParams& params)
{
    drive_byte_rows<false>(mask, tile, params);
}

void drive_rows_channel_grain(const DabMask& mask, const DabTile& tile, const DabPaintParams& params)
{
    drive_byte_rows<true>(mask, tile, params);
}

void build_color_ramp()
{
    // There is one ramp for the whole program. dab_params keeps pointing to it after the return,
    // and the next call overwrites it in place.
    static std::array<uint32_t, 256> ramp;
    const NoisePlace others = noise_place();
    set_noise_place({});                // a replay must get the same ramp, whatever was mixed before
    for (int i = 0; i < 256; ++i) {
        // Entry 51 gets about 0.2 of the paint color. The last one would get 65,536, which becomes
        // 0 in 16 bits and would give the second color instead, hence the limit.
        const int weight = std::min(mtb_fixed_ratio(i, 255), 0xFFFF);
        ramp[size_t(i)] = mix_pixels(dab_params.second_color, dab_params.paint_color, uint16_t(weight));
    }
    // Mixing elsewhere goes on with its noise as if no ramp had been built.
    set_noise_place(others);
    dab_params.color_ramp = ramp.data();
}

}  // namespace canvora
