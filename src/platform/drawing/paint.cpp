/*
 * Puts color into the pixels of a map. For whole pixels, pen_ink turns the pen's mode, colors and
 * pattern into keep and flip masks, and fill_areas cuts the areas of a shape to the visible parts
 * of the port, changes the pixels by the masks and notes the damage. For smooth edges, mix_run
 * blends a color into one row by coverage; it neither clips nor notes damage, which is left to its
 * caller. Both ways handle 32-bit colors and 8-bit grays.
 */
#include "platform/drawing/paint.h"

#include <cstring>

namespace canvora {

template <class Pixel>
static Ink::Change change_for(Ink::Change change)
{
    // A kept gray is inverted by its own bits, a replaced one takes the color's gray.
    if (sizeof(Pixel) == 1 && change.keep == 0)
        change.flip = gray_of(change.flip);
    return change;
}

template <class Pixel>
static void fill_solid(const PixMap& map, const Area& area, Ink::Change change)
{
    const Pixel keep = Pixel(change.keep), flip = Pixel(change.flip);
    const int width = area.right - area.left;
    uint8_t* row = map.pixels + ptrdiff_t(area.top) * map.row_bytes;
    for (int y = area.top; y < area.bottom; ++y, row += map.row_bytes) {
        Pixel* pixels = reinterpret_cast<Pixel*>(row) + area.left;
        if (keep == 0) {
            std::fill_n(pixels, width, flip);
        } else {
            for (int x = 0; x < width; ++x)
                pixels[x] = (pixels[x] & keep) ^ flip;
        }
    }
}

template <class Pixel>
static void fill_pattern(const PixMap& map, const Area& area, const Ink& ink)
{
    // Indexed by a bit of the pattern: 0 is a gap, 1 a dot.
    const Ink::Change changes[2] = {change_for<Pixel>(ink.gaps), change_for<Pixel>(ink.dots)};
    // Patterns are fixed to the local origin, so that a shape drawn again meets its own dots.
    const int first_h = map.bounds.left * map.scale + area.left;
    // One period of the pattern in map pixels; at scale 2 each dot is two pixels wide, and y /
    // map.scale below makes it two rows high.
    std::vector<Ink::Change> row(8 * map.scale);
    uint8_t* bytes = map.pixels + ptrdiff_t(area.top) * map.row_bytes;
    for (int y = area.top; y < area.bottom; ++y, bytes += map.row_bytes) {
        const uint8_t dots = ink.pattern[(map.bounds.top + y / map.scale) & 7];
        for (int i = 0; i < 8 * map.scale; ++i)
            row[i] = changes[dots >> (7 - i / map.scale) & 1];
        Pixel* pixels = reinterpret_cast<Pixel*>(bytes);
        // The remainder is negative left of the origin, hence the second step: with 16 entries, -3
        // becomes 13.
        size_t dot = size_t((first_h % int(row.size()) + int(row.size())) % int(row.size()));
        for (int x = area.left; x < area.right; ++x) {
            pixels[x] = (pixels[x] & Pixel(row[dot].keep)) ^ Pixel(row[dot].flip);
            dot = dot + 1 == row.size() ? 0 : dot + 1;
        }
    }
}

static void fill_area(const PixMap& map, const Area& area, const Ink& ink)
{
    const bool gray = map.pixel_size == 8;
    if (ink.pattern)
        gray ? fill_pattern<uint8_t>(map, area, ink) : fill_pattern<uint32_t>(map, area, ink);
    else
        gray ? fill_solid<uint8_t>(map, area, change_for<uint8_t>(ink.dots))
             : fill_solid<uint32_t>(map, area, ink.dots);
}

// Needs a port with a map unless there are no areas. Overlapping areas would change the common
// pixels twice, which cancels an inverting ink.
void fill_areas(Port& port, std::span<const Area> areas, const Ink& ink)
{
    if (areas.empty())
        return;
    Area bounds = areas[0];
    for (const Area& area : areas) {
        bounds = {std::min(bounds.left, area.left), std::min(bounds.top, area.top),
                  std::max(bounds.right, area.right), std::max(bounds.bottom, area.bottom)};
    }
    // A few areas are noted one by one, so that a large frame does not damage its whole inside.
    // For more, one note for each visible part of their bounds saves work but covers more than was
    // drawn.
    const bool few = areas.size() <= 4;     // such as the sides of a frame
    for (const Area& part : visible_parts(port, bounds)) {
        for (const Area& area : areas) {
            const Area common = common_area(part, area);
            if (is_empty(common))
                continue;
            fill_area(*port.map, common, ink);
            if (few)
                note_map_damage(port, common);
        }
        if (!few)
            note_map_damage(port, part);
    }
}

Ink pen_ink(const Port& port)
{
    // The flip mask spares the top byte, so inverting leaves it as it was.
    constexpr Ink::Change untouched = {0xFFFFFFFF, 0}, inverted = {0xFFFFFFFF, 0xFFFFFF};
    const Ink::Change fore = solid_ink(port.fore).dots, back = solid_ink(port.back).dots;
    Ink ink;
    switch (port.pen_mode & 3) {
    case 0: ink = {fore, back, port.pattern}; break;
    case 1: ink = {fore, untouched, port.pattern}; break;
    case 2: ink = {inverted, untouched, port.pattern}; break;
    case 3: ink = {back, untouched, port.pattern}; break;
    }
    // Must come before the pattern is dropped: with a solid pattern only `dots` counts, and mode
    // 12 then has to paint the back color.
    if (port.pen_mode & 4)
        std::swap(ink.dots, ink.gaps);
    // Without a pattern fill_area takes the plain loops, and draw_round may draw smooth edges.
    // Otherwise the ink points into the port and follows later changes of its pattern.
    if (std::memcmp(port.pattern, solid_pattern, 8) == 0)
        ink.pattern = nullptr;
    return ink;
}

static void mix_pixels(uint32_t* __restrict pixels, const uint8_t* __restrict coverage, size_t count, uint32_t color)
{
    for (size_t i = 0; i < count; ++i) {
        const uint32_t above = coverage[i] + (coverage[i] >> 7);    // 0 to 256: full means full
        const uint32_t below = 256 - above;
        // Red and blue share one word: each product fits in 16 bits, so blue cannot spill into
        // red. The top byte of the pixel is kept.
        const uint32_t red_blue = (pixels[i] & 0xFF00FF) * below + (color & 0xFF00FF) * above;
        const uint32_t green = (pixels[i] & 0x00FF00) * below + (color & 0x00FF00) * above;
        pixels[i] = (pixels[i] & 0xFF000000) | (red_blue >> 8 & 0xFF00FF) | (green >> 8 & 0x00FF00);
    }
}

static void mix_pixels(uint8_t* __restrict pixels, const uint8_t* __restrict coverage, size_t count, uint32_t color)
{
    // Signed, since the step towards the gray may go down: from 255 to 0 at coverage 128 it is
    // -255 * 129 / 256 = -128, which leaves 127.
    const int gray = gray_of(color);
    for (size_t i = 0; i < count; ++i)
        pixels[i] = uint8_t(pixels[i] + (gray - pixels[i]) * (coverage[i] + (coverage[i] >> 7)) / 256);
}

void mix_run(const PixMap& map, int left, int row, std::span<const uint8_t> coverage, uint32_t rgb)
{
    uint8_t* pixels = map.pixels + ptrdiff_t(row) * map.row_bytes;
    if (map.pixel_size == 8)
        mix_pixels(pixels + left, coverage.data(), coverage.size(), rgb);
    else
        mix_pixels(reinterpret_cast<uint32_t*>(pixels) + left, coverage.data(), coverage.size(), rgb);
}

}  // namespace canvora
