/*
 * Rows of bytes are coded into blocks, decoded and compared, and blocks and trees written by hand
 * show what the decoder takes and refuses. A block begins with its method, the row's first byte
 * and a big-endian length; the rest of the row follows as codes, plain bytes or runs. The decoder
 * needs its tree before it gets a block.
 */
#include "fileio/native/row_coding.h"

#include <gtest/gtest.h>
#include <numeric>
#include <random>

using namespace canvora;

namespace {

using Bytes = std::vector<uint8_t>;

// As the reader holds it: with room behind.
bool decode(Bytes block, const HuffmanDecoder& decoder, std::span<uint8_t> out)
{
    // The size is taken before the extra bytes are added, so the span ends where the real block
    // does, while reading ahead stays inside the vector.
    const size_t size = block.size() - block_header_size;
    block.resize(block.size() + 8, 0xFF);
    return decode_block(block[0], block[1], std::span(block).subspan(block_header_size, size), decoder, out);
}

TEST(RowCoding, BringsEveryRowBackInItsShortestForm)
{
    std::mt19937 random{1};
    const auto noise = [&](int below) { return uint8_t(random() % unsigned(below)); };
    // Painted rows have the values 0 to 4 in uneven numbers, which codes shorten. Evenly spread
    // noise gains nothing from codes and is stored.
    const struct {
        const char* what;
        BlockMethod method;
        std::function<uint8_t(size_t)> byte;
    } kinds[] = {
        {"blank", block_runs, [&](size_t) { return uint8_t(0); }},
        {"strokes", block_runs, [&](size_t i) { return i / 500 % 8 == 3 ? noise(9) : uint8_t(0); }},
        {"painted", block_huffman, [&](size_t) { return uint8_t(noise(3) + noise(3)); }},
        {"noise", block_stored, [&](size_t) { return noise(256); }},
    };
    for (const auto& kind : kinds) {
        // A run keeps its length less one in a byte, so it covers at most 256. A row of 257 is the
        // header's byte and one full run; 259 needs more.
        for (const size_t size : {2, 3, 4, 5, 257, 259, 4001, max_coded_row}) {
            SCOPED_TRACE(testing::Message() << kind.what << ' ' << size);
            Bytes row(size);
            for (size_t i = 0; i < size; ++i)
                row[i] = kind.byte(i);
            std::array<uint32_t, 256> counts = {};
            for (uint8_t byte : row)
                ++counts[byte];
            const HuffmanEncoder encoder = make_huffman_encoder(counts);
            HuffmanDecoder decoder;
            ASSERT_TRUE(set_huffman_tree(decoder, encoder.tree));

            Bytes block;
            append_block(block, row, encoder);
            EXPECT_EQ(block.size(), size_t(block[2] << 8 | block[3]));
            EXPECT_EQ(block.size() % 2, 0u);
            EXPECT_LE(int(block.size()), max_block_length(int(size)));
            // In short rows the fixed bytes of a method weigh more, so the expected winner is
            // checked for the longest row only.
            if (size == max_coded_row) {
                EXPECT_EQ(block[0], kind.method);
            }
            Bytes out(size);
            ASSERT_TRUE(decode(block, decoder, out));
            EXPECT_EQ(out, row);
        }
    }
}

// Codes of other writers may be as long as there are bytes: 0, 10, 110, 1110 ...
TEST(RowCoding, ReadsCodesOfAnyLength)
{
    std::vector<HuffmanNode> tree;
    for (int byte = 0; byte < 255; ++byte) {
        // Children are byte offsets, four to a node. For byte 0 they are 4, its leaf, and 8, the
        // next inner node. For 254 the second is 2040, which is node 510, the leaf of 255.
        const int next = int(tree.size() + 2) * 4;
        tree.push_back({int16_t(next - 4), int16_t(next)});
        tree.push_back({-1, int16_t(byte)});
    }
    tree.push_back({-1, 255});
    HuffmanDecoder decoder;
    ASSERT_TRUE(set_huffman_tree(decoder, tree));

    Bytes row(301);
    std::iota(row.begin(), row.end(), uint8_t(0));
    // The first byte goes into the header, so the codes begin with the second.
    Bytes block = {block_huffman, row[0], 0, 0};
    int bits = 0;
    const auto put = [&](bool bit) {
        if (bits++ % 8 == 0)
            block.push_back(0);
        // Bits fill each byte from the highest down.
        block.back() |= uint8_t(bit << (7 - (bits - 1) % 8));
    };
    for (size_t i = 1; i < row.size(); ++i) {
        for (int ones = 0; ones < row[i]; ++ones)
            put(true);
        // 255 ends the chain, so its code is 255 ones without a zero.
        if (row[i] < 255)
            put(false);
    }
    Bytes out(row.size());
    EXPECT_TRUE(decode(block, decoder, out));
    EXPECT_EQ(out, row);
    // The last code now lacks its end, which must not be made up from the bytes behind the block.
    block.pop_back();
    EXPECT_FALSE(decode(block, decoder, out));
}

TEST(RowCoding, RefusesDamagedBlocksAndTrees)
{
    const std::vector<HuffmanNode> tree = {{4, 8}, {-1, 7}, {-1, 9}};
    HuffmanDecoder decoder;
    ASSERT_TRUE(set_huffman_tree(decoder, tree));
    // A 0 bit gives 7 and a 1 bit 9, so 0x5A, 01011010, fills the eight places behind the first
    // byte with 7 9 7 9 9 7 9 7. Runs begin with 1 for a repeated byte or 0 for plain ones, then
    // the length less one: 1 4 6 0 2 1 2 3 is five sixes, then 1, 2 and 3.
    const struct { const char* what; Bytes block; bool good; } blocks[] = {        // for rows of 9 bytes
        {"codes",                 {0, 5, 0, 0, 0x5A}, true},
        {"too few codes",         {0, 5, 0, 0}, false},
        {"stored",                {1, 5, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8}, true},
        {"stored, cut off",       {1, 5, 0, 0, 1, 2, 3, 4, 5, 6, 7}, false},
        {"runs",                  {2, 5, 0, 0, 1, 4, 6, 0, 2, 1, 2, 3}, true},
        {"runs and a pad byte",   {2, 5, 0, 0, 1, 7, 6, 0}, true},
        {"runs beyond the row",   {2, 5, 0, 0, 1, 8, 6}, false},
        {"runs short of the row", {2, 5, 0, 0, 1, 6, 6}, false},
        {"run without bytes",     {2, 5, 0, 0, 0, 7, 6}, false},
        {"unknown run",           {2, 5, 0, 0, 2, 7, 6}, false},
        {"unknown method",        {3, 5, 0, 0, 1, 7, 6}, false},
    };
    for (const auto& [what, block, good] : blocks) {
        SCOPED_TRACE(what);
        Bytes row(9);
        EXPECT_EQ(decode(block, decoder, row), good);
        // The first byte comes from the header and is set even if the rest is refused.
        EXPECT_EQ(row[0], 5);
    }
    // Three nodes end at offset 12, so a child has to be at 0, 4 or 8.
    const struct { const char* what; std::vector<HuffmanNode> tree; } trees[] = {
        {"nothing", {}},
        {"child outside", {{4, 12}, {-1, 7}, {-1, 9}}},
        {"negative child", {{4, -8}, {-1, 7}, {-1, 9}}},
        {"child between nodes", {{4, 6}, {-1, 7}, {-1, 9}}},
        {"too many nodes", std::vector<HuffmanNode>(512, {4, 8})},
    };
    for (const auto& [what, nodes] : trees)
        EXPECT_FALSE(set_huffman_tree(decoder, nodes)) << what;
}

}  // namespace
