#pragma once
#include <cstdint>
#include <span>

// Runs of a clone source that is turned, scaled or bent. Each pixel of a run is the image of
// `source`, without its objects, between the four pixels around the place where its center maps.
// That is the clone source itself, or as large.

namespace canvora {

struct DabArea;
struct DabMask;
struct Picture;

// The run begins at (x, y) of the painted picture. A pixel that maps beyond a source that doesn't
// tile keeps its color and gets a top byte of 255. May evict.
using CloneSampler = void(const Picture& source, int x, int y, std::span<uint32_t> run);
CloneSampler sample_clone_affine, sample_clone_bilinear, sample_clone_perspective;

// The same for all runs of a dab at once, into a pixel for each byte of its coverage. That is faster, but
// returns false where the dab maps onto an edge of the source or over much of it.
bool sample_clone_dab(const Picture& source, const DabMask& mask, const DabArea& area, uint32_t* pixels);

CloneSampler* current_clone_sampler();  // by the clone type; null for those that only shift

}  // namespace canvora
