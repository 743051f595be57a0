/*
 * Sums bilinear samples at evenly spaced positions along a line. sum_along takes one of two ways:
 * if keep_area has copied the pixels around the whole line, it reads the copy, and otherwise it
 * walks through the tiles, remembering the last one entered. A width of 0 marks the copy or the
 * remembered tile as unusable, and has to be set before other tiles are loaded. Both ways add up
 * to eight samples in 16 bits before widening the sums.
 */
#include "color/filters/sampler.h"

#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"

namespace canvora {

constexpr int half = fixed_one / 2;     // the centers of pixels lie there
// A sample is 16 times a channel value, so eight of them reach at most 8 * 16 * 255 = 32640. A
// ninth could overflow a signed lane.
constexpr int samples_in_16_bits = 8;

// Puts each of the first four lanes in the upper half of a 32-bit lane above zeros; the shift then
// brings it down with its sign.
static FineSums widened(Lanes few) { return FineSums(__builtin_shuffle(Lanes{}, few, Lanes{0, 8, 1, 9, 2, 10, 3, 11})) >> 16; }

Sampler::Sampler(const Source& before) : source(before)
{
    const Picture& picture = *source.target.picture;
    if (picture.tiling.on)
        return;
    lowest = 0;
    // The last position that still has a right neighbor. For a width of 100 it is 98 and a
    // fraction of 0xFFFF, so pixels 98 and 99 are blended. A width of 1 gives 0.
    highest_x = std::max<int64_t>((int64_t(picture.width) << 16) - 0x10001, 0);
    highest_y = std::max<int64_t>((int64_t(picture.height) << 16) - 0x10001, 0);
}

const Tile* Sampler::tile_at(PixelPlace place) const
{
    const int column = place.x / tile_side, row = place.y / tile_side;
    const Tile* tile = load_tile(source.buffer_of_tile(column, row), column, row);
    // An absent tile reads as the shared empty one, so callers need no null check.
    return tile ? tile : &empty_tile;
}

// Returns false when the four pixels from there lie in several tiles.
bool Sampler::enter_tile(int64_t left, int64_t top)
{
    const Picture& picture = *source.target.picture;
    // The unsigned comparison also rules out negative places.
    const bool inside = uint64_t(left) < uint64_t(picture.width) && uint64_t(top) < uint64_t(picture.height);
    const PixelPlace place = inside ? PixelPlace{int(left), int(top)} : tiled_place(picture, left, top);
    const int column = place.x % tile_side, row = place.y % tile_side;
    // One less than the columns the tile has inside the picture, since a sample also needs the
    // pixel to its right. The height follows the same rule.
    const int width = std::min(tile_side, picture.width - (place.x - column)) - 1;
    const int height = std::min(tile_side, picture.height - (place.y - row)) - 1;
    if (column >= width || row >= height)
        return false;
    pixels = tile_at(place)->pixels;
    // Measured from the requested place and not from the wrapped one, so the tile also serves
    // positions outside a tiling picture.
    tile_x = (left - column) * fixed_one;
    tile_y = (top - row) * fixed_one;
    tile_width = uint64_t(width) << 16;
    tile_height = uint64_t(height) << 16;
    return true;
}

// Drops the lowest bit, so that the fraction fits a signed 16-bit lane: one half, 0x8000, becomes
// 0x4000.
static int fraction_of(int64_t position) { return int(position >> 1 & 0x7FFF); }

Lanes Sampler::sample_at_seam(int64_t x, int64_t y, bool four_lane)
{
    tile_width = 0;                     // its tile may be evicted
    const auto pixel = [&](int right, int down) {
        const PixelPlace place = tiled_place(*source.target.picture, (x >> 16) + right, (y >> 16) + down);
        // Each pixel is copied out before the next tile is loaded, so no pointer has to survive an
        // eviction.
        return tile_at(place)->pixels[place.y % tile_side * tile_side + place.x % tile_side];
    };
    return blend_fine_lanes({{pixel(0, 0), pixel(1, 0)}, {pixel(0, 1), pixel(1, 1)}, fraction_of(x), fraction_of(y)}, four_lane);
}

template <bool four_lane> FineSums Sampler::sum(int64_t x, int64_t y, int64_t dx, int64_t dy, int count)
{
    FineSums sums = {};
    while (count > 0) {
        Lanes few = {};
        const int batch = std::min(count, samples_in_16_bits);
        const auto in_tile = [&](int64_t h, int64_t v) {
            return uint64_t(h - tile_x) < tile_width && uint64_t(v - tile_y) < tile_height;
        };
        const auto sample_in_tile = [&](uint32_t h, uint32_t v) {
            const uint32_t* at = pixels + (v >> 16) * tile_side + (h >> 16);
            return blend_fine_lanes({{at[0], at[1]}, {at[tile_side], at[tile_side + 1]}, fraction_of(h), fraction_of(v)},
                                    four_lane);
        };
        // Positions lie on a straight line, so if both ends are inside the tile, those between are
        // too. The limits of a tile never exceed the highest positions, so nothing needs clamping
        // here.
        if (in_tile(x, y) && in_tile(x + (batch - 1) * dx, y + (batch - 1) * dy)) {
            for (int i = 0; i < batch; ++i)
                few += sample_in_tile(uint32_t(x - tile_x + i * dx), uint32_t(y - tile_y + i * dy));
        } else {
            for (int i = 0; i < batch; ++i) {
                const int64_t h = std::clamp(x + i * dx, lowest, highest_x), v = std::clamp(y + i * dy, lowest, highest_y);
                // Entering a tile replaces its origin and limits, and the offsets on the next line
                // are taken from the new ones.
                if (in_tile(h, v) || enter_tile(h >> 16, v >> 16))
                    few += sample_in_tile(uint32_t(h - tile_x), uint32_t(v - tile_y));
                else
                    few += sample_at_seam(h, v, four_lane);
            }
        }
        sums += widened(few);
        x += batch * dx;
        y += batch * dy;
        count -= batch;
    }
    return sums;
}

void Sampler::keep_area(int64_t left, int64_t top, int64_t right, int64_t bottom)
{
    constexpr int64_t most_pixels = 1 << 20;
    const Picture& picture = *source.target.picture;
    left = std::max<int64_t>((left - half) >> 16, 0);
    top = std::max<int64_t>((top - half) >> 16, 0);
    // The end is exclusive. With `right` at 10.9, the sample starts at 10.4 and blends pixels 10
    // and 11, so the copy must end at 12.
    const int64_t width = std::min<int64_t>((right >> 16) + 2, picture.width) - left;
    const int64_t height = std::min<int64_t>((bottom >> 16) + 2, picture.height) - top;
    // Cleared before the early return, so that a refused area leaves no older copy in use and
    // sum_along falls back to the tiles.
    tile_width = copy_width = 0;        // reading may evict the tile
    if (width < 2 || height < 2 || width * height > most_pixels)
        return;
    copy.resize(size_t(width * height));
    for (int y = 0; y < height; ++y)
        source.read_row(int(top) + y, int(left), {&copy[size_t(y * width)], size_t(width)});
    copy_row_width = int(width);
    copy_x = left * fixed_one;
    copy_y = top * fixed_one;
    // Again one less than the pixels copied, to leave each sample its right and lower neighbors.
    copy_width = uint64_t(width - 1) << 16;
    copy_height = uint64_t(height - 1) << 16;
}

// The fractions move on in all lanes at once, and wrap around as the low bits of the positions do.
template <bool four_lane> FineSums Sampler::sum_in_copy(uint32_t x, uint32_t y, uint32_t dx, uint32_t dy, int count) const
{
    using Words = uint16_t __attribute__((vector_size(16)));
    Words low_x = Words{} + uint16_t(x), low_y = Words{} + uint16_t(y);
    const uint32_t *const upper = copy.data(), *const lower = upper + copy_row_width;
    FineSums sums = {};
    for (; count > 0; count -= samples_in_16_bits) {
        Lanes few = {};
        for (int i = std::min(count, samples_in_16_bits); i > 0; --i) {
            const size_t at = (y >> 16) * uint32_t(copy_row_width) + (x >> 16);
            few += blend_lanes(to_lanes({upper[at], upper[at + 1]}), to_lanes({lower[at], lower[at + 1]}), Lanes(low_x >> 1),
                               Lanes(low_y >> 1), four_lane ? 32 : 16, four_lane);
            // Negative steps arrive as large unsigned numbers, and the addition wraps around to
            // the smaller position.
            x += dx;
            y += dy;
            low_x += uint16_t(dx);
            low_y += uint16_t(dy);
        }
        sums += widened(few);
    }
    return sums;
}

FineSums Sampler::sum_along(int64_t x, int64_t y, int64_t dx, int64_t dy, int count)
{
    const auto in_copy = [&](int64_t h, int64_t v) { return uint64_t(h) < copy_width && uint64_t(v) < copy_height; };
    // A position at the center of pixel 10, 10.5, becomes 10.0: that pixel with a fraction of 0.
    const int64_t h = x - half - copy_x, v = y - half - copy_y;
    // As in the tiles, checking both ends covers the whole line.
    if (in_copy(h, v) && in_copy(h + (count - 1) * dx, v + (count - 1) * dy)) {
        return fast_blending ? sum_in_copy<true>(uint32_t(h), uint32_t(v), uint32_t(dx), uint32_t(dy), count)
                             : sum_in_copy<false>(uint32_t(h), uint32_t(v), uint32_t(dx), uint32_t(dy), count);
    }
    return fast_blending ? sum<true>(x - half, y - half, dx, dy, count) : sum<false>(x - half, y - half, dx, dy, count);
}

}  // namespace canvora
