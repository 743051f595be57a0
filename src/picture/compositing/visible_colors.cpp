/*
 * Works out which pixels of a floater can be seen and keeps the colors of clear ones from
 * mattering. Which top byte means clear depends on whether the mask is inverted, so clear_top_byte
 * settles it and the others compare or combine pixels with its result. From this come the
 * rectangle of what shows, means weighted by opacity, and copies whose top byte is plain opacity.
 * spread_visible_colors instead fills clear pixels with the color of a near visible one, in one
 * pass down and one up.
 */
#include "picture/compositing/visible_colors.h"

#include "picture/document/picture.h"
#include "platform/base/cpu.h"

#include <algorithm>
#include <vector>

namespace canvora {

constexpr uint32_t top_byte = 0xFF000000, color_bits = 0x00FFFFFF;

uint32_t clear_top_byte(const Picture& floater)
{
    return floater.look.floater_mask_on && floater.look.floater_mask_inverted ? 0 : top_byte;
}

bool hides_pixels(const Picture& picture) { return !has_view(picture) && picture.look.floater_mask_on; }

bool is_hidden(const Picture& picture, uint32_t pixel)
{
    // Only wholly clear pixels are hidden; one that shows even faintly has another top byte.
    return hides_pixels(picture) && (pixel & top_byte) == clear_top_byte(picture);
}

Rect rect_of_visible_pixels(const Picture& picture)
{
    if (!hides_pixels(picture))
        return whole_picture(picture);
    const auto shows = [clear = clear_top_byte(picture)](uint32_t pixel) { return (pixel & top_byte) != clear; };
    std::vector<uint32_t> row(size_t(picture.width));
    Rect rect;
    for (int y = 0; y < picture.height; ++y) {
        read_tiled_row(picture.image, y, 0, row);
        if (const auto first = std::ranges::find_if(row, shows); first != row.end()) {
            // The base of a reverse iterator points just past the pixel found, which suits the
            // open right edge: pixels seen from column 3 to 7 give 3 and 8.
            const auto end = std::find_if(row.rbegin(), row.rend(), shows).base();
            mtb_union_rect(rect, make_rect(y, int(first - row.begin()), y + 1, int(end - row.begin())), rect);
        }
    }
    return rect;
}

CANVORA_WIDE_LOOPS bool top_bytes_differ(std::span<const uint32_t> pixels)
{
    uint32_t differences = 0;
    // A bit stays set once a pixel differs from the first in it, so one test at the end is enough.
    // An empty span gives false.
    for (size_t i = 0; i < pixels.size(); ++i)
        differences |= pixels[i] ^ pixels[0];
    return differences >> 24 != 0;
}

uint32_t weigh_by_opacity(std::span<const uint32_t> pixels, std::span<const float> weights, uint32_t clear, uint32_t mixed)
{
    float total = 0, red = 0, green = 0, blue = 0;
    for (size_t i = 0; i < pixels.size(); ++i) {
        // The exclusive or turns the top byte into opacity for both kinds of mask. With a clear
        // byte of 255, a top byte of 0x40 gives 191 and 255 gives 0, so a clear pixel adds no
        // color.
        const float weight = weights[i] * float((pixels[i] ^ clear) >> 24);
        total += weight;
        red += weight * float(pixels[i] >> 16 & 255);
        green += weight * float(pixels[i] >> 8 & 255);
        blue += weight * float(pixels[i] & 255);
    }
    return color_of_sums(red, green, blue, total, mixed);
}

bool is_opaque(const Picture& picture)
{
    const uint32_t clear = clear_top_byte(picture);
    std::vector<uint32_t> row(size_t(picture.width));
    bool opaque = true;
    for (int y = 0; hides_pixels(picture) && opaque && y < picture.height; ++y) {
        read_tiled_row(picture.image, y, 0, row);
        opaque = !top_bytes_differ(row) && (row[0] ^ clear) >> 24 == 255;
    }
    return opaque;
}

template <class Change> static bool make_changed_copy(const Picture& picture, TiledBuffer& copy, Change change)
{
    // Success with `copy` left untouched: an opaque picture needs no changed copy, so callers must
    // be ready to find none.
    if (is_opaque(picture))
        return true;
    if (!new_tiled_buffer(copy, picture.width, picture.height))
        return false;
    const uint32_t clear = clear_top_byte(picture);
    std::vector<uint32_t> row(size_t(picture.width));
    for (int y = 0; y < picture.height; ++y) {
        read_tiled_row(picture.image, y, 0, row);
        for (uint32_t& pixel : row)
            pixel = change(pixel, (pixel ^ clear) >> 24);
        if (!write_tiled_row(copy, y, 0, row))
            return false;
    }
    return true;
}

bool copy_with_opacity(const Picture& picture, TiledBuffer& copy)
{
    return make_changed_copy(picture, copy, [](uint32_t pixel, uint32_t opacity) { return opacity << 24 | (pixel & color_bits); });
}

bool copy_multiplied_by_opacity(const Picture& picture, TiledBuffer& copy)
{
    return make_changed_copy(picture, copy, [](uint32_t pixel, uint32_t opacity) {
        // Adding 127 rounds to the nearest: level 200 at opacity 191 gives 38,327 / 255 = 150.
        const auto level = [&](int shift) { return ((pixel >> shift & 255) * opacity + 127) / 255 << shift; };
        return opacity << 24 | level(0) | level(8) | level(16);
    });
}

// While colors spread, the top byte is the distance to the visible pixel from which the color came. So the
// smaller number is the nearer color.
constexpr uint32_t one_further = 0x01000000, furthest = 0xFE000000, none_yet = 0xFFFFFFFF;

// The distance stops at 254. Counting on would turn it into the 255 of none_yet and then overflow,
// making the farthest color look nearest.
static uint32_t from_beside(uint32_t pixel) { return pixel < furthest ? pixel + one_further : pixel; }

CANVORA_WIDE_LOOPS static void begin_spreading(uint32_t* row, int width, uint32_t clear)
{
    for (int i = 0; i < width; ++i)
        row[i] = (row[i] & top_byte) == clear ? none_yet : row[i] & color_bits;
}

// `beside` is the row before, in the direction in which the colors spread.
static void spread_into_row(const uint32_t* beside, uint32_t* row, int width)
{
    for (int i = 0; i < width; ++i) {
        // The smallest number wins, so at equal distance the lower color value is taken. At both
        // ends of the row the index is held inside.
        const uint32_t nearest = std::min({beside[std::max(i - 1, 0)], beside[i], beside[std::min(i + 1, width - 1)]});
        row[i] = std::min(row[i], from_beside(nearest));
    }
    // One pass to each side carries colors along the whole row. A visible pixel has distance 0 and
    // so keeps its color, as whatever arrives from beside is at least 1.
    for (int i = 1; i < width; ++i)
        row[i] = std::min(row[i], from_beside(row[i - 1]));
    for (int i = width - 2; i >= 0; --i)
        row[i] = std::min(row[i], from_beside(row[i + 1]));
}

void spread_visible_colors(std::span<uint32_t> pixels, int width, uint32_t clear)
{
    const int height = int(pixels.size()) / std::max(width, 1);
    // With equal top bytes there is nothing to spread or nowhere to spread it, and the pixels stay
    // as they are. Otherwise the top bytes hold distances afterwards, no longer the mask.
    if (height == 0 || !top_bytes_differ(pixels))
        return;
    const auto row = [&](int y) { return &pixels[size_t(y) * size_t(width)]; };
    for (int y = 0; y < height; ++y)
        begin_spreading(row(y), width, clear);
    // The first row has none before it and serves as its own neighbor, which adds only what the
    // passes along the row give anyway.
    for (int y = 0; y < height; ++y)
        spread_into_row(row(std::max(y - 1, 0)), row(y), width);
    // Going up brings colors to the rows above the first visible pixel, which the way down
    // couldn't reach.
    for (int y = height - 2; y >= 0; --y)
        spread_into_row(row(y + 1), row(y), width);
}

}  // namespace canvora
