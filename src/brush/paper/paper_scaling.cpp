/*
 * Resizes a grain with cubic weights, first across into 16-bit rows, then down into bytes. places
 * works out once for each axis which old samples a new one draws on, and wraps them round the
 * edges, so that a paper that repeats still does so afterwards.
 */
#include "brush/paper/paper.h"
#include "foundation/basics/memory_room.h"
#include "picture/pixels/resample.h"

#include <algorithm>

namespace canvora {

// Where a sample of the new size lies among the old ones.
struct Place {
    std::array<int, 4> around;          // before it, and the three from it on, over the seam
    const std::array<int16_t, 4>& weights;
};

static std::vector<Place> places(int old_size, int new_size)
{
    const int64_t step = mtb_fixed_ratio(old_size, new_size);
    std::vector<Place> all;
    for (int i = 0; i < new_size; ++i) {
        const int64_t position = i * step;
        const int at = int(position >> 16);
        const auto wrapped = [&](int index) { return (index + old_size) % old_size; };
        // From 100 to 200 samples the step is 0.5: sample 3 lies at 1.5 and takes 0 to 3 with the
        // weights for 128/256, while sample 0 reaches back over the seam to 99.
        all.push_back({{wrapped(at - 1), wrapped(at), wrapped(at + 1), wrapped(at + 2)}, cubic_weights[position >> 8 & 255]});
    }
    return all;
}

// `sample(i)` are those around the place.
template <typename Sample> static int mix(const Place& place, Sample&& sample)
{
    int sum = 0;
    for (size_t i = 0; i < 4; ++i)
        sum += place.weights[i] * sample(place.around[i]);
    return sum;
}

std::optional<PaperGrainBytes> rescale_paper_grain(const PaperGrainBytes& grain, Fixed scale)
{
    // Rounds, but keeps at least one pixel: 5 at 1/16 would round to 0.
    const auto scaled = [scale](int size) { return std::max(int((int64_t(scale) * size + 0x8000) >> 16), 1); };
    PaperGrainBytes out{scaled(grain.width), scaled(grain.height), {}};
    if (std::max(out.width, out.height) > INT16_MAX || !make_room_for((2 * int64_t(grain.height) + out.height) * out.width))
        return {};
    const std::vector<Place> across = places(grain.width, out.width), down = places(grain.height, out.height);

    std::vector<int16_t> wide(size_t(grain.height) * out.width);        // 32 times the grain
    for (int y = 0; y < grain.height; ++y) {
        const uint8_t* row = &grain.bytes[size_t(y) * grain.width];
        for (int x = 0; x < out.width; ++x)
            wide[size_t(y) * out.width + x] = int16_t(mix(across[size_t(x)], [&](int i) { return row[i]; }) >> 8);
    }
    out.bytes.resize(size_t(out.height) * out.width);
    for (int y = 0; y < out.height; ++y) {
        for (int x = 0; x < out.width; ++x) {
            const int sum = mix(down[size_t(y)], [&](int i) { return wide[size_t(i) * out.width + x]; });
            // The weights add up to 8192, so a gray of 255 is 8160 in wide and 255 << 18 here.
            // Cubic weights can overshoot, hence the clamp.
            out.bytes[size_t(y) * out.width + x] = uint8_t(std::clamp((sum + 0x20000) >> 18, 0, 255));
        }
    }
    return out;
}

}  // namespace canvora
