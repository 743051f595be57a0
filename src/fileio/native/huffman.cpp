/*
 * Turns bytes into codes of varying length and back. For decoding, a stored tree is checked and
 * converted into nodes and a table over the next 12 bits; bytes then come from the table, and only
 * longer codes walk the nodes bit by bit. For encoding, byte counts become code lengths, these
 * become numbered codes, and the codes become the tree to store, so the steps must run in that
 * order.
 */
#include "fileio/native/huffman.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace canvora {

constexpr int table_bits = 12;

static uint64_t load_big_endian(const uint8_t* from)
{
    uint64_t value;
    std::memcpy(&value, from, sizeof value);
    return std::endian::native == std::endian::little ? __builtin_bswap64(value) : value;
}

static void store_big_endian(uint8_t* to, uint64_t value)
{
    if (std::endian::native == std::endian::little)
        value = __builtin_bswap64(value);
    std::memcpy(to, &value, sizeof value);
}

// What follows the first `limit` bits of a prefix of 12 bits: a byte, after `length` bits, or none.
static bool walk_prefix(const std::vector<HuffmanNode>& nodes, int prefix, int limit, uint8_t& byte, int& length)
{
    // A negative child is a leaf: byte 65 is kept as -66, and -1 - -66 gives 65 again. With a
    // limit of 0 no step is taken.
    int node = 0;
    for (length = 1; length <= limit; ++length) {
        node = prefix >> (table_bits - length) & 1 ? nodes[node].right : nodes[node].left;
        if (node < 0) {
            byte = uint8_t(-1 - node);
            return true;
        }
    }
    return false;
}

static void fill_table(HuffmanDecoder& decoder)
{
    for (int prefix = 0; prefix < 1 << table_bits; ++prefix) {
        HuffmanDecoder::Entry& entry = decoder.table[prefix];
        entry = {};
        int first = 0, second = 0;
        if (!walk_prefix(decoder.nodes, prefix, table_bits, entry.bytes[0], first))
            continue;
        // Zeros move in behind the shifted bits, and the smaller limit keeps the second walk from
        // taking them for code. Codes of 3 and 4 bits give lengths 0x37, a single one of 9 bits
        // gives 0x99, so the low half is what the whole entry takes up.
        const int rest = prefix << first & ((1 << table_bits) - 1);
        const bool two = walk_prefix(decoder.nodes, rest, table_bits - first, entry.bytes[1], second);
        entry.count = two ? 2 : 1;
        entry.lengths = uint8_t(first << 4 | (two ? first + second : first));
    }
}

bool set_huffman_tree(HuffmanDecoder& decoder, std::span<const HuffmanNode> stored)
{
    decoder.nodes.clear();
    if (stored.empty() || stored.size() > max_huffman_nodes)
        return false;
    // A lone leaf stands where no row uses the tree. It leads to itself, so no code ever ends.
    if (stored[0].left == -1) {
        decoder.nodes = {{0, 0}};
        fill_table(decoder);
        return true;
    }
    // Keeps every index of a walk inside the tree. A child may lead back up, yet each step uses up
    // a bit, so a walk still ends.
    const auto is_node = [&](int offset) { return offset >= 0 && offset % 4 == 0 && size_t(offset / 4) < stored.size(); };
    // A leaf is folded into its parent, and an inner node at offset 12 becomes index 3. Leaves
    // keep a place in the list so that indices match the stored order.
    const auto converted = [&](int offset) {
        const HuffmanNode& child = stored[offset / 4];
        return int16_t(child.left == -1 ? -1 - uint8_t(child.right) : offset / 4);
    };
    for (const HuffmanNode& node : stored) {
        if (node.left == -1) {
            decoder.nodes.push_back({});        // found through its parent only
            continue;
        }
        if (!is_node(node.left) || !is_node(node.right))
            return false;
        decoder.nodes.push_back({converted(node.left), converted(node.right)});
    }
    fill_table(decoder);
    return true;
}

namespace {

struct BitReader {
    const uint8_t* next;
    const uint8_t* end;
    uint64_t bits = 0;          // from the highest on
    int count = 0;              // how many of them are loaded; below 0 behind the end

