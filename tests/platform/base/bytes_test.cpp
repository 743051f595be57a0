/*
 * Checks reading and writing of big-endian numbers, counted strings, stored text and packed rows,
 * above all where the input is short or malformed. The functions move their reader, view or span
 * forward, so the tests look at what is left as well as at the result.
 */
#include "platform/base/bytes.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(Bytes, AReadPastTheEndSticksAsAFailure)
{
    const uint8_t bytes[] = {0x12, 0x34, 0xFF, 0xFE, 0x05};
    ByteReader in{bytes};
    EXPECT_EQ(read_u16(in), 0x1234);
    EXPECT_EQ(read_i16(in), -2);
    // Two bytes are wanted and only 0x05 is left, so the result is 0 and the failure flag is set.
    EXPECT_EQ(read_u16(in), 0);
    EXPECT_TRUE(in.failed);
    EXPECT_EQ(read_u8(in), 0);      // the one byte left belongs to a broken record
}

TEST(Bytes, CountedStringsStayInsideTheirField)
{
    ByteWriter out;
    // The field size includes the count byte. Five bytes hold the count and all four of the text.
    // With four, half a character would fit, so it is left out whole and a zero fills the gap.
    write_counted_string(out, "Zoë", 5);        // the e with dots has two bytes
    write_counted_string(out, "Zoë", 4);
    EXPECT_EQ(out.bytes, (std::vector<uint8_t>{4, 'Z', 'o', 0xC3, 0xAB, 2, 'Z', 'o', 0}));

    ByteReader in{out.bytes};
    EXPECT_EQ(read_counted_string(in, 5), "Zoë");
    EXPECT_EQ(read_counted_string(in, 4), "Zo");
    EXPECT_FALSE(in.failed);

    // A count of 4 can't fit a field of 4, which has room for 3 after the count. The string is
    // refused even though the bytes are there.
    const uint8_t too_long[] = {4, 'a', 'b', 'c', 'd'};
    in = {too_long};
    EXPECT_EQ(read_counted_string(in, 4), "");
    EXPECT_TRUE(in.failed);
}

TEST(Bytes, TextOfOlderFilesBecomesUtf8)
{
    // A lone 0xC9 at the end is not valid UTF-8, so the text is read as Mac Roman, where it is the
    // ellipsis.
    const uint8_t old[] = {'S', 'a', 'v', 'e', 0xC9};
    EXPECT_EQ(text_from_stored(old), "Save…");
    const uint8_t with_umlaut[] = {0xC3, 0xBC, 'b', 'e', 'r'};
    EXPECT_EQ(text_from_stored(with_umlaut), "über");
    EXPECT_FALSE(is_utf8("\xC0\xAF"));              // a slash in disguise
    EXPECT_FALSE(is_utf8("\xED\xA0\x80"));          // half a pair
    std::string_view rest = "€\xFF";
    EXPECT_EQ(next_utf8(rest), U'€');
    // The bad byte yields the replacement character and is consumed, so a loop over the text
    // always gets on. The 0 after it marks the end.
    EXPECT_EQ(next_utf8(rest), 0xFFFDu);
    EXPECT_EQ(next_utf8(rest), 0u);
}

TEST(Bytes, RunsStopAtBothEnds)
{
    // A control below 0x80 copies control + 1 bytes, one above it repeats the next byte 257 -
    // control times: 0xFE gives 3. Missing input leaves the row's zeros, and surplus output is
    // dropped.
    const struct { const char* what; std::vector<uint8_t> in; std::vector<uint8_t> out; size_t left; } cases[] = {
        {"literal, run, no-op", {1, 'a', 'b', 0x80, 0xFE, 'c', 9}, {'a', 'b', 'c', 'c', 'c'}, 1},
        {"run beyond the row",  {0x81, 'x', 7}, {'x', 'x', 'x', 'x', 'x'}, 1},
        {"literal cut off",     {9, 'a', 'b'}, {'a', 'b', 0, 0, 0}, 0},
        {"run without value",   {0xFE}, {0, 0, 0, 0, 0}, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<uint8_t> row(5);
        std::span<const uint8_t> in = c.in;
        std::span<uint8_t> out = row;
        mtb_unpack_runs(in, out);
        EXPECT_EQ(row, c.out);
        EXPECT_EQ(in.size(), c.left);
    }
}

// Long rows are decoded in blocks, their ends byte by byte.
TEST(Runs, OfEveryLengthFillALongRow)
{
    std::vector<uint8_t> packed, expected;
    for (int control = 0; control < 256; ++control) {
        packed.push_back(uint8_t(control));
        // A run stores one byte, and 0x80 stores none because the comparison yields 0.
        const int stored = control < 0x80 ? control + 1 : control > 0x80;
        for (int i = 0; i < stored; ++i) {
            packed.push_back(uint8_t(3 * control + i));
            // Literals add up to 8256 bytes and runs to 8255, so the row has 16511.
            expected.insert(expected.end(), size_t(control < 0x80 ? 1 : 257 - control), packed.back());
        }
    }
    // Decoding in blocks must not consume any of these bytes, so all 300 have to be left.
    packed.resize(packed.size() + 300);     // the next row
    std::vector<uint8_t> row(expected.size());
    std::span<const uint8_t> in = packed;
    std::span<uint8_t> out = row;
    mtb_unpack_runs(in, out);
    EXPECT_EQ(row, expected);
    EXPECT_EQ(in.size(), 300u);
}
