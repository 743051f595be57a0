#pragma once
#include "picture/document/cruiser.h"

#include <cstdint>
#include <span>

// Turns a floater by three shears, each of which moves whole rows or columns.

namespace canvora {

struct Picture;

// Moves a row `offset` pixels to the right, with dithered linear interpolation. What it doesn't cover
// gets `fill`, and its two ends fade into the top byte of `fill`.
void shear_row(std::span<const uint32_t> source, double offset, std::span<uint32_t> result, uint32_t fill);

// Returns the successor, centered on the floater; positive angles turn counterclockwise. New pixels are
// clear and have the color `paper`. Null after a message or a cancel.
Owned<Picture> rotate_picture(Picture& floater, double radians, uint32_t paper);

}  // namespace canvora