    // At least 56 bits, zeros behind the end. False when more were taken than there are.
    bool refill()
    {
        // With 10 bits left, the load goes in behind them, next moves by 53 >> 3 = 6 bytes and the
        // count becomes 10 | 56 = 58. Bits of the seventh byte that came along are merged with
        // equal ones by the next refill.
        if (next <= end) {
            bits |= load_big_endian(next) >> count;
            next += (63 - count) >> 3;
            count |= 56;
        }
        return !overdrawn();
    }
    void drop(int n)
    {
        bits <<= n;
        count -= n;
    }
    // Whole unused bytes are taken back off next, so a byte of which one bit was used counts as
    // taken.
    bool overdrawn() const { return next - (count >> 3) > end; }
};

// A code that the table doesn't hold, or the last ones of a row.
bool decode_one(const HuffmanDecoder& decoder, BitReader& in, uint8_t& out)
{
    if (!in.refill())
        return false;
    const HuffmanDecoder::Entry& entry = decoder.table[in.bits >> (64 - table_bits)];
    if (entry.count > 0) {
        out = entry.bytes[0];
        in.drop(entry.lengths >> 4);
        return true;
    }
    // Starts at the root again, as the table doesn't tell where 12 bits lead. A code may outlast
    // one refill, hence the test at each bit.
    for (int node = 0;;) {
        if (in.count <= 0 && !in.refill())
            return false;
        node = in.bits >> 63 ? decoder.nodes[node].right : decoder.nodes[node].left;
        in.drop(1);
        if (node < 0) {
            out = uint8_t(-1 - node);
            return true;
        }
    }
}

}  // namespace

bool decode_huffman(const HuffmanDecoder& decoder, std::span<const uint8_t> data, std::span<uint8_t> out)
{
    BitReader in{data.data(), data.data() + data.size()};
    uint8_t* to = out.data();
    uint8_t* const end = to + out.size();
    // One refill is enough for 4 lookups of up to 12 bits, and these put out at most 8 bytes.
    while (end - to >= 8) {
        if (!in.refill())
            return false;
        for (int i = 0; i < 56 / table_bits; ++i) {
            const HuffmanDecoder::Entry& entry = decoder.table[in.bits >> (64 - table_bits)];
            if (entry.count == 0) {
                if (!decode_one(decoder, in, *to++))
                    return false;
                // The long code may have used bits that the remaining lookups count on, so a
                // refill has to come first.
                break;
            }
            // Both are written without asking for the count; if it is 1, the next byte overwrites
            // the second.
            to[0] = entry.bytes[0];
            to[1] = entry.bytes[1];
            to += entry.count;
            in.drop(entry.lengths & 15);
        }
    }
    for (; to < end; ++to) {
        if (!decode_one(decoder, in, *to))
            return false;
    }
    // Refills notice an overdraw only when called, so what was taken after the last one is checked
    // here.
    return !in.overdrawn();
}

// Lengths of the codes by how often each byte comes; parents follow their children.
static int find_code_lengths(const std::array<uint32_t, 256>& counts, std::array<uint8_t, 256>& lengths)
{
    struct Node { uint64_t count; int parent; };
    std::vector<Node> nodes;
    std::vector<int> by_count(256);
    for (int i = 0; i < 256; ++i) {
        nodes.push_back({counts[i], 0});
        by_count[i] = i;
    }
    std::ranges::stable_sort(by_count, {}, [&](int i) { return counts[i]; });
    // Inner nodes come out in rising order by themselves, so the two rarest are always in front.
    size_t leaf = 0, inner = 256;
    // Merges two queues: leaves sorted by count, and inner nodes in the order they were made. On a
    // tie the leaf goes first, which keeps the longest code as short as possible.
    const auto take_rarest = [&] {
        const bool take_leaf = inner == nodes.size() || (leaf < 256 && nodes[by_count[leaf]].count <= nodes[inner].count);
        return take_leaf ? by_count[leaf++] : int(inner++);
    };
    while (nodes.size() < max_huffman_nodes) {
        const int a = take_rarest(), b = take_rarest();
        nodes[a].parent = nodes[b].parent = int(nodes.size());
        nodes.push_back({nodes[a].count + nodes[b].count, 0});
    }
    std::vector<int> depths(nodes.size());
    int longest = 0;
    // Node 510 is the root. Going down from 509, a parent has its depth before its children need
    // it.
    for (int i = max_huffman_nodes - 2; i >= 0; --i)
        depths[i] = depths[nodes[i].parent] + 1;
    for (int i = 0; i < 256; ++i) {
        lengths[i] = uint8_t(std::min(depths[i], 255));
        longest = std::max(longest, depths[i]);
    }
    return longest;
}

