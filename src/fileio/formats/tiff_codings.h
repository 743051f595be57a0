#pragma once
#include <cstdint>
#include <span>

// The codings of fax machines and early scanners in TIFF files. Both decode one row of `width`
// pixels into `row`, advance `in`, and return false when the data is wrong or ends.

namespace canvora {

bool decode_ccitt_row(std::span<const uint8_t>& in, int width, std::span<uint8_t> row);         // one bit each; 1 is black
bool decode_thunderscan_row(std::span<const uint8_t>& in, int width, std::span<uint8_t> row);   // four bits each

}  // namespace canvora
