#include "color/filters/sampler.h"

#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"

namespace canvora {

Sampler::Sampler(const Source& before) : source(before)
{
    const Picture& picture = *source.target.picture;
    if (picture.tiling.on)
        return;
    lowest = 0;
    highest_x = std::max<int64_t>((int64_t(picture.width) << 16) - 0x10001, 0);
    highest_y = std::max<int64_t>((int64_t(picture.height) << 16) - 0x10001, 0);
}

const Tile* Sampler::tile_at(PixelPlace place) const
{
    const int column = place.x / tile_side, row = place.y / tile_side;
    const Tile* tile = load_tile(source.buffer_of_tile(column, row), column, row);
    return tile ? tile : &empty_tile;
}

// Returns false when the four pixels from there lie in several tiles.
bool Sampler::enter_tile(int64_t left, int64_t top)
{
    const Picture& picture = *source.target.picture;
    const bool inside = uint64_t(left) < uint64_t(picture.width) && uint64_t(top) < uint64_t(picture.height);
    const PixelPlace place = inside ? PixelPlace{int(left), int(top)} : tiled_place(picture, left, top);
    const int column = place.x % tile_side, row = place.y % tile_side;
    const int width = std::min(tile_side, picture.width - (place.x - column)) - 1;
    const int height = std::min(tile_side, picture.height - (place.y - row)) - 1;
    if (column >= width || row >= height)
        return false;
    pixels = tile_at(place)->pixels;
    tile_x = (left - column) * fixed_one;
    tile_y = (top - row) * fixed_one;
    tile_width = uint64_t(width) << 16;
    tile_height = uint64_t(height) << 16;
    return true;
}

static int fraction_of(int64_t position) { return int(position >> 1 & 0x7FFF); }

Lanes Sampler::sample_at_seam(int64_t x, int64_t y, bool four_lane)
{
    tile_width = 0;                     // its tile may be evicted
    const auto pixel = [&](int right, int down) {
        const PixelPlace place = tiled_place(*source.target.picture, (x >> 16) + right, (y >> 16) + down);
        return tile_at(place)->pixels[place.y % tile_side * tile_side + place.x % tile_side];
    };
    return blend_fine_lanes({{pixel(0, 0), pixel(1, 0)}, {pixel(0, 1), pixel(1, 1)}, fraction_of(x), fraction_of(y)}, four_lane);
}

template <bool four_lane> FineSums Sampler::sum(int64_t x, int64_t y, int64_t dx, int64_t dy, int count)
{
    constexpr int samples_in_16_bits = 8;
    FineSums sums = {};
    while (count > 0) {
        Lanes few = {};
        const int batch = std::min(count, samples_in_16_bits);
        const auto in_tile = [&](int64_t h, int64_t v) { return uint64_t(h - tile_x) < tile_width && uint64_t(v - tile_y) < tile_height; };
        const auto sample_in_tile = [&](uint32_t h, uint32_t v) {
            const uint32_t* at = pixels + (v >> 16) * tile_side + (h >> 16);
            return blend_fine_lanes({{at[0], at[1]}, {at[tile_side], at[tile_side + 1]}, fraction_of(h), fraction_of(v)}, four_lane);
        };
        if (in_tile(x, y) && in_tile(x + (batch - 1) * dx, y + (batch - 1) * dy)) {
            for (int i = 0; i < batch; ++i)
                few += sample_in_tile(uint32_t(x - tile_x + i * dx), uint32_t(y - tile_y + i * dy));
        } else {
            for (int i = 0; i < batch; ++i) {
                const int64_t h = std::clamp(x + i * dx, lowest, highest_x), v = std::clamp(y + i * dy, lowest, highest_y);
                if (in_tile(h, v) || enter_tile(h >> 16, v >> 16))
                    few += sample_in_tile(uint32_t(h - tile_x), uint32_t(v - tile_y));
                else
                    few += sample_at_seam(h, v, four_lane);
            }
        }
        sums += FineSums(__builtin_shuffle(Lanes{}, few, Lanes{0, 8, 1, 9, 2, 10, 3, 11})) >> 16;
        x += batch * dx;
        y += batch * dy;
        count -= batch;
    }
    return sums;
}

FineSums Sampler::sum_along(int64_t x, int64_t y, int64_t dx, int64_t dy, int count)
{
    constexpr int half = fixed_one / 2;         // the centers of pixels lie there
    return use_mmx ? sum<true>(x - half, y - half, dx, dy, count) : sum<false>(x - half, y - half, dx, dy, count);
}

}  // namespace canvora
