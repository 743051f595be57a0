#include "brush/cloning/clone_sampling.h"

#include "brush/cloning/clone_mapping.h"
#include "picture/compositing/sampling.h"
#include "picture/document/picture.h"
#include "platform/base/cpu.h"

#include <cstring>

namespace canvora {

namespace {

// A run is worked on in pieces: first all its places, then their pixels, then the blends.
constexpr int block = 16, piece = 4 * block;
constexpr Fixed nowhere = INT32_MIN;

struct Places {
    Fixed x[piece], y[piece];           // in the source
};

struct Neighbors {
    uint32_t upper[2 * piece], lower[2 * piece];    // left and right
};

// Places that 16.16 can't hold, and those that aren't numbers, are nowhere.
inline Fixed to_place(double value)
{
    const double scaled = value * fixed_one + 0.5;
    return Fixed(std::abs(scaled) < 2147483647.0 ? scaled : double(nowhere));
}

int whole_blocks(int count) { return (count + block - 1) / block * block; }

// blend_four_pixels for one channel.
inline uint32_t blend_channel(const uint32_t (&four)[4], int shift, int x_fraction, int y_fraction)
{
    const auto column = [&](uint32_t above, uint32_t below) {
        const int upper = above >> shift & 0xFF, lower = below >> shift & 0xFF;
        return upper + ((lower - upper) * y_fraction >> 15);
    };
    const int left = column(four[0], four[2]), right = column(four[1], four[3]);
    return uint32_t(left + ((right - left) * x_fraction >> 15)) << shift;
}

CANVORA_WIDE_LOOPS void blend_piece(uint32_t* __restrict out, const Neighbors& __restrict around,
                                    const Places& __restrict places, int count)
{
    for (int start = 0; start < count; start += block) {
        for (int i = start; i < start + block; ++i) {
            const uint32_t four[] = {around.upper[2 * i], around.upper[2 * i + 1], around.lower[2 * i], around.lower[2 * i + 1]};
            const int x = (places.x[i] ^ 0x8000) >> 1 & 0x7FFF, y = (places.y[i] ^ 0x8000) >> 1 & 0x7FFF;
            out[i] = blend_channel(four, 0, x, y) | blend_channel(four, 8, x, y) | blend_channel(four, 16, x, y) |
                     blend_channel(four, 24, x, y);
        }
    }
}

// The tile that was read last, as far as its pixels have their right and lower neighbors in it.
struct TileAtHand {
    const uint32_t* pixels = nullptr;
    uint32_t left = 0, top = 0, width = 0, height = 0;

    bool holds(uint32_t x, uint32_t y) const { return x - left < width && y - top < height; }

