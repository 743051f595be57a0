#pragma once
#include <cstdint>

namespace canvora {

// Mixes the colors of a changed row into the row as it was, by how far each pixel is
// selected: a top byte of 0 takes the change, 255 refuses it. The top bytes that count, and
// that the result has, are those of the destination or those of the source.
enum class AlphaOf { destination, source };
void blend_row_by_alpha(uint32_t* destination, const uint32_t* source, int count, AlphaOf alpha);

// The same for rows that have the selection in their low bytes and the color above it.
void blend_row_by_low_byte(uint32_t* destination, const uint32_t* source, int count, AlphaOf alpha);

}  // namespace canvora
