#pragma once
#include <cstdint>
#include <span>
#include <vector>

// The LZW coding of GIF and TIFF, decoded row by row. Every string of the table was put out
// before, so the table only tells where, and the output is kept as long as the table needs it.

namespace canvora {

constexpr int64_t best_lzw_ratio = 2731;    // bytes of output for one of input: 4,096 for 12 bits

struct LzwDecoder {
    struct String {
        uint32_t start = 0, length = 0;     // in `output`
    };
    std::vector<String> table;
    std::vector<uint8_t> output;            // begins with the 256 strings of one byte
    size_t taken = 0, written = 0;          // places in `output`
    size_t table_end = 0;                   // no string of the table reaches beyond it
    String previous;                        // without length after a clear code
    uint32_t clear_code = 0, next_code = 0;
    int first_width = 0, width = 0;         // bits of a code
    uint64_t bits = 0;                      // read, but not yet used
    int bit_count = 0;
};

void begin_lzw(LzwDecoder& decoder, int minimum_code_size);

// Both decode until `count` bytes are ready or `in` is used up, and advance `in`. They return false
// for a wrong code, and for an end code that comes too early.
bool decode_gif_lzw(LzwDecoder& decoder, std::span<const uint8_t>& in, size_t count);
bool decode_lzw_strip(LzwDecoder& decoder, std::span<const uint8_t>& in, size_t count);     // of a TIFF file

// The next `count` bytes, valid until more are decoded. Null when fewer are ready.
const uint8_t* take_lzw_bytes(LzwDecoder& decoder, size_t count);

}  // namespace canvora
