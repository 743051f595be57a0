/*
 * Decodes single rows of two TIFF codings. For fax rows, the code lists are expanded once per
 * color into a table indexed by the next 13 bits, so one lookup gives both a run and the length of
 * its code; runs of white and black then alternate until the row is full. Thunderscan rows hold
 * four-bit values, written as repeats, differences or new values, one byte at a time. Both
 * decoders clear the row first and start afresh with each call; what passes from row to row is the
 * position of `in`.
 */
#include "fileio/formats/tiff_codings.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace canvora {

namespace {

// The codes of ITU-T T.4 for runs of 0 to 63, then for the multiples of 64 up to 1,728.
constexpr std::string_view white_codes =
    "00110101 000111 0111 1000 1011 1100 1110 1111 10011 10100 00111 01000 001000 000011 110100 110101 101010 101011 "
    "0100111 0001100 0001000 0010111 0000011 0000100 0101000 0101011 0010011 0100100 0011000 00000010 00000011 00011010 "
    "00011011 00010010 00010011 00010100 00010101 00010110 00010111 00101000 00101001 00101010 00101011 00101100 00101101 "
    "00000100 00000101 00001010 00001011 01010010 01010011 01010100 01010101 00100100 00100101 01011000 01011001 01011010 "
    "01011011 01001010 01001011 00110010 00110011 00110100 "
    "11011 10010 010111 0110111 00110110 00110111 01100100 01100101 01101000 01100111 011001100 011001101 011010010 "
    "011010011 011010100 011010101 011010110 011010111 011011000 011011001 011011010 011011011 010011000 010011001 "
    "010011010 011000 010011011 ";
// A code's place in the list gives its run, and a code is stored when the space after it is met.
// So the order must not change, and the last code needs its space too.
constexpr std::string_view black_codes =
    "0000110111 010 11 10 011 0011 0010 00011 000101 000100 0000100 0000101 0000111 00000100 00000111 000011000 0000010111 "
    "0000011000 0000001000 00001100111 00001101000 00001101100 00000110111 00000101000 00000010111 00000011000 000011001010 "
    "000011001011 000011001100 000011001101 000001101000 000001101001 000001101010 000001101011 000011010010 000011010011 "
    "000011010100 000011010101 000011010110 000011010111 000001101100 000001101101 000011011010 000011011011 000001010100 "
    "000001010101 000001010110 000001010111 000001100100 000001100101 000001010010 000001010011 000000100100 000000110111 "
    "000000111000 000000100111 000000101000 000001011000 000001011001 000000101011 000000101100 000001011010 000001100110 "
    "000001100111 "
    "0000001111 000011001000 000011001001 000001011011 000000110011 000000110100 000000110101 0000001101100 0000001101101 "
    "0000001001010 0000001001011 0000001001100 0000001001101 0000001110010 0000001110011 0000001110100 0000001110101 "
    "0000001110110 0000001110111 0000001010010 0000001010011 0000001010100 0000001010101 0000001011010 0000001011011 "
    "0000001100100 0000001100101 ";
// The multiples of 64 from 1,792 to 2,560, in both colors.
constexpr std::string_view long_codes =
    "00000001000 00000001100 00000001101 000000010010 000000010011 000000010100 000000010101 000000010110 000000010111 "
    "000000011100 000000011101 000000011110 000000011111 ";

// Runs from 64 up are make-up codes, which a shorter run must follow.
constexpr int longest_code = 13, first_make_up = 64;

struct RunCode {
    uint16_t run = 0;
    uint8_t length = 0;         // bits; 0: no code begins like this
};
using RunTable = std::vector<RunCode>;      // by the next 13 bits

RunTable make_run_table(std::string_view own_codes)
{
    // 8,192 entries, one for each value of 13 bits. Those that no code fills keep length 0 and
    // mark wrong data.
    RunTable table(1 << longest_code);
    int run = 0, code = 0, length = 0;
    for (const std::string_view codes : {own_codes, long_codes}) {
        for (const char digit : codes) {
            if (digit != ' ') {
                code = code << 1 | (digit - '0');
                ++length;
                continue;
            }
            // A short code fills the entries for all values of the bits behind it. White run 2 is
            // 0111: 4 bits, 9 to spare, so the 512 entries from 3,584 on get it.
            const int spare = longest_code - length;
            std::fill_n(&table[size_t(code) << spare], 1 << spare, RunCode{uint16_t(run), uint8_t(length)});
            // Counts 0 to 63 by ones, then 64, 128 and so on. The own codes end at 1,728, so the
            // long ones carry on at 1,792 without a reset.
            run += run < first_make_up ? 1 : first_make_up;
            code = length = 0;
        }
    }
    return table;
}

struct BitReader {
    std::span<const uint8_t> bytes;
    size_t position = 0;        // bits
};

// Returns -1 for a wrong code and at the end of the data.
int decode_run(BitReader& in, const RunTable& table)
{
    for (int run = 0;;) {
        // Three bytes always cover the 13 bits, which start at most 7 bits into the first. Bytes
        // past the end count as 0, so a code near the end can still be looked up.
        uint32_t window = 0;
        for (size_t i = in.position / 8; i < in.position / 8 + 3; ++i)
            window = window << 8 | (i < in.bytes.size() ? in.bytes[i] : 0);
        const RunCode code = table[window >> (24 - longest_code - in.position % 8) & (table.size() - 1)];
        in.position += code.length;
        // The lookup may have matched zeros added past the end, so a code is accepted only if its
        // bits were really there. Length 0 must stop here too, as the position would not move.
        if (code.length == 0 || in.position > in.bytes.size() * 8)
            return -1;
        // Make-up codes add up until a run below 64 ends the sum: 200 is 192 and then 8. The limit
        // keeps a long series of them from overflowing.
        run = std::min(run + code.run, 0xFFFF);
        if (code.run < first_make_up)
            return run;
    }
}

int decode_white_run(BitReader& in)
{
    // Built at the first call and shared by all later ones.
    static const RunTable table = make_run_table(white_codes);
    return decode_run(in, table);
}

int decode_black_run(BitReader& in)
{
    static const RunTable table = make_run_table(black_codes);
    return decode_run(in, table);
}

}  // namespace

