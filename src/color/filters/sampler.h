#pragma once
#include "color/effects/effect_target.h"
#include "picture/compositing/bilinear_lanes.h"
#include "picture/compositing/visible_colors.h"

#include <vector>

// Many samples along short ways through the unchanged picture. Each is that of
// sample_picture_bilinear_fine, but the tile is looked up only when the way leaves it.
// Nothing else may load tiles while a sampler lives.

namespace canvora {

// Blue, green, red and the top byte with four extra bits, summed over any number of samples.
using FineSums = int32_t __attribute__((vector_size(16)));

// `pixel` gives the top byte.
inline uint32_t mean_of_samples(const Source& source, FineSums sums, int count, uint32_t pixel)
{
    if (source.seen)
        return color_of_sums(float(sums[2]), float(sums[1]), float(sums[0]), float(sums[3]) / 255, pixel);
    const auto mean = [&](int channel) { return uint32_t(std::clamp(((sums[channel] + count / 2) / count + 8) >> 4, 0, 255)); };
    return (pixel & 0xFF000000) | mean(2) << 16 | mean(1) << 8 | mean(0);
}

class Sampler {
public:
    explicit Sampler(const Source& before);

    // Copies the pixels from which samples in this area (16.16) are taken, unless they are too many.
    // Ways that stay inside it and inside the picture are then much faster.
    void keep_area(int64_t left, int64_t top, int64_t right, int64_t bottom);

    // The sum of `count` samples at (x, y), (x + dx, y + dy) and so on, in 16.16 pixels.
    FineSums sum_along(int64_t x, int64_t y, int64_t dx, int64_t dy, int count);

private:
    const Tile* tile_at(PixelPlace place) const;
    bool enter_tile(int64_t left, int64_t top);
    template <bool four_lane> FineSums sum(int64_t x, int64_t y, int64_t dx, int64_t dy, int count);
    template <bool four_lane> FineSums sum_in_copy(uint32_t x, uint32_t y, uint32_t dx, uint32_t dy, int count) const;
    Lanes sample_at_seam(int64_t x, int64_t y, bool four_lane);

    const Source& source;
    int64_t lowest = INT64_MIN, highest_x = INT64_MAX, highest_y = INT64_MAX;       // of a sample's top left pixel
    const uint32_t* pixels = nullptr;   // of the tile
    int64_t tile_x = 0, tile_y = 0;     // 16.16, in the copy of a tiling picture where the way runs
    uint64_t tile_width = 0, tile_height = 0;       // 16.16, without the last column and row
    std::vector<uint32_t> copy;         // of the kept area
    int copy_row_width = 0;
    int64_t copy_x = 0, copy_y = 0;                 // as for the tile
    uint64_t copy_width = 0, copy_height = 0;
};

}  // namespace canvora