// Codes of one length count up, and shorter ones come first.
static void number_codes(HuffmanEncoder& encoder)
{
    // Lengths of 1, 2 and 2 give 0, 10 and 11: the counter is 1 after the first code, and the
    // shift makes it 2. Thus no code is the start of another.
    int code = 0;
    for (int length = 1; length <= table_bits; ++length, code <<= 1) {
        for (int i = 0; i < 256; ++i) {
            if (encoder.lengths[i] == length)
                encoder.codes[i] = uint16_t(code++);
        }
    }
}

static void build_tree(HuffmanEncoder& encoder)
{
    std::vector<HuffmanNode>& tree = encoder.tree;
    tree = {{0, 0}};                    // children of 0: not made yet
    for (int i = 0; i < 256; ++i) {
        size_t node = 0;
        for (int bit = encoder.lengths[i] - 1; bit >= 0; --bit) {
            // A member pointer with an index stays valid when push_back moves the nodes; a plain
            // pointer would not.
            int16_t HuffmanNode::*side = encoder.codes[i] >> bit & 1 ? &HuffmanNode::right : &HuffmanNode::left;
            if (tree[node].*side == 0) {
                tree[node].*side = int16_t(tree.size() * 4);
                tree.push_back({0, 0});
            }
            node = size_t(tree[node].*side) / 4;
        }
        tree[node] = {-1, int16_t(i)};
    }
}

HuffmanEncoder make_huffman_encoder(const std::array<uint32_t, 256>& counts)
{
    std::array<uint32_t, 256> weights;
    // Bytes that never came count as 1, so they get a code too and the tree has all 256 leaves.
    std::ranges::transform(counts, weights.begin(), [](uint32_t count) { return std::max(count, 1u); });
    HuffmanEncoder encoder;
    // Codes get shorter when the counts move closer together.
    while (find_code_lengths(weights, encoder.lengths) > table_bits) {
        // 1000 becomes 501 and 1 stays 1. Repeated, this brings every weight to 1 or 2, where
        // codes are well below 12 bits, so the loop ends.
        for (uint32_t& weight : weights)
            weight = weight / 2 + 1;
    }
    number_codes(encoder);
    build_tree(encoder);
    return encoder;
}

size_t encode_huffman(const HuffmanEncoder& encoder, std::span<const uint8_t> bytes, uint8_t* out)
{
    const uint8_t* const start = out;
    uint64_t bits = 0;                  // the lowest `count` are still to be written, always fewer than 8
    int count = 0;
    const auto put_two = [&](size_t i, uint64_t& code, int& length) {
        const uint8_t a = bytes[i], b = bytes[i + 1];
        code = uint64_t(encoder.codes[a]) << encoder.lengths[b] | encoder.codes[b];
        length = encoder.lengths[a] + encoder.lengths[b];
    };
    const auto put = [&](uint64_t code, int length) {
        // At most 7 bits wait and at most 56 come, so they fit into 64. The store includes the
        // unfinished byte, which the next call writes again: 5 waiting and 12 new bits make 17, so
        // out moves by 2 and 1 bit waits. Older bits above the count are pushed out by the shift.
        bits = bits << length | code;
        count += length;
        store_big_endian(out, bits << (64 - count));
        out += count >> 3;
        count &= 7;
    };
    // Most of a picture is even, and the top bytes nearly always are.
    constexpr size_t zeros = 8;
    const int zero_length = encoder.lengths[0];
    // Eight codes of 7 bits make 56, the most that put can take at once.
    const bool zeros_fit = zeros * size_t(zero_length) <= 56;
    uint64_t zeros_code = 0;
    for (size_t n = 0; n < zeros && zeros_fit; ++n)
        zeros_code = zeros_code << zero_length | encoder.codes[0];
    size_t i = 0;
    while (i + 4 <= bytes.size()) {
        if (zeros_fit && i + zeros <= bytes.size() && load_big_endian(&bytes[i]) == 0) {
            put(zeros_code, int(zeros) * zero_length);
            i += zeros;
            continue;
        }
        uint64_t first, second;
        int first_length, second_length;
        put_two(i, first, first_length);
        put_two(i + 2, second, second_length);
        put(first << second_length | second, first_length + second_length);
        i += 4;
    }
    for (; i < bytes.size(); ++i)
        put(encoder.codes[bytes[i]], encoder.lengths[bytes[i]]);
    return size_t(out - start) + (count > 0);
}

}  // namespace canvora
