#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <vector>

// The Huffman codes of pixel rows. A layer stores its tree before its rows; codes are read
// from the highest bit of each byte on.

namespace canvora {

// As stored. Node 0 is the root. Children are byte offsets in the tree, so node n is 4 n;
// a leaf has a left child of -1 and its byte as the right one.
struct HuffmanNode {
    int16_t left = -1, right = 0;
};
constexpr int max_huffman_nodes = 511;      // 256 leaves

struct HuffmanDecoder {
    struct Entry {                          // for the next 12 bits
        uint8_t bytes[2] = {};
        uint8_t count = 0;                  // how many bytes they decode to; 0: the code is longer
        uint8_t lengths = 0;                // high 4 bits: length of the first code; low 4: of both
    };
    std::array<Entry, 4096> table;
    std::vector<HuffmanNode> nodes;         // children are indices here, or -1 - byte
};

// False when the tree is damaged. With one that is only a leaf nothing can be decoded.
[[nodiscard]] bool set_huffman_tree(HuffmanDecoder& decoder, std::span<const HuffmanNode> stored);

// Fills `out`; false when the data ends before. After the data 8 more bytes must be readable.
[[nodiscard]] bool decode_huffman(const HuffmanDecoder& decoder, std::span<const uint8_t> data, std::span<uint8_t> out);

// Every byte has a code, of at most 12 bits.
struct HuffmanEncoder {
    std::array<uint16_t, 256> codes = {};
    std::array<uint8_t, 256> lengths = {};
    std::vector<HuffmanNode> tree;          // to be stored
};
HuffmanEncoder make_huffman_encoder(const std::array<uint32_t, 256>& counts);

// Returns the bytes written. `out` needs 1.5 times the room of `bytes` and 8 more.
size_t encode_huffman(const HuffmanEncoder& encoder, std::span<const uint8_t> bytes, uint8_t* out);

}  // namespace canvora
