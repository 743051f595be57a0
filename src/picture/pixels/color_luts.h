#pragma once
#include <array>
#include <cstdint>

// Tables through which a color adjustment is shown on the screen while it is being set:
// the picture itself stays as it is until the user accepts.

namespace canvora {

using ColorLut = std::array<uint8_t, 256>;

extern ColorLut red_lut, green_lut, blue_lut, mask_lut;
extern bool luts_identity;          // the tables change nothing; clear it after changing a table

void reset_color_lookup_tables();

// Source and destination may be the same row.
void apply_color_luts_to_row(const uint32_t* source, uint32_t* destination, int count);    // keeps top bytes
void apply_mask_lut_to_row(const uint32_t* source, uint32_t* destination, int count);      // writes only them

}  // namespace canvora
