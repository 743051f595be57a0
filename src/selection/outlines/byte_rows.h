#pragma once
#include "selection/outlines/feather.h"

#include <cstdint>
#include <span>

// Reads and writes masks row by row, whether they are stored planes or the top bytes of an
// image. A run may reach beyond the plane: there it reads as 255 and writes nothing. All may evict.

namespace canvora {

struct MaskPlane;
struct Picture;

// A stored plane of `owner`, or for null the top bytes of its image.
BytePlane bytes_of(Picture& owner, MaskPlane* plane_or_null);

void read_byte_row(const BytePlane& plane, int row, int column, std::span<uint8_t> out);
void write_byte_row(const BytePlane& plane, int row, int column, std::span<const uint8_t> bytes);  // colors stay

}  // namespace canvora
