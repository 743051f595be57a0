/*
 * Samples the clone source where it is turned, scaled, bent or in perspective. A place finder maps
 * pixel centers to 16.16 places in the source, the four pixels around each place are gathered into
 * one shared buffer, and a blend weighs them by the fractions. Runs do this in pieces straight
 * from the tiles; a dab can do it for all its runs from one copy of the source's part. The shared
 * and static buffers mean that one piece has to be blended before the next is gathered, and that
 * calls must not overlap.
 */
#include "brush/cloning/clone_sampling.h"

#include "brush/cloning/clone_mapping.h"
#include "brush/dabs/dab_walk.h"
#include "picture/compositing/sampling.h"
#include "picture/document/picture.h"
#include "platform/base/cpu.h"

#include <cstring>

namespace canvora {

namespace {

// Pixels are worked on in pieces: first all their places in the source, then the four pixels around
// each place, then the blends. All buffers have room for whole blocks.
constexpr int block = 16, piece = 8 * block;
constexpr Fixed nowhere = INT32_MIN;

// Rounds up: 16 stays 16, and 17 becomes 32.
int whole_blocks(int count) { return (count + block - 1) / block * block; }

// Places

// Places that 16.16 can't hold, and those that aren't numbers, are nowhere.
inline Fixed to_place(double value)
{
    // The range is checked before the conversion, which is undefined for doubles that don't fit. A
    // comparison with NaN is false and so leads to nowhere too.
    const double scaled = value * fixed_one + 0.5;
    return Fixed(std::abs(scaled) < 2147483647.0 ? scaled : double(nowhere));
}

// Finds the places of `count` pixels, from pixel `skip` on of a run that begins at (x, y).
using PlaceFinder = void(Fixed* xs, Fixed* ys, int x, int y, int skip, int count);

[[gnu::always_inline]] inline void step_places(Fixed* __restrict places, double start, double way, int skip, int count)
{
    // The clamp keeps the product near 6.6e13 at most, well within 64 bits.
    const auto wide = [](double value) { return int64_t(std::clamp(value, -1e9, 1e9) * fixed_one + 0.5); };
    // Counted from the start of the whole run, so that a run cut into pieces gets the same places
    // as an uncut one.
    const int64_t step = wide(way), first = wide(start) + skip * step, last = first + (count - 1) * step;
    // Places change evenly, so if both ends fit, all between them do, and 32-bit sums that wrap
    // still give the right result. This path writes whole blocks, up to 15 places past count.
    if (first == Fixed(first) && last == Fixed(last)) {
        for (int done = 0; done < count; done += block, places += block)
            for (int i = 0; i < block; ++i)
                places[i] = Fixed(uint32_t(first) + uint32_t(done + i) * uint32_t(step));
        return;
    }
    // Here a part of the run leaves the range, so each place is checked by itself.
    for (int i = 0; i < count; ++i)
        places[i] = first + i * step == Fixed(first + i * step) ? Fixed(first + i * step) : nowhere;
}

CANVORA_WIDE_LOOPS void find_affine(Fixed* xs, Fixed* ys, int x, int y, int skip, int count)
{
    // Half a pixel is added because the center is mapped, not the corner.
    const PlanePoint first = clone_state.affine({x + 0.5, y + 0.5}), step = clone_state.affine.along_x;
    step_places(xs, first.x, step.x, skip, count);
    step_places(ys, first.y, step.y, skip, count);
}

void find_bent(Fixed* xs, Fixed* ys, int x, int y, int skip, int count)
{
    const bool tiles = clone_tiles();
    for (int i = 0; i < count; ++i) {
        const PlanePoint mapped = map_bent(clone_state, {x + skip + i + 0.5, y + 0.5}, tiles);
        xs[i] = to_place(mapped.x);
        ys[i] = to_place(mapped.y);
    }
}

// `tiles` is a template parameter so that the loop doesn't have to test it for each pixel.
template <bool tiles>
CANVORA_WIDE_LOOPS void map_run(Fixed* __restrict xs, Fixed* __restrict ys, const CloneState& __restrict state,
                                int x, int y, int count)
{
    for (int i = 0; i < count; ++i) {
        const PlanePoint mapped = map_in_perspective(state, {x + i + 0.5, y + 0.5}, tiles);
        xs[i] = to_place(mapped.x);
        ys[i] = to_place(mapped.y);
    }
}

// Fills whole blocks, so the buffers need room beyond count.
void find_in_perspective(Fixed* xs, Fixed* ys, int x, int y, int skip, int count)
{
    (clone_tiles() ? map_run<true> : map_run<false>)(xs, ys, clone_state, x + skip, y, whole_blocks(count));
}

// Blends

struct Neighbors {
    uint32_t upper[2 * piece], lower[2 * piece];    // left and right
};
Neighbors around;                       // what lies beyond the end of a piece is blended too, and not used

// blend_four_pixels, with the halves of pixels in 16 bits so that twice as many go at once.
CANVORA_WIDE_LOOPS void blend_piece(uint32_t* out, const Fixed* __restrict xs, const Fixed* __restrict ys, int count)
{
    enum { upper_left, upper_right, lower_left, lower_right, x_fraction, y_fraction, rows };
    // The fraction has 15 bits, so the doubled difference makes up for the shift by 16: from 0 to
    // 200 with 0x4000, a half, is 400 * 16384 >> 16 = 100.
    const auto between = [](int16_t from, int16_t to, int16_t fraction) {
        return int16_t(from + int16_t(int16_t(2 * (to - from)) * fraction >> 16));
    };
    for (int start = 0; start < count; start += block) {
        uint32_t words[rows][block];
        for (int i = 0, at = start; i < block; ++i, ++at) {
            words[upper_left][i] = around.upper[2 * at];
            words[upper_right][i] = around.upper[2 * at + 1];
            words[lower_left][i] = around.lower[2 * at];
            words[lower_right][i] = around.lower[2 * at + 1];
            // Weights count from pixel centers, and flipping the top bit of the fraction takes off
            // that half. 5.75 has the fraction 0xC000, which becomes 0x4000 and then 0x2000 in 15
            // bits: a quarter of the way from pixel 5 to pixel 6. The multiplication copies it
            // into both halves of the word.
            words[x_fraction][i] = uint32_t((xs[at] ^ 0x8000) >> 1 & 0x7FFF) * 0x10001;
            words[y_fraction][i] = uint32_t((ys[at] ^ 0x8000) >> 1 & 0x7FFF) * 0x10001;
        }
        uint16_t halves[rows][2 * block], blended[2 * block];
        std::memcpy(halves, words, sizeof halves);
        for (int i = 0; i < 2 * block; ++i) {
            // Each half holds two channels of 8 bits. They are blended downward on the left and on
            // the right, then across.
            const auto channel = [&](int shift) {
                const auto level = [&](int row) { return int16_t(halves[row][i] >> shift & 255); };
                const int16_t x = int16_t(halves[x_fraction][i]), y = int16_t(halves[y_fraction][i]);
                return between(between(level(upper_left), level(lower_left), y),
                               between(level(upper_right), level(lower_right), y), x);
            };
            blended[i] = uint16_t(channel(0) | channel(8) << 8);
        }
        std::memcpy(out + start, blended, sizeof blended);
    }
}

// The pixel must have a right and a lower neighbor in the same buffer, since nothing is checked
// here.
inline void take_neighbors(int index, const uint32_t* pixel, int row_length)
{
    std::memcpy(&around.upper[2 * index], pixel, 2 * sizeof *pixel);
    std::memcpy(&around.lower[2 * index], pixel + row_length, 2 * sizeof *pixel);
}

// A run, from the tiles

// The tile that was read last, as far as its pixels have their right and lower neighbors in it.
struct TileAtHand {
    const uint32_t* pixels = nullptr;
    uint32_t left = 0, top = 0, width = 0, height = 0;

