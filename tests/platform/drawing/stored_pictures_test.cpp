/*
 * Plays stored pictures, written as hexadecimal text and turned into bytes by bytes_of, onto a
 * Paper and compares the result. The pictures cover color blocks in several packings and both
 * versions of the format, drawn at their own size and stretched. Pictures cut short must be
 * refused, and randomly damaged ones must at least do no harm, whether they are refused or drawn.
 */
#include "platform/paper.h"

#include <gtest/gtest.h>
#include <random>

using namespace canvora;

// Bytes from hexadecimal text; blanks don't matter.
static std::vector<uint8_t> bytes_of(std::string_view hex)
{
    std::vector<uint8_t> bytes;
    int digits = 0, value = 0;
    for (char c : hex) {
        if (c == ' ')
            continue;
        // Takes capital letters only: "7F" gives 7 * 16 + 15 = 127. Digits are counted across
        // blanks, so grouping is free.
        value = value * 16 + (c <= '9' ? c - '0' : c - 'A' + 10);
        if (++digits % 2 == 0) {
            bytes.push_back(uint8_t(value));
            value = 0;
        }
    }
    return bytes;
}

// One block of 2 x 2 colors. `format`: packing, bits a pixel, components.
static std::vector<uint8_t> colors(const std::string& format, const std::string& rows)
{
    const std::string zero = "00000000 ", dots = "00480000 ", square = "0000 0000 0002 0002 ";
    // The first five characters are the packing with its blank. The rest goes in further on, so
    // the two parts are separated here.
    const std::string packing = format.substr(0, 5), sizes = format.substr(5);
    return bytes_of("0000" + square + "0011 02FF 0C00 FFFE 0000" + dots + dots + square + zero +
                    "009A 000000FF 8008" + square + "0000" + packing + zero + dots + dots + "0010" + sizes + "0008" +
                    zero + zero + zero + square + square + "0000" + rows + "00FF");
}

