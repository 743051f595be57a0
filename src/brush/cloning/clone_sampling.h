#pragma once
#include <cstdint>
#include <span>

// Runs of a clone source that is turned, scaled or bent. Each pixel of a run is the source's
// image, without its objects, between the four pixels around the place where its center maps.

namespace canvora {

struct DabArea;
struct DabMask;
struct Picture;

// What is sampled: the clone source itself, or a picture as large. If its pixels are made only where they are needed,
// `make_part` is called for each part before that is read. Parts may reach beyond the picture.
struct SampledSource {
    const Picture& picture;
    void (*make_part)(const DabArea& part) = nullptr;
};

// The run begins at (x, y) of the painted picture. A pixel that maps beyond a source that doesn't
// tile keeps its color and gets a top byte of 255. May evict.
using CloneSampler = void(const SampledSource& source, int x, int y, std::span<uint32_t> run);
CloneSampler sample_clone_affine, sample_clone_bilinear, sample_clone_perspective;

// The same for all runs of a dab at once, into a pixel for each byte of its coverage. That is faster, but
// returns false where the dab maps onto an edge of the source or over much of it.
bool sample_clone_dab(const SampledSource& source, const DabMask& mask, const DabArea& area, uint32_t* pixels);

CloneSampler* current_clone_sampler();  // by the clone type; null for those that only shift

}  // namespace canvora