    // Unsigned differences make one comparison do for both sides: an x left of the tile wraps to a
    // huge number. An empty record has width 0 and holds nothing.
    bool holds(uint32_t x, uint32_t y) const { return x - left < width && y - top < height; }

    void take(const Picture& source, uint32_t x, uint32_t y)
    {
        *this = {};
        // Negative coordinates arrive as huge numbers and are turned away here as well.
        if (x >= uint32_t(source.width) || y >= uint32_t(source.height))
            return;
        const int column = int(x) / tile_side, row = int(y) / tile_side;
        // One less than the pixels that the tile has of the picture, because the last column and
        // row have no neighbor in it: 10 columns give a width of 9.
        if (const Tile* tile = load_tile(source.image, column, row)) {
            *this = {tile->pixels, uint32_t(column * tile_side), uint32_t(row * tile_side),
                     uint32_t(std::min(tile_side, source.width - column * tile_side) - 1),
                     uint32_t(std::min(tile_side, source.height - row * tile_side) - 1)};
        }
    }
};

uint32_t sample_anywhere(const Picture& source, Fixed x, Fixed y, uint32_t outside)
{
    // Judged by the pixel that the place is in. A place at 0.2 is inside, though its left neighbor
    // would be column -1.
    const bool inside = x >= 0 && y >= 0 && x >> 16 < source.width && y >> 16 < source.height;
    // Nowhere is tested apart from the tiling, which would otherwise wrap it to some real pixel.
    if (x == nowhere || y == nowhere || !(inside || source.tiling.on))
        return outside | 0xFF000000;
    return blend_four_pixels(get_bilinear_neighbours(source, false, x, y));
}

void sample_piece(const Picture& source, const Fixed* xs, const Fixed* ys, std::span<uint32_t> run)
{
    const int count = int(run.size());
    TileAtHand tile;
    for (int i = 0; i < count; ++i) {
        // The upper left of the four pixels: 5.75 gives column 5, but 5.25 gives 4, as it lies
        // before the center of pixel 5.
        const uint32_t x = (uint32_t(xs[i]) - 0x8000) >> 16, y = (uint32_t(ys[i]) - 0x8000) >> 16;
        if (!tile.holds(x, y)) {
            tile.take(source, x, y);
            // Still not held at the seams between tiles and at the picture's edges, where the four
            // pixels have to be looked up one place at a time.
            if (!tile.holds(x, y)) {
                // Four equal neighbors blend to the same pixel.
                const uint32_t pixel = sample_anywhere(source, xs[i], ys[i], run[size_t(i)]);
                around.upper[2 * i] = around.upper[2 * i + 1] = around.lower[2 * i] = around.lower[2 * i + 1] = pixel;
                tile = {};              // it may have been evicted
                continue;
            }
        }
        take_neighbors(i, tile.pixels + (y - tile.top) * tile_side + (x - tile.left), tile_side);
    }
    // The blend would write past the end of a short run, so it goes here first and only `count`
    // pixels are copied.
    uint32_t blended[piece];
    blend_piece(blended, xs, ys, count);
    std::copy_n(blended, count, run.begin());
}

// The first and the last row or column of the pixels around these places.
CANVORA_WIDE_LOOPS std::pair<int, int> reach_of(const Fixed* places, int count)
{
    // Places from 5.75 to 9.25 reach from 5 to 9, the last being the right neighbor of 8. The
    // 64-bit subtraction keeps nowhere from overflowing. With a count of 0 the result means
    // nothing.
    Fixed least = INT32_MAX, most = INT32_MIN;
    for (int i = 0; i < count; ++i) {
        least = std::min(least, places[i]);
        most = std::max(most, places[i]);
    }
    return {int((int64_t(least) - 0x8000) >> 16), int((int64_t(most) - 0x8000) >> 16) + 1};
}

void sample_run(PlaceFinder* find, const SampledSource& source, int x, int y, std::span<uint32_t> run)
{
    static Fixed xs[piece], ys[piece];
    for (int done = 0; done < int(run.size()); done += piece) {
        const int count = std::min(piece, int(run.size()) - done);
        find(xs, ys, x, y, done, count);
        // Has to come before the sampling, which reads these pixels. The ends of a part are
        // exclusive, hence the added 1.
        if (source.make_part) {
            const auto [left, right] = reach_of(xs, count);
            const auto [top, bottom] = reach_of(ys, count);
            source.make_part({top, left, bottom + 1, right + 1});
        }
        sample_piece(source.picture, xs, ys, run.subspan(size_t(done), size_t(count)));
    }
}

// A whole dab, from a copy of its part of the source

CANVORA_WIDE_LOOPS void gather_piece(const uint32_t* copy, const DabArea& area, const Fixed* xs, const Fixed* ys, int count)
{
    const int top = area.top, left = area.left, width = area.right - area.left;
    int offsets[piece];
    // In a copy that begins at row 10, column 20 and is 30 wide, the place (25.5, 12.5) is at 2 *
    // 30 + 5 = 65. Offsets aren't checked, so all places must lie in the area.
    for (int i = 0; i < count; ++i)
        offsets[i] = (((ys[i] - 0x8000) >> 16) - top) * width + ((xs[i] - 0x8000) >> 16) - left;
    for (int i = 0; i < count; ++i)
        take_neighbors(i, copy + offsets[i], width);
}

}  // namespace

void sample_clone_affine(const SampledSource& source, int x, int y, std::span<uint32_t> run)
{
    sample_run(find_affine, source, x, y, run);
}
void sample_clone_bilinear(const SampledSource& source, int x, int y, std::span<uint32_t> run)
{
    sample_run(find_bent, source, x, y, run);
}
void sample_clone_perspective(const SampledSource& source, int x, int y, std::span<uint32_t> run)
{
    sample_run(find_in_perspective, source, x, y, run);
}

// Every refusal comes before `make_part` and before any pixel is written, so after false the
// caller's pixels are unchanged.
bool sample_clone_dab(const SampledSource& source, const DabMask& mask, const DabArea& area, uint32_t* pixels)
{
    constexpr int most_pixels = 1 << 18, copies_for_a_sample = 16;
    static std::vector<Fixed> xs, ys;
    static Surroundings copy;
    const int count = int(mask.coverage.size()) - run_slack;
    // Repeats of a quadrilateral lie all over it.
    if (count <= 0 || count > most_pixels || (clone_state.point_count == 4 && clone_tiles()))
        return false;
    // Room for the whole blocks that finders write past the last run.
    xs.resize(std::max(xs.size(), size_t(count + block)));
    ys.resize(xs.size());
    PlaceFinder* const find = clone_state.type == clone_perspective ? find_in_perspective
                              : clone_state.type == clone_bend      ? find_bent
                                                                    : find_affine;
    // The excess of one run can lie over the first places of the next, so runs must come in the
    // order of their coverage for the right places to be written last.
    for (const DabRun& run : mask.runs)
        find(&xs[run.coverage], &ys[run.coverage], area.left + run.column, area.top + run.row, 0, run.length);
    const auto [left, right] = reach_of(xs.data(), count);
    const auto [top, bottom] = reach_of(ys.data(), count);
    // A single place that is nowhere makes `left` or `top` negative and is refused here too. The
    // second test weighs the copying: 100 samples spread over 50 by 40 pixels would copy 2000,
    // more than 1600, and are refused.
    if (top < 0 || left < 0 || bottom >= source.picture.height || right >= source.picture.width ||
        int64_t(right + 1 - left) * (bottom + 1 - top) > copies_for_a_sample * count)
        return false;
    const DabArea reach = {top, left, bottom + 1, right + 1};
    if (source.make_part)
        source.make_part(reach);
    copy.read(source.picture, reach);
    // The last piece is rounded up to a whole block as well, so `pixels` needs that room after
    // count.
    for (int done = 0; done < count; done += piece) {
        gather_piece(copy.pixels.data(), reach, &xs[size_t(done)], &ys[size_t(done)], std::min(piece, count - done));
        blend_piece(pixels + done, &xs[size_t(done)], &ys[size_t(done)], std::min(piece, count - done));
    }
    return true;
}

CloneSampler* current_clone_sampler()
{
    // Must choose by the same types as the finder in sample_clone_dab, or runs and dabs would show
    // different places of the source.
    if (clone_state.type == clone_perspective)
        return sample_clone_perspective;
    return clone_state.type == clone_bend ? sample_clone_bilinear : clone_is_transformed() ? sample_clone_affine : nullptr;
}

}  // namespace canvora
