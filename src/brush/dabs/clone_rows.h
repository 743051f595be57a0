#pragma once
#include <cstdint>
#include <span>

// Runs of the clone source, for fills and effects. (x, y) is the start of the run in the picture
// that is being changed. Without a clone source nothing is read. May evict.

namespace canvora {

// Beyond a source that doesn't tile, the first gives its paper color and the second 0.
void read_clone_source_row(int y, int x, std::span<uint32_t> out);
void read_clone_source_pixels(int y, int x, std::span<uint32_t> out);

}  // namespace canvora
