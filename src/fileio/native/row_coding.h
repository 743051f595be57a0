#pragma once
#include "fileio/native/huffman.h"

#include <cstdint>
#include <span>
#include <vector>

// Coded rows of native documents. The bytes of a row, of 32-bit pixels in four planes with the
// top bytes first, are replaced by their differences: from the byte before, then from the row
// before. What is left becomes a block: method, first byte, length, and the data for the rest.

namespace canvora {

constexpr size_t block_header_size = 4;
enum BlockMethod : uint8_t { block_huffman = 0, block_stored = 1, block_runs = 2 };

// Longest block of a row with so many bytes. A length has 15 bits.
constexpr int max_block_length(int row_bytes) { return (row_bytes + 4) & ~1; }
constexpr int max_coded_row = 32763;

// `data` is what follows the block's header, with 8 more readable bytes behind it.
[[nodiscard]] bool decode_block(uint8_t method, uint8_t first, std::span<const uint8_t> data,
                                const HuffmanDecoder& decoder, std::span<uint8_t> out);

// From differences to bytes and back. `former` starts as zeros and is updated for the next row.
void undo_differences(std::span<uint8_t> row, std::span<uint8_t> former);
void take_differences(std::span<const uint8_t> row, std::span<uint8_t> former, std::span<uint8_t> out);

void planes_to_pixels(std::span<const uint8_t> planes, std::span<uint32_t> pixels);
void pixels_to_planes(std::span<const uint32_t> pixels, std::span<uint8_t> planes);

// Appends the shortest block for a row of differences; it has at least 2 bytes.
void append_block(std::vector<uint8_t>& out, std::span<const uint8_t> differences, const HuffmanEncoder& encoder);

}  // namespace canvora