    void take(const Picture& source, uint32_t x, uint32_t y)
    {
        *this = {};
        if (x >= uint32_t(source.width) || y >= uint32_t(source.height))
            return;
        const int column = int(x) / tile_side, row = int(y) / tile_side;
        if (const Tile* tile = load_tile(source.image, column, row)) {
            *this = {tile->pixels, uint32_t(column * tile_side), uint32_t(row * tile_side),
                     uint32_t(std::min(tile_side, source.width - column * tile_side) - 1),
                     uint32_t(std::min(tile_side, source.height - row * tile_side) - 1)};
        }
    }
};

uint32_t sample_anywhere(const Picture& source, Fixed x, Fixed y, uint32_t outside)
{
    const bool inside = x >= 0 && y >= 0 && x >> 16 < source.width && y >> 16 < source.height;
    if (x == nowhere || y == nowhere || !(inside || source.tiling.on))
        return outside | 0xFF000000;
    return blend_four_pixels(get_bilinear_neighbours(source, false, x, y));
}

void sample_piece(const Picture& source, const Places& places, std::span<uint32_t> run)
{
    const int count = int(run.size());
    static Neighbors around;            // what lies beyond `count` is blended too, and not used
    TileAtHand tile;
    for (int i = 0; i < count; ++i) {
        const uint32_t x = (uint32_t(places.x[i]) - 0x8000) >> 16, y = (uint32_t(places.y[i]) - 0x8000) >> 16;
        if (!tile.holds(x, y)) {
            tile.take(source, x, y);
            if (!tile.holds(x, y)) {
                // Four equal neighbors blend to the same pixel.
                const uint32_t pixel = sample_anywhere(source, places.x[i], places.y[i], run[size_t(i)]);
                around.upper[2 * i] = around.upper[2 * i + 1] = around.lower[2 * i] = around.lower[2 * i + 1] = pixel;
                tile = {};              // it may have been evicted
                continue;
            }
        }
        const uint32_t* pixel = tile.pixels + (y - tile.top) * tile_side + (x - tile.left);
        std::memcpy(&around.upper[2 * i], pixel, 2 * sizeof *pixel);
        std::memcpy(&around.lower[2 * i], pixel + tile_side, 2 * sizeof *pixel);
    }
    uint32_t blended[piece];
    blend_piece(blended, around, places, count);
    std::copy_n(blended, count, run.begin());
}

// `find(places, index, count)` maps whole blocks from that pixel of the run on.
template <typename Find> void sample_run(std::span<uint32_t> run, Find&& find)
{
    if (!clone_source_picture)
        return;
    Places places;
    for (int done = 0; done < int(run.size()); done += piece) {
        const int count = std::min(piece, int(run.size()) - done);
        find(places, done, whole_blocks(count));
        sample_piece(*clone_source_picture, places, run.subspan(size_t(done), size_t(count)));
    }
}

CANVORA_WIDE_LOOPS void step_places(Fixed* __restrict places, int64_t first, int64_t step, int count)
{
    for (int i = 0; i < count; ++i) {
        const int64_t place = first + i * step;
        places[i] = place == Fixed(place) ? Fixed(place) : nowhere;
    }
}

template <bool tiles>
CANVORA_WIDE_LOOPS void find_in_perspective(Places& __restrict places, const CloneState& __restrict state, int x, int y, int count)
{
    for (int i = 0; i < count; ++i) {
        const PlanePoint mapped = map_in_perspective(state, {x + i + 0.5, y + 0.5}, tiles);
        places.x[i] = to_place(mapped.x);
        places.y[i] = to_place(mapped.y);
    }
}

}  // namespace

void sample_clone_affine(int x, int y, std::span<uint32_t> run)
{
    const auto wide = [](double value) { return int64_t(std::clamp(value, -1e9, 1e9) * fixed_one + 0.5); };
    const PlanePoint first = clone_state.affine({x + 0.5, y + 0.5}), step = clone_state.affine.along_x;
    sample_run(run, [&](Places& places, int index, int count) {
        step_places(places.x, wide(first.x) + index * wide(step.x), wide(step.x), count);
        step_places(places.y, wide(first.y) + index * wide(step.y), wide(step.y), count);
    });
}

void sample_clone_bilinear(int x, int y, std::span<uint32_t> run)
{
    const bool tiles = clone_tiles();
    sample_run(run, [&](Places& places, int index, int count) {
        for (int i = 0; i < count; ++i) {
            const PlanePoint mapped = map_bent(clone_state, {x + index + i + 0.5, y + 0.5}, tiles);
            places.x[i] = to_place(mapped.x);
            places.y[i] = to_place(mapped.y);
        }
    });
}

void sample_clone_perspective(int x, int y, std::span<uint32_t> run)
{
    sample_run(run, [&](Places& places, int index, int count) {
        if (clone_tiles())
            find_in_perspective<true>(places, clone_state, x + index, y, count);
        else
            find_in_perspective<false>(places, clone_state, x + index, y, count);
    });
}

CloneSampler* current_clone_sampler()
{
    if (clone_state.type == clone_perspective)
        return sample_clone_perspective;
    return clone_state.type == clone_bend ? sample_clone_bilinear : clone_is_transformed() ? sample_clone_affine : nullptr;
}

}  // namespace canvora
