/*
 * Copies, scales, blends and scrolls pixels in maps of 8-bit grays or 32-bit colors. Rectangles in
 * local units become areas in map pixels, and copy_part trims these to what the source holds, then
 * moves bytes directly or converts row by row through 32-bit runs. The functions that draw into a
 * port loop over visible_parts and record damage. mtb_copy_bits works on bare maps instead: it
 * takes just the background color from the current port and records no damage.
 */
#include "platform/drawing/paint.h"

#include <cstring>

namespace canvora {

std::unique_ptr<PixMap> mtb_new_pixmap()
{
    return std::make_unique<PixMap>();
}

// The two low bits choose how source and destination combine, and 4 inverts the source first.
// copy_transparent also has the bit for 4 set, so it has to be tested before the bits are taken
// apart.
enum CopyMode { copy_plain = 0, copy_or, copy_xor, copy_clear, copy_inverted = 4, copy_transparent = 36, copy_dithered = 64 };

static uint8_t* row_of(const PixMap& map, int y)
{
    // Here y counts map pixels from the top of the map, not local units.
    return map.pixels + ptrdiff_t(y) * map.row_bytes;
}

static int bytes_per_pixel(const PixMap& map)
{
    return map.pixel_size / 8;
}

static void gray_to_rgb(const uint8_t* __restrict grays, uint32_t* __restrict out, int count)
{
    for (int i = 0; i < count; ++i)
        out[i] = grays[i] * 0x010101u;
}

static void rgb_to_gray(const uint32_t* __restrict pixels, uint8_t* __restrict out, int count)
{
    for (int i = 0; i < count; ++i)
        out[i] = gray_of(pixels[i]);
}

// `out` needs room for twice `count` pixels.
static void double_pixels(const uint32_t* __restrict pixels, uint32_t* __restrict out, int count)
{
    for (int i = 0; i < count; ++i) {
        out[2 * i] = pixels[i];
        out[2 * i + 1] = pixels[i];
    }
}

// Combines a run with what lies below it. Black counts as all bits set, white as none.
static void combine_run(uint32_t* __restrict run, const uint32_t* __restrict below, int count, int mode, uint32_t back)
{
    // The top byte of the source is masked off, so `back` must have a zero top byte to match.
    if (mode == copy_transparent) {
        for (int i = 0; i < count; ++i)
            run[i] = (run[i] & 0xFFFFFF) == back ? below[i] : run[i];
        return;
    }
    const uint32_t inverted = mode & copy_inverted ? 0xFFFFFF : 0;
    for (int i = 0; i < count; ++i) {
        const uint32_t source = run[i] ^ inverted;
        // Black is 0 in these values, so the operations look reversed. Or becomes an and: a black
        // source gives black and a white one keeps what is below. With xor, black flips what is
        // below; with clear, black turns it white.
        switch (mode & 3) {
        case copy_plain: run[i] = source; break;
        case copy_or: run[i] = below[i] & source; break;
        case copy_xor: run[i] = below[i] ^ source ^ 0xFFFFFF; break;
        case copy_clear: run[i] = below[i] | (source ^ 0xFFFFFF); break;
        }
    }
}

namespace {

// A copy between areas of map pixels. `to` tells the scale; only parts of it are written.
struct Copy {
    // Both maps are held by reference and must outlive the copy.
    const PixMap& from;
    Area from_area;
    // The const covers the map's record, not the pixels that its pointer leads to; these are
    // written.
    const PixMap& to;
    Area to_area;
    int mode = copy_plain;
    uint32_t back = 0xFFFFFF;
};

}  // namespace

// The source position for `position` along one axis: the pixel under the center.
static int source_position(int position, int to, int to_size, int from, int from_size)
{
    // From 2 pixels to 4, the positions 0 to 3 read 0, 0, 1, 1; from 4 to 2 they read 1 and 3.
    // Equal sizes map one to one. `position` must not lie before `to`, since the division rounds
    // towards zero.
    return from + int(((2 * int64_t(position - to) + 1) * from_size) / (2 * int64_t(to_size)));
}

// Works for equal sizes and equal pixel formats, which copy_part checks before it calls this.
static void copy_unscaled(const Copy& copy, const Area& part)
{
    const int size = bytes_per_pixel(copy.from), width = part.right - part.left;
    const int x = part.left - copy.to_area.left + copy.from_area.left;
    const int down = copy.from_area.top - copy.to_area.top;
    // Within one map, rows that are still to be read are written last.
    const bool upwards = copy.from.pixels == copy.to.pixels && down < 0;
    for (int i = 0; i < part.bottom - part.top; ++i) {
        const int y = upwards ? part.bottom - 1 - i : part.top + i;
        // A sideways move within one map makes source and destination overlap in the same row,
        // which memcpy doesn't allow.
        std::memmove(row_of(copy.to, y) + ptrdiff_t(part.left) * size, row_of(copy.from, y + down) + ptrdiff_t(x) * size,
                     size_t(width) * size_t(size));
    }
}

// `columns` holds the source column for each pixel of the part's width. Its values and the rows
// reached must lie inside the source map, as copy_part arranges.
static void copy_rows(const Copy& copy, const Area& part, const std::vector<int>& columns)
{
    const int width = part.right - part.left;
    const int from_height = copy.from_area.bottom - copy.from_area.top, to_height = copy.to_area.bottom - copy.to_area.top;
    const bool plain = copy.mode == copy_plain || copy.mode == copy_dithered;
    const int from_width = copy.from_area.right - copy.from_area.left;
    const int to_width = copy.to_area.right - copy.to_area.left;
    const bool second_half = (part.left - copy.to_area.left) % 2;   // of a doubled pixel
    // Doubling writes whole pairs, so it can overshoot by one pixel at either end: a part that
    // starts at offset 1 and is 2 wide needs source columns 0 and 1, which fill 4 places.
    std::vector<uint32_t> buffer(width + 2), grays(width);
    uint32_t* run = buffer.data();
    int last_row = -1;
    for (int y = part.top; y < part.bottom; ++y) {
        uint8_t* out = row_of(copy.to, y) + ptrdiff_t(part.left) * bytes_per_pixel(copy.to);
        const int row = source_position(y, copy.to_area.top, to_height, copy.from_area.top, from_height);
        // When enlarging, the row just written is repeated. Other modes can't do this, because
        // their result depends on what lies below in each row. last_row starts at -1, which no
        // trimmed row equals, so the row above belongs to this part.
        if (row == last_row && plain) {
            std::memcpy(out, out - copy.to.row_bytes, size_t(width) * size_t(bytes_per_pixel(copy.to)));
            continue;
        }
        last_row = row;
        const uint8_t* in = row_of(copy.from, row);
        // With equal widths the columns are consecutive, so the first one is enough.
        if (copy.from.pixel_size == 8 && from_width == to_width) {
            gray_to_rgb(in + columns[0], run, width);
        } else if (copy.from.pixel_size == 8) {
            for (int i = 0; i < width; ++i)
                run[i] = in[columns[i]] * 0x010101u;
        } else if (to_width == 2 * from_width) {    // pictures on a fine screen
            // Skips the first half of a pair when the part begins in the middle of a doubled
            // pixel.
            run = buffer.data() + second_half;
            double_pixels(reinterpret_cast<const uint32_t*>(in) + columns[0], buffer.data(),
                          columns.back() - columns[0] + 1);
        } else {
            const uint32_t* pixels = reinterpret_cast<const uint32_t*>(in);
            for (int i = 0; i < width; ++i)
                run[i] = pixels[columns[i]];
        }
        if (!plain) {
            const uint32_t* below = reinterpret_cast<const uint32_t*>(out);
            // The modes combine 32-bit colors, so gray destination pixels are widened before they
            // are mixed and reduced again afterwards.
            if (copy.to.pixel_size == 8) {
                gray_to_rgb(out, grays.data(), width);
                below = grays.data();
            }
            combine_run(run, below, width, copy.mode, copy.back);
        }
        if (copy.to.pixel_size == 8)
            rgb_to_gray(run, out, width);
        else
            std::memcpy(out, run, size_t(width) * 4);
    }
}

// Writes one part of the destination; what the source map doesn't hold stays as it is.
static void copy_part(const Copy& copy, Area part)
{
    const Area& from = copy.from_area;
    const Area& to = copy.to_area;
    const int from_width = from.right - from.left, to_width = to.right - to.left;
    const int from_height = from.bottom - from.top, to_height = to.bottom - to.top;
    const Area source = map_area(copy.from, copy.from.bounds);
    // This comes first because source_position needs positions that don't lie before the
    // destination area.
    part = common_area(part, to);
    const auto row_at = [&](int y) { return source_position(y, to.top, to_height, from.top, from_height); };
    // Source positions never fall as y or x grows, so trimming both ends is enough. The source map
    // itself starts at pixel 0, as map_area measures from its bounds.
    while (part.top < part.bottom && row_at(part.top) < 0)
        ++part.top;
    while (part.top < part.bottom && row_at(part.bottom - 1) >= source.bottom)
        --part.bottom;
    const auto column_at = [&](int x) { return source_position(x, to.left, to_width, from.left, from_width); };
    while (part.left < part.right && column_at(part.left) < 0)
        ++part.left;
    while (part.left < part.right && column_at(part.right - 1) >= source.right)
        --part.right;
    if (is_empty(part))
        return;
    // Bytes can be moved as they are when nothing is scaled, converted or combined with the
    // destination.
    if (from_width == to_width && from_height == to_height && copy.from.pixel_size == copy.to.pixel_size &&
        (copy.mode == copy_plain || copy.mode == copy_dithered))
        return copy_unscaled(copy, part);
    std::vector<int> columns(part.right - part.left);
    for (int x = part.left; x < part.right; ++x)
        columns[x - part.left] = column_at(x);
    copy_rows(copy, part, columns);
}

void mtb_copy_bits(const PixMap& from, PixMap& to, const Rect& from_rect, const Rect& to_rect, int mode,
                   const Region* mask)
{
    // Empty rectangles have to stop here, since source_position divides by the size of the
    // destination.
    if (!from.pixels || !to.pixels || mtb_empty_rect(from_rect) || mtb_empty_rect(to_rect))
        return;
    // The scale comes from the full rectangles, not from the visible piece, so clipping and masks
    // don't shift the picture.
    const Copy copy = {from, map_area(from, from_rect), to, map_area(to, to_rect), mode, mtb_get_port()->back};
    Rect visible;
    if (!mtb_intersect_rect(to_rect, to.bounds, visible))
        return;
    if (!mask)
        return copy_part(copy, map_area(to, visible));
    for (const Rect& r : mask->rects) {
        Rect part;
        if (mtb_intersect_rect(r, visible, part))
            copy_part(copy, map_area(to, part));
    }
}

// `to` is in map pixels, which lets a caller place a copy between whole local units on a scaled
// map.
void copy_to_port(Port& port, const PixMap& from, const Rect& from_rect, const Area& to, int mode)
{
    if (!port.map || !from.pixels || mtb_empty_rect(from_rect) || is_empty(to))
        return;
    const Copy copy = {from, map_area(from, from_rect), *port.map, to, mode, port.back};
    // The parts live in storage that the next call of visible_parts reuses, so the body of this
    // loop must not call it.
    for (const Area& part : visible_parts(port, to)) {
        copy_part(copy, part);
        note_map_damage(port, part);
    }
}

void copy_bits_to_port(const PixMap& from, const Rect& from_rect, const Rect& to_rect)
{
    Port& port = *mtb_get_port();
    // map_area reads the map before copy_to_port can test for it, so the test is needed here too.
    if (port.map)
        copy_to_port(port, from, from_rect, map_area(*port.map, to_rect), copy_plain);
}

static void mix_argb(uint32_t* __restrict pixels, const uint32_t* __restrict above, int count)
{
    for (int i = 0; i < count; ++i) {
        // Stretches 0 to 255 onto 0 to 256, so that full opacity leaves a rest of 0 and replaces
        // the color exactly. An opacity of 128 becomes 129.
        const uint32_t opacity = above[i] >> 24, part = opacity + (opacity >> 7), rest = 256 - part;
        // Red and blue share one multiplication. The weights add up to 256, so each product fits
        // in 16 bits and blue can't carry into red.
        const uint32_t red_blue = (pixels[i] & 0xFF00FF) * rest + (above[i] & 0xFF00FF) * part;
        const uint32_t green = (pixels[i] & 0x00FF00) * rest + (above[i] & 0x00FF00) * part;
        pixels[i] = (pixels[i] & 0xFF000000) | (red_blue >> 8 & 0xFF00FF) | (green >> 8 & 0x00FF00);
    }
}

// `pixels` holds width * height values, one for each local unit, with the opacity in the top byte
// and colors not yet multiplied by it.
void draw_argb(const uint32_t* pixels, int width, int height, int h, int v)
{
    Port& port = *mtb_get_port();
    if (!port.map || width <= 0 || height <= 0)
        return;
    const PixMap& map = *port.map;
    const int scale = map.scale;
    const Area area = map_area(map, make_rect(v, h, v + height, h + width));
    const int left = (h - map.bounds.left) * scale, top = (v - map.bounds.top) * scale;
    std::vector<uint32_t> above, below;
    for (const Area& part : visible_parts(port, area)) {
        const int count = part.right - part.left;
        above.resize(count);
        below.resize(count);
        for (int y = part.top; y < part.bottom; ++y) {
            const uint32_t* row = pixels + ptrdiff_t((y - top) / scale) * width;
            // At scale 2, map columns 0 and 1 of the picture read source column 0, and 2 and 3
            // read column 1.
            for (int i = 0; i < count; ++i)
                above[i] = row[(part.left + i - left) / scale];
            if (map.pixel_size == 8) {
                uint8_t* grays = row_of(map, y) + part.left;
                gray_to_rgb(grays, below.data(), count);
                mix_argb(below.data(), above.data(), count);
                rgb_to_gray(below.data(), grays, count);
            } else {
                mix_argb(reinterpret_cast<uint32_t*>(row_of(map, y)) + part.left, above.data(), count);
            }
        }
        note_map_damage(port, part);
    }
}

void mtb_scroll_rect(const Rect& r, int dh, int dv, Region& uncovered)
{
    Port& port = *mtb_get_port();
    Rect inside;
    // Cleared first, so that the early return reports nothing to redraw.
    uncovered = {};
    if (!port.map || !port.map->pixels || (dh == 0 && dv == 0) || !mtb_intersect_rect(r, port.port_rect, inside) ||
        !mtb_intersect_rect(inside, port.map->bounds, inside))
        return;
    Region visible, moved;
    mtb_rect_region(visible, inside);
    mtb_intersect_region(visible, port.clip, visible);
    if (port.updating)
        mtb_intersect_region(visible, port.update_clip, visible);
    moved = visible;
    mtb_offset_region(moved, dh, dv);
    // Keeps the places whose old pixels were visible as well. Scrolling 0 to 100 by 10 to the
    // right fills 10 to 100 and leaves 0 to 10 as uncovered, for the caller to draw.
    mtb_intersect_region(moved, visible, moved);
    mtb_difference_region(visible, moved, uncovered);

    // Parts are moved in the order in which none covers what another still has to take.
    std::vector<Rect> parts = moved.rects;
    // Rectangles with the same top form one row, where the sideways direction decides.
    std::sort(parts.begin(), parts.end(), [&](const Rect& a, const Rect& b) {
        if (a.top != b.top)
            return dv > 0 ? a.top > b.top : a.top < b.top;
        return dh > 0 ? a.left > b.left : a.left < b.left;
    });
    for (const Rect& part : parts) {
        const Area to = map_area(*port.map, part);
        const Rect source = make_rect(part.top - dv, part.left - dh, part.bottom - dv, part.right - dh);
        // Source and destination are the same map at the same size, so this ends in copy_unscaled,
        // which copes with the overlap inside one part.
        copy_part({*port.map, map_area(*port.map, source), *port.map, to}, to);
        note_damage(port, part);
    }
}

}  // namespace canvora
