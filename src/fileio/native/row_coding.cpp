/*
 * Turns rows of pixels into coded blocks and back. Writing goes through pixels_to_planes,
 * take_differences and append_block; reading goes through decode_block, undo_differences and
 * planes_to_pixels. The difference steps carry `former` from row to row, so the rows of one plane
 * must pass in order with the same buffer, and a row can't be decoded without those before it.
 * append_block tries Huffman codes, plain bytes and runs, and keeps the smallest.
 */
#include "fileio/native/row_coding.h"

#include "platform/base/cpu.h"

#include <algorithm>
#include <cstring>

namespace canvora {

constexpr size_t longest_run = 256;

// Each run is a kind, its length minus 1, and one byte to repeat or the bytes themselves.
static bool decode_runs(std::span<const uint8_t> data, std::span<uint8_t> out)
{
    // The bytes 1, 4, 7 give five sevens; 0, 1, 8, 9 give 8 and 9 as they are.
    while (data.size() > 1) {                       // one more byte only pads
        const uint8_t kind = data[0];
        const size_t count = size_t(data[1]) + 1, bytes = kind == 1 ? 1 : count;
        // Checked before copying: the kind is known, the run's bytes are all there, and the result
        // still fits into the row.
        if (kind > 1 || data.size() < 2 + bytes || count > out.size())
            return false;
        if (kind == 1)
            std::memset(out.data(), data[2], count);
        else
            std::memcpy(out.data(), &data[2], count);
        data = data.subspan(2 + bytes);
        out = out.subspan(count);
    }
    // A row that came out too short is damaged as well.
    return out.empty();
}

bool decode_block(uint8_t method, uint8_t first, std::span<const uint8_t> data, const HuffmanDecoder& decoder,
                  std::span<uint8_t> out)
{
    // The first byte travels in the block's header and is never coded, so `out` must hold at least
    // one byte.
    out[0] = first;
    out = out.subspan(1);
    switch (method) {
    case block_huffman: return decode_huffman(decoder, data, out);
    case block_runs: return decode_runs(data, out);
    case block_stored:
        // More data than needed is fine, because a block may end with a padding byte.
        if (data.size() < out.size())
            return false;
        std::copy_n(data.data(), out.size(), out.data());
        return true;
    default: return false;
    }
}

// Works in place on `row`. Afterwards `former` holds this row's steps from byte to byte, not its
// bytes, which is just what take_differences leaves there. The first loop has no dependence
// between neighbours and can run wide; only the running sum must go byte by byte.
void undo_differences(std::span<uint8_t> row, std::span<uint8_t> former)
{
    uint8_t* __restrict bytes = row.data();
    uint8_t* __restrict above = former.data();
    const size_t count = row.size();
    for (size_t i = 0; i < count; ++i)
        above[i] = uint8_t(above[i] + bytes[i]);
    uint8_t sum = 0;
    for (size_t i = 0; i < count; ++i)
        bytes[i] = sum = uint8_t(sum + above[i]);
}

// Rows 10, 12, 15 and 11, 13, 16 become 10, 2, 3 and 1, 0, 0: the second row has nearly the same
// steps as the first. Sums and differences wrap at 256 on both sides, so nothing is lost.
CANVORA_WIDE_LOOPS void take_differences(std::span<const uint8_t> row, std::span<uint8_t> former, std::span<uint8_t> out)
{
    const uint8_t* bytes = row.data();
    uint8_t* __restrict above = former.data();
    uint8_t* __restrict to = out.data();
    const size_t count = row.size();
    // The first byte has none before it and counts as a step from 0.
    to[0] = uint8_t(bytes[0] - above[0]);
    above[0] = bytes[0];
    for (size_t i = 1; i < count; ++i) {
        const uint8_t step = uint8_t(bytes[i] - bytes[i - 1]);
        to[i] = uint8_t(step - above[i]);
        above[i] = step;
    }
}

void planes_to_pixels(std::span<const uint8_t> planes, std::span<uint32_t> pixels)
{
    const size_t width = pixels.size();
    const uint8_t* bytes = planes.data();
    uint32_t* __restrict to = pixels.data();
    for (size_t x = 0; x < width; ++x) {
        // In a row of width 2, pixel 0 is gathered from bytes 0, 2, 4 and 6. `planes` must hold
        // four times the width.
        to[x] = uint32_t(bytes[x]) << 24 | uint32_t(bytes[x + width]) << 16 | uint32_t(bytes[x + 2 * width]) << 8
              | bytes[x + 3 * width];
    }
}

CANVORA_WIDE_LOOPS void pixels_to_planes(std::span<const uint32_t> pixels, std::span<uint8_t> planes)
{
    const size_t width = pixels.size();
    const uint32_t* __restrict from = pixels.data();
    for (int plane = 0; plane < 4; ++plane) {
        uint8_t* __restrict to = planes.data() + size_t(plane) * width;
        const int shift = 24 - 8 * plane;
        for (size_t x = 0; x < width; ++x)
            to[x] = uint8_t(from[x] >> shift);
    }
}

// Counts the bytes equal to the one before them. Up to 255 ones fit into an 8-bit sum, so each
// stretch is added to the total before it could wrap. A stretch compares its first byte with the
// last of the previous one, so no pair is missed.
CANVORA_WIDE_LOOPS static size_t count_repeats(std::span<const uint8_t> bytes)
{
    constexpr size_t most = 255;        // sums of 8 bits are added many at a time
    size_t repeats = 0;
    for (size_t i = 1; i < bytes.size(); i += most) {
        const uint8_t* from = &bytes[i];
        const size_t count = std::min(most, bytes.size() - i);
        uint8_t sum = 0;
        for (size_t k = 0; k < count; ++k)
            sum = uint8_t(sum + (from[k] == from[k - 1]));
        repeats += sum;
    }
    return repeats;
}

// Returns the end, or null when it would not be before `limit`.
static uint8_t* encode_runs(std::span<const uint8_t> bytes, uint8_t* out, const uint8_t* limit)
{
    constexpr size_t worth_a_run = 5;               // a shorter one costs more than it saves
    size_t literal = 0;                             // start of what no run has taken yet
    const auto put_literals = [&](size_t end) {
        while (literal < end) {
            const size_t count = std::min(end - literal, longest_run);
            // Two bytes of header and the literals must leave at least one byte free before
            // `limit`; a result of equal length is no gain.
            if (size_t(limit - out) <= count + 2)
                return false;
            *out++ = 0;
            *out++ = uint8_t(count - 1);
            std::memcpy(out, &bytes[literal], count);
            out += count;
            literal += count;
        }
        return true;
    };
    for (size_t i = 0; i < bytes.size();) {
        size_t end = i + 1;
        while (end < bytes.size() && bytes[end] == bytes[i] && end - i < longest_run)
            ++end;
        // A run takes 3 bytes, and literals after it need a new header of 2, so 5 equal bytes are
        // the first that can't lose.
        if (end - i >= worth_a_run) {
            if (!put_literals(i) || limit - out <= 3)
                return nullptr;
            *out++ = 1;
            *out++ = uint8_t(end - i - 1);
            *out++ = bytes[i];
            literal = end;
        }
        i = end;
    }
    return put_literals(bytes.size()) ? out : nullptr;
}

void append_block(std::vector<uint8_t>& out, std::span<const uint8_t> differences, const HuffmanEncoder& encoder)
{
    const std::span<const uint8_t> rest = differences.subspan(1);
    const size_t start = out.size();
    // Room beyond the plain size, because the Huffman result is written first and compared later.
    // `data` stays valid since `out` isn't resized again until the end.
    out.resize(start + block_header_size + rest.size() * 3 / 2 + 16);
    uint8_t* const data = &out[start + block_header_size];

    BlockMethod method = block_huffman;
    size_t size = encode_huffman(encoder, rest, data);
    if (size >= rest.size()) {
        method = block_stored;
        size = rest.size();
        std::memcpy(data, rest.data(), size);
    }
    // Each byte that differs from the one before takes one itself.
    if (rest.size() - count_repeats(rest) < size) {
        // Runs go into a buffer of their own: `data` still holds the best result so far, which
        // stays when encode_runs gives up.
        std::vector<uint8_t> runs(size);
        if (const uint8_t* end = encode_runs(rest, runs.data(), runs.data() + size)) {
            method = block_runs;
            size = size_t(end - runs.data());
            std::memcpy(data, runs.data(), size);
        }
    }
    // Data is padded with a zero to an even size of at least 2: 5 bytes become 6, and the stored
    // length is 10, as it includes the header. It is stored high byte first.
    const size_t padded = std::max<size_t>(size + (size & 1), 2);
    std::memset(data + size, 0, padded - size);
    const size_t length = block_header_size + padded;
    out[start] = method;
    out[start + 1] = differences[0];
    out[start + 2] = uint8_t(length >> 8);
    out[start + 3] = uint8_t(length);
    out.resize(start + length);
}

}  // namespace canvora