TEST(StoredPictures, ReadColorsInEveryPacking)
{
    // The top byte survives with four components and reads as 0 with three. In "planes", 05 is the
    // length of the packed row, 01 copies two bytes and FD repeats 00 four times: red 00 FF, green
    // 00 00, blue 00 00, hence black and red. In "words" the same counts apply to whole 16-bit
    // words.
    const struct { const char* what; std::vector<uint8_t> picture; std::vector<uint32_t> pixels; } cases[] = {
        {"with opacity", colors("0001 0020 0004", "80000000 00FF0000 FFFFFFFF 7F102030"),
         {0x80000000, 0xFF0000, 0xFFFFFFFF, 0x7F102030}},
        {"unused top byte", colors("0001 0020 0003", "80000000 00FF0000 FFFFFFFF 7F102030"),
         {0, 0xFF0000, 0xFFFFFF, 0x102030}},
        {"no top byte", colors("0002 0020 0003", "000000 FF0000 FFFFFF 102030"), {0, 0xFF0000, 0xFFFFFF, 0x102030}},
        {"planes", colors("0004 0020 0003", "05 01 00FF FD 00  07 05 FF10 FF20 FF30"),
         {0, 0xFF0000, 0xFFFFFF, 0x102030}},
        {"words", colors("0003 0010 0003", "05 01 0000 7C00  03 FF 7FFF"), {0, 0xFF0000, 0xFFFFFF, 0xFFFFFF}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        for (int scale : {1, 2}) {
            Paper paper(2, 2, scale);
            EXPECT_TRUE(mtb_draw_picture(c.picture, paper.map.bounds));
            // Looks at the top right pixel of each block: at scale 2, i = 3 reads x = 3, y = 2.
            for (int i = 0; i < 4; ++i)
                EXPECT_EQ(paper.at(i % 2 * scale + scale - 1, i / 2 * scale), c.pixels[i]) << i;
        }
        // Whatever is cut off or wrong ends the drawing.
        Paper paper(2, 2);
        // Stops short of the end code, which is the last two bytes, so that each cut takes away
        // something before it.
        for (size_t size = 0; size + 2 < c.picture.size(); ++size)
            EXPECT_FALSE(mtb_draw_picture(std::span(c.picture).first(size), paper.map.bounds)) << size;
    }
}

// The bits start with AA, which is #.#.#.#. in row 0; inverting that row at the end makes it equal
// to row 1, which comes from 55.
static const char* const version_1 =
    "0000 0000 0000 0004 0008  11 01 "
    "90 0002 0000 0000 0002 0008  0000 0000 0002 0008  0000 0000 0002 0008  0000 AA00 5500 "    // bits
    "31 0002 0001 0004 0003 "           // paint a rectangle
    "22 0003 0004 03 00 "               // line
    "33 0000 0000 0001 0008 "           // invert a rectangle
    "A1 0000 0003 FFFFFF FF";           // remark, end

// The first clip holds rows 0-1 in full and columns 0-3 of rows 2-3, so the rectangle is painted
// in that shape. The second clip opens the whole frame for the triangle at the lower right.
// Inverting columns 1 to 7 then clears rows 0-1 and turns row 2 into ....####, while the triangle
// appears white in rows 3 to 5.
static const char* const version_2 =
    "0000 0000 0000 0006 0008  0011 02FF 0C00 FFFF FFFF 0000 0000 0000 0000 0000 0000 0000 0000 0000 0000 "
    "0001 0024 0000 0000 0004 0008  0000 0000 0008 7FFF 0002 0004 0008 7FFF 0004 0000 0004 7FFF 7FFF "    // clip
    "0004 00 00 "                       // plain text, and a byte to the even offset
    "0031 0000 0001 0006 0008 "         // paint a rectangle
    "0001 000A 0000 0000 0006 0008 "    // clip
    "0071 0016 0000 0000 0006 0008  0003 0008 0006 0008 0006 0005 "    // paint a polygon
    "003B 0024 0002 FFFF "              // invert the same rectangle, skip what nobody uses
    "00FF";

TEST(StoredPictures, PlayBothVersions)
{
    // The picture is fitted to the given rectangle: 16 columns for a frame 8 wide double the
    // columns and leave the rows alone.
    const struct { const char* hex; int width, height; const char* drawn; } cases[] = {
        {version_1, 8, 4, ".#.#.#.#\n.#.#.#.#\n.##.....\n.##.####\n"},
        {version_1, 16, 4, "..##..##..##..##\n..##..##..##..##\n..####..........\n..####..########\n"},
        {version_2, 8, 6, "........\n........\n....####\n....###.\n.#####..\n.####...\n"},
    };
    for (const auto& c : cases) {
        Paper paper(c.width, c.height);
        EXPECT_TRUE(mtb_draw_picture(bytes_of(c.hex), paper.map.bounds));
        EXPECT_EQ(paper.text(), c.drawn);
        EXPECT_FALSE(mtb_empty_region(paper.port.damage));
        EXPECT_EQ(paper.port.pen, Point());         // the caller's pen stays
    }
}

TEST(StoredPictures, SurviveDamage)
{
    std::mt19937 random(5);
    const std::vector<uint8_t> pictures[] = {
        bytes_of(version_1), bytes_of(version_2), colors("0004 0020 0003", "05 01 00FF FD 00  07 05 FF10 FF20 FF30")};
    Paper paper(8, 6);
    int refused = 0;
    for (int round = 0; round < 3000; ++round) {
        // A fresh copy, so damage doesn't add up over the rounds.
        std::vector<uint8_t> picture = pictures[round % 3];
        // Changes up to three bytes, as a place may be hit twice. One time in three the value is
        // FF, which makes lengths and counts large.
        for (int i = 0; i < 3; ++i)
            picture[random() % picture.size()] = uint8_t(random() % 3 ? random() : 0xFF);
        refused += !mtb_draw_picture(picture, paper.map.bounds);
    }
    // Shows that the damage often matters; the other pictures may still play to their end.
    EXPECT_GT(refused, 500);
}