bool decode_ccitt_row(std::span<const uint8_t>& in, int width, std::span<uint8_t> row)
{
    // White needs no drawing after this; only black runs set bits.
    std::ranges::fill(row, 0);
    BitReader bits{in};
    bool black = false;
    // A row begins with white, so one that starts black has a white run of 0 first. On success
    // `in` moves on by whole bytes: 19 bits used make 3 bytes, and the next row starts behind
    // them. On failure it stays.
    for (int x = 0; x < width; black = !black) {
        const int run = black ? decode_black_run(bits) : decode_white_run(bits);
        if (run < 0)
            return false;
        // A run that goes beyond the row is cut off at its edge.
        const int end = std::min(x + run, width);
        for (; black && x < end; ++x)
            row[size_t(x) / 8] |= uint8_t(0x80 >> x % 8);
        x = end;
    }
    in = in.subspan((bits.position + 7) / 8);
    return true;
}

bool decode_thunderscan_row(std::span<const uint8_t>& in, int width, std::span<uint8_t> row)
{
    // The two highest bits of a byte select the kind, the other six are its data.
    enum Kind { repeat, three_deltas, two_deltas, new_value };
    // `skip` stands for no pixel, so a byte can yield fewer pixels than it has fields. 0x5E holds
    // the deltas 1, -1 and skip: after the value 5 come 6 and 5.
    constexpr int skip = 99, small_deltas[] = {0, 1, skip, -1}, large_deltas[] = {0, 1, 2, 3, skip, -3, -2, -1};
    std::ranges::fill(row, 0);
    int x = 0, value = 0;
    const auto emit = [&](int delta) {
        // Also drops pixels beyond the width, as the last byte may describe more than the row
        // needs.
        if (delta == skip || x == width)
            return;
        // Values wrap within four bits: 15 plus 1 gives 0, and 0 minus 1 gives 15.
        value = (value + delta) & 15;
        row[size_t(x) / 2] |= uint8_t(x % 2 ? value : value << 4);
        ++x;
    };
    for (; x < width && !in.empty(); in = in.subspan(1)) {
        const int code = in[0];
        switch (code >> 6) {
        case repeat:
            // The kind's bits are 0 here, so the whole byte is the count, 0 to 63.
            for (int i = 0; i < code; ++i)
                emit(0);
            break;
        case three_deltas:
            for (const int shift : {4, 2, 0})
                emit(small_deltas[code >> shift & 3]);
            break;
        case two_deltas:
            for (const int shift : {3, 0})
                emit(large_deltas[code >> shift & 7]);
            break;
        case new_value:
            // The difference cancels the old value, so the new one is just the low four bits.
            emit((code & 15) - value);
            break;
        }
    }
    return x == width;
}

}  // namespace canvora
