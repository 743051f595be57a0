#pragma once
#include <cstdint>
#include <span>

// Runs of the clone source, for brushes, fills and effects. Without a clone source nothing is read.
// With a clone type that turns or bends, all three take (x, y) in the picture that is being changed,
// and give that picture's paper color where the source has no pixel. May evict.

namespace canvora {

// (x, y) is the start of the run in the picture that is being changed. Beyond a source that doesn't
// tile, the first gives its paper color and the second 0.
void read_clone_source_row(int y, int x, std::span<uint32_t> out);
void read_clone_source_pixels(int y, int x, std::span<uint32_t> out);

// With wet paint and floaters, from (x, y) of the source itself. Beyond it the run stays as it is.
void read_clone_source_composite_row(int y, int x, std::span<uint32_t> out);

}  // namespace canvora
