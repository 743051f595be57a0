/*
 * Checks the importers with real samples, with files built byte by byte and with files cut short,
 * and the LZW decoder against an encoder written here. The builders of Readers write minimal
 * headers, to which a case appends its pixel data. The file is then imported, and the test
 * compares rows, masks, selection, resolution or the one message. Pixels hold blue in the lowest
 * byte, then green, red and a top byte that is 255 in plain pictures.
 */
#include "fileio/documents/file_preview.h"
#include "fileio/formats/imported_files.h"
#include "fileio/formats/lzw.h"

#include <numeric>

using namespace canvora;

struct Readers : ImportedFiles {
    // All show the same picture of 13 by 9 pixels. The names steer what is expected: jpg at the
    // end allows rounding, alpha at the start calls for one mask.
    static constexpr const char* samples[] = {
        "rgb.bmp", "palette.bmp", "rgb.pcx", "palette.pcx", "packets.tga", "palette.tga", "interlaced.gif", "lzw.tif",
        "planes.tif", "palette.tif", "alpha.tif", "rgb.psd", "rgb.pct", "alpha.pct", "progressive.jpg",
    };

    static Bytes bmp(int width, int height, int bits)
    {
        // The pixels begin at 62 = 2 + 15 * 4, behind two palette entries. The value bits << 16 |
        // 1 packs two fields of 16 bits: one plane, then the bits per pixel.
        return text("BM") + little(4, {0, 0, 62, 40, width, height, bits << 16 | 1, 0, 0, 2835, 0, 0, 0, 0x111111, 0x222222});
    }
    static Bytes pcx(uint8_t version, uint8_t bits, uint8_t planes, int width, int height, int plane_bytes)
    {
        // The header takes 4 + 8 + 53 + 1 + 2 + 60 = 128 bytes and stores the last column and row,
        // hence the - 1.
        return Bytes{10, version, 1, bits} + little(2, {0, 0, width - 1, height - 1}) + Bytes(53) + Bytes{planes}
             + little(2, {plane_bytes}) + Bytes(60);
    }
    static Bytes targa(uint8_t type, uint8_t depth, uint8_t descriptor, int side = 5)
    {
        return Bytes{0, 0, type} + Bytes(9) + little(2, {side, side}) + Bytes{depth, descriptor};
    }
    // Two colors. The data is that of 0 1 1 0.
    static Bytes gif(const Bytes& extensions, int width, int height, uint8_t flags = 0)
    {
        // Codes are packed lowest bit first: 0x44 0x02 0x05 gives 4 (clear), 0, 1, 1 in 3 bits
        // each, then 0 and 5 (end) in 4 bits, as the table has reached 8 entries by then. A
        // picture of more than four pixels runs out of data.
        return text("GIF89a") + little(2, {99, 99}) + Bytes{0x80, 0, 0, 1, 1, 1, 2, 2, 2} + extensions + Bytes{0x2C}
             + little(2, {7, 7, width, height}) + Bytes{flags, 2, 3, 0x44, 0x02, 0x05, 0};
    }
    // The data lies at 8. Later tags replace earlier ones.
    static Bytes tiff(std::vector<std::pair<int, int>> tags, const Bytes& data, int next = 0)
    {
        tags.insert(tags.begin(), {{256, 5}, {257, 1}, {258, 8}, {262, 1}, {273, 8}});
        Bytes bytes = text({"II*\0", 4}) + little(4, {8 + std::ssize(data)}) + data + little(2, {std::ssize(tags)});
        for (const auto& [tag, value] : tags)
            bytes = bytes + little(2, {tag, 4}) + little(4, {1, value});
        return bytes + little(4, {next});
    }
};

TEST_F(Readers, ReadWhatOtherProgramsWrote)
{
    for (const std::string name : samples) {
        SCOPED_TRACE(name);
        const Owned<Picture> picture = import(name, sample(name));
        ASSERT_TRUE(picture && texts.empty());
        const auto [height, width, frames] = read_picture_info(picture->file.spec);
        ASSERT_EQ(std::tuple(height, width, picture->height, picture->width), std::tuple(9, 13, 9, 13));
        int worst = 0;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                // In the order of the shifts: blue, green, red, top byte. The pixel at x = 12, y =
                // 8 is 0xFFE4E028, from 228, 224 and 40.
                const int expected[] = {x < 6 ? 200 : 40, 28 * y, 19 * x, 255};
                for (int i = 0; i < 4; ++i)
                    worst = std::max(worst, std::abs(uint8_t(row_of(*picture, y)[size_t(x)] >> 8 * i) - expected[i]));
            }
        }
        EXPECT_LE(worst, name.ends_with("jpg") ? 4 : 0);
        EXPECT_FALSE(query_selection(picture.get()));
        ASSERT_EQ(picture->masks.planes.size(), name.starts_with("alpha") ? 1u : 0u);
        for (const MaskPlane& mask : picture->masks.planes)
            EXPECT_EQ(mask_row_of(*picture, mask, 8)[3], name == "alpha.tif" ? 195 : 60);
    }
    // The content decides about the format, not the extension.
    for (const char* name : {"really a TIFF.jpg", "really a TIFF.gif"})
        EXPECT_TRUE(import(name, sample("lzw.tif")) && texts.empty()) << name;
}

TEST_F(Readers, DecodePcxRunsWhereverTheyBegin)
{
    // Runs of every length, with values that look like counts, between few and many plain bytes.
    constexpr int width = 50, height = 900;
    Bytes file = pcx(3, 8, 1, width, height, width);
    Pixels expected;
    uint32_t seed = 1;
    // With a fixed seed the file is the same in each run. The limit is at most 256, so the result
    // fits in a byte.
    const auto below = [&](uint32_t limit) { return uint8_t(((seed = seed * 1664525 + 1013904223) >> 16) % limit); };
    while (expected.size() < width * height) {
        // Three counts in four are 0 to 2, the others 0 to 63; a count of 0 adds no pixel. About
        // half the values are 0xC0 or more, which a reader that lost its place would take for
        // counts.
        const uint8_t count = below(below(4) ? 3 : 64), value = below(2) ? uint8_t(0xC0 + below(64)) : below(256);
        file.insert(file.end(), {uint8_t(0xC0 + count), value});
        expected.insert(expected.end(), count, 0xFF000000 | value * 0x010101u);
        for (int plain = below(below(20) ? 2 : 150); plain > 0; --plain) {
            // A plain byte has to stay below 0xC0, or it would be read as a count.
            file.push_back(below(0xC0));
            expected.push_back(0xFF000000 | file.back() * 0x010101u);
        }
    }
    const Owned<Picture> picture = import("runs.pcx", file);
    ASSERT_TRUE(picture);
    for (int y = 0; y < height; ++y)
        ASSERT_EQ(row_of(*picture, y), Pixels(expected.begin() + y * width, expected.begin() + (y + 1) * width)) << y;
}

TEST_F(Readers, ReadRareLayouts)
{
    // Fax codes, highest bit first: 0111 is white 2, 10 is black 3, 00110101 is white 0, 0011 is
    // black 5. The first row of the case leaves 4 bits unused, so the second comes out right only
    // if it starts on a new byte.
    const Bytes white_2_black_3 = {0x7A}, white_0_black_5 = {0x35, 0x30};
    // In the first Targa case a run of 22 and a packet of 3 fill the 25 pixels; bottom up, the
    // last five, 7 7 1 2 3, become row 0. For five bits, 0x7C41 splits into 31, 2 and 1, each
    // times 8. The color map has one entry, number 4, so 3 and 5 turn black. The second directory
    // after the thumbnail lies at 91 = 8 + 5 + 2 + 6 * 12 + 4.
    const struct { const char* name; Bytes bytes; int y; Pixels row; } cases[] = {
        {"4 bits, palette past the end.bmp", bmp(5, 5, 4) + Bytes{0x01, 0x10, 0x10, 0} + Bytes(16),
         4, grays({0x11, 0x22, 0x22, 0x11, 0x22})},
        {"ramp of 1 bit.pcx", pcx(3, 1, 1, 3, 2, 1) + Bytes{0, 0xA0}, 1, grays({255, 0, 255})},
        {"ramp of 2 bits, empty run.pcx", pcx(3, 2, 1, 4, 2, 1) + Bytes{0xC0, 9, 0x1B, 0}, 0, grays({0, 85, 170, 255})},
        {"colors left out.pcx", pcx(5, 1, 1, 3, 2, 1) + Bytes{0, 0xA0}, 1, grays({255, 0, 255})},
        {"three planes of bits.pcx", pcx(3, 1, 3, 2, 2, 1) + Bytes{0x80, 0x40, 0x40, 0, 0, 0}, 0, {0xFF0000FF, 0xFFFFFF00}},
        {"run over two row ends.pcx", pcx(5, 8, 1, 2, 3, 2) + Bytes{0xC5, 99, 20}, 2, grays({99, 20})},
        {"packet over rows, bottom up.tga", targa(11, 8, 0) + Bytes{0x80 + 21, 7, 2, 1, 2, 3}, 0, grays({7, 7, 1, 2, 3})},
        {"from the top right.tga", targa(3, 8, 0x30) + Bytes{1, 2, 3, 4, 5} + Bytes(20), 0, grays({5, 4, 3, 2, 1})},
        {"five bits.tga", targa(10, 16, 0) + Bytes{0x80 + 24, 0x41, 0x7C}, 2, Pixels(5, 0xFFF81008)},
        {"index outside the map.tga",
         changed(targa(9, 8, 0x20), 1, {1, 9, 4, 0, 1, 0, 24}) + Bytes{9, 9, 9, 2, 3, 4, 5, 0x80 + 21, 4}, 0,
         grays({0, 9, 0, 9, 9})},
        {"interlaced, two empty passes.gif", gif({}, 2, 2, 0x40), 1, grays({2, 1})},
        {"control without transparency.gif", gif({0x21, 0xFE, 1, 0x2C, 0, 0x21, 0xF9, 4, 0, 0, 0, 1, 0}, 4, 1),
         0, grays({1, 2, 2, 1})},
        {"4 bits, 0 rows a strip.tif", tiff({{258, 4}, {278, 0}}, {0x01, 0x23, 0xF0}), 0, grays({0, 16, 32, 48, 240})},
        {"6 bits.tif", tiff({{258, 6}}, {0x04, 0x20, 0xC4, 0xFC}), 0, grays({4, 8, 12, 16, 252})},
        {"fax.tif", tiff({{258, 1}, {259, 2}, {262, 0}, {257, 2}}, white_0_black_5 + white_2_black_3),
         1, grays({255, 255, 0, 0, 0})},
        {"scanner.tif", tiff({{258, 4}, {259, 32809}}, {0xC5, 0x01, 0x5A, 0x9D}), 0, grays({80, 80, 96, 144, 96})},
        {"after a thumbnail.tif",
         tiff({{254, 1}}, Bytes(5, 7), 91) + little(2, {3, 256, 3, 1, 0, 2, 0, 257, 3, 1, 0, 1, 0, 273, 3, 1, 0, 8, 0}),
         0, grays({255, 255})},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const Owned<Picture> picture = import(c.name, c.bytes);
        ASSERT_TRUE(picture) << texts.at(0);
        EXPECT_EQ(row_of(*picture, c.y), c.row);
    }
}

TEST_F(Readers, TurnTransparencyIntoASelection)
{
    // The control block names color 1 as transparent. Its pixels are the ones that get a top byte
    // of 255, while color 0 gets 0.
    Owned<Picture> picture = import("gif", gif({0x21, 0xF9, 4, 1, 0, 0, 1, 0}, 4, 1));
    EXPECT_EQ(row_of(*picture, 0), (Pixels{0x00010101, 0xFF020202, 0xFF020202, 0x00010101}));
    EXPECT_TRUE(query_selection(picture.get()));
    // One run of 25 covers the picture. An alpha of 4 shared by all pixels still counts, unlike
    // 255 or 0 below.
    picture = import("tga", targa(10, 32, 0) + Bytes{0x80 + 24, 1, 2, 3, 4});
    EXPECT_EQ(row_of(*picture, 0), Pixels(5, 0x04030201));
    EXPECT_TRUE(query_selection(picture.get()));
    for (const uint8_t alpha : {255, 0}) {          // says nothing if all pixels have it
        picture = import("tga", targa(10, 32, 0) + Bytes{0x80 + 24, 1, 2, 3, alpha});
        EXPECT_EQ(row_of(*picture, 0), Pixels(5, 0xFF030201));
        EXPECT_FALSE(query_selection(picture.get()));
    }
}

TEST_F(Readers, TakeTheResolution)
{
    const auto tiff_of = [](int numerator, int denominator) {
        const Bytes bytes = tiff({{296, 3}, {282, 8}}, little(4, {numerator, denominator}));
        // The type of the last tag lies 14 bytes before the end: 4 for the next offset and 10 of
        // the tag's 12. Type 5 makes its value 8 an offset to the two numbers.
        return changed(bytes, bytes.size() - 14, {5});      // the last tag becomes a fraction
    };
    EXPECT_FLOAT_EQ(import("bmp", bmp(5, 5, 4) + Bytes(20))->resolution, 72.009f);
    EXPECT_FLOAT_EQ(import("jpg", sample("progressive.jpg"))->resolution, 254);
    // 201 / 2 is taken as 100 per centimeter, and 100 * 2.54 = 254. A denominator of 0 falls back
    // to 72.
    EXPECT_FLOAT_EQ(import("tif", tiff_of(201, 2))->resolution, 254);
    EXPECT_FLOAT_EQ(import("tif", tiff_of(201, 0))->resolution, 72);
}

TEST_F(Readers, RefuseWithOneMessageAndWithoutTakingMemory)
{
    // The width 0x10005 would pass for 5 if cut to 16 bits. In the ring, the directory at 8 names
    // 8 as the next one, and tag 254 marks it as a thumbnail to be passed over. The files named
    // huge promise far more pixels than their few bytes can hold.
    const struct { const char* name; Bytes bytes; int message; } cases[] = {
        {"narrow.bmp", bmp(4, 5, 24), 144},
        {"top down.bmp", bmp(5, -5, 24), 144},
        {"32 bits.bmp", bmp(5, 5, 32), 147},
        {"width beyond 16 bits.bmp", bmp(0x10005, 5, 4) + Bytes(20), 20},
        {"huge.bmp", bmp(32767, 32767, 4), 17},
        {"4 bits.pcx", pcx(5, 4, 1, 2, 2, 2) + Bytes(4), 145},
        {"short lines.pcx", pcx(5, 8, 1, 9, 2, 2) + Bytes(4), 145},
        {"huge.pcx", pcx(5, 8, 1, 32767, 32767, 32768) + Bytes(400, 0xFF), 17},
        {"type 0.tga", targa(0, 8, 0) + Bytes(25), 146},
        {"1 bit.tga", targa(3, 1, 0) + Bytes(25), 146},
        {"huge.tga", targa(10, 24, 0, 32767) + Bytes(400, 0xFF), 17},
        {"version.gif", changed(gif({}, 4, 1), 4, {'8'}), 409},
        {"unknown block.gif", gif({0x3B}, 4, 1), 408},
        {"early end code.gif", gif({}, 5, 1), 410},
        {"huge.gif", gif({}, 32767, 32767), 410},
        {"other.tif", text("something else"), 40},
        {"ring.tif", tiff({{254, 1}}, {}, 8), 36},
        {"jpeg.tif", tiff({{259, 7}, {258, 16}}, {}), 37},
        {"private.tif", tiff({{259, 32865}}, {}), 41},
        {"large strip.tif", tiff({{259, 5}, {256, 513}, {257, 512}}, {}), 37},
        {"cmyk.tif", tiff({{262, 5}, {258, 16}}, {}), 211},
        {"gray and alpha.tif", tiff({{277, 2}}, {}), 38},
        {"gray planes.tif", tiff({{284, 2}}, {}), 39},
        {"tiles.tif", tiff({{322, 16}}, {}), 39},
        {"lowest bit first.tif", tiff({{266, 2}}, {}), 39},
        {"old codes.tif", tiff({{259, 5}}, {0, 1, 2, 3, 4, 5}), 37},
        {"camera.heic", text({"\0\0\0\x18""ftypheic", 12}), 19},
        {"really a PNG.jpg", text("\x89PNG\r\n"), 19},
        {"no color map.tif", tiff({{262, 3}}, {}), 42},
        {"huge.tif", tiff({{256, 32767}, {257, 32767}, {278, 1}}, {}), 42},
        {"cmyk.jpg", sample("cmyk.jpg"), 453},
        {"other.jpg", text("something else"), 445},
        {"huge.pct", Bytes(514) + big(2, {0, 0, 32767, 32767, 0x1101, 0xFF00}), 17},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_FALSE(import(c.name, c.bytes));
        EXPECT_TRUE(told(c.message)) << testing::PrintToString(texts);
        EXPECT_FALSE(swap_file_is_open());
    }
    // The frame is top, left, bottom, right, so this drawing is 1 pixel high. It opens nothing,
    // yet without a message.
    EXPECT_FALSE(import("one row.pct", Bytes(514) + big(2, {0, 0, 1, 9, 0x1101, 0xFF00})));
    EXPECT_TRUE(texts.empty());
}

TEST_F(Readers, NeverTakeACutFileForWhole)
{
    for (const std::string name : samples) {
        const Bytes whole = sample(name);
        const Pixels last_row = row_of(*import(name, whole), 8);
        for (size_t size = 0; size < whole.size(); size += 7) {
            // Some files end in what no pixel needs, or in a palette that nothing announces.
            const Owned<Picture> picture = import(name, {whole.begin(), whole.begin() + int(size)});
            // A missing picture or a changed last row calls for exactly one message. palette.pcx
            // may change its colors silently, but still has to report when it doesn't open.
            if (!picture || (name != "palette.pcx" && row_of(*picture, 8) != last_row)) {
                ASSERT_EQ(texts.size(), 1u) << name << ' ' << size;
            }
        }
    }
}

TEST_F(Readers, FillManyTilesOfASmallPoolAndCanBeCancelled)
{
    constexpr int width = 500, height = 490;
    Bytes bytes = bmp(width, height, 24);
    // Each pixel holds its own number, which stays below 245000 and fits in three bytes, so a
    // misplaced tile shows. Rows of 1500 bytes, a multiple of 4, need no padding.
    for (int i = 0; i < width * height; ++i)
        bytes.insert(bytes.end(), {uint8_t(i), uint8_t(i >> 8), uint8_t(i >> 16)});
    const Owned<Picture> picture = import("bmp", bytes);
    Pixels expected(width);
    for (int y = 0; y < height; ++y) {
        std::iota(expected.begin(), expected.end(), 0xFF000000 + uint32_t(y * width));
        ASSERT_EQ(row_of(*picture, height - 1 - y), expected);
    }
    // The queued Command-period stops the next import, which gives neither picture nor message and
    // leaves user_abort false.
    mtb_post_event(key_down, '.', command_key);
    EXPECT_FALSE(import("bmp", bytes));
    EXPECT_TRUE(texts.empty() && !user_abort);
}

// The encoder is the textbook's, and never clears its table.
TEST(Lzw, GoesOnWithAFullTableInPiecesOfAnySize)
{
    std::mt19937 random(1);
    std::vector<uint8_t> plain, coded;
    // Runs of up to 900 bytes come first and put long strings into the table; runs of up to 3 then
    // fill it.
    while (plain.size() < 200'000)
        plain.insert(plain.end(), 1 + random() % (plain.size() < 5000 ? 900 : 3), uint8_t(random() % 4));
    std::map<std::pair<int, int>, int> table;
    // Codes 0 to 3 are the bytes, 4 clears and 5 ends, so the first new code is 6 and fits in 3
    // bits.
    int width = 3, held_bits = 0, prefix = plain[0];
    uint32_t held = 0;
    const auto put = [&](int code) {
        held |= uint32_t(code) << held_bits;
        for (held_bits += width; held_bits >= 8; held_bits -= 8, held >>= 8)
            coded.push_back(uint8_t(held));
    };
    for (const int byte : std::span(plain).subspan(1)) {
        if (const auto known = table.find({prefix, byte}); known != table.end()) {
            prefix = known->second;
            continue;
        }
        put(prefix);
        // New codes run from 6 to 4095, which makes 4090 entries. After that the table stays as it
        // is and coding goes on with it.
        if (const int next = int(table.size()) + 6; next < 4096) {
            table[{prefix, byte}] = next;
            // Widens when the new code no longer fits: 8 is the first to need 4 bits. As 4096 is
            // never given out, the width stops at 12.
            width += next == 1 << width;
        }
        prefix = byte;
    }
    put(prefix);
    // The end code also pushes out the last bits of the data, up to 7 of which may still be held.
    put(5);
    ASSERT_EQ(table.size(), 4090u);

    LzwDecoder decoder;
    begin_lzw(decoder, 2);
    size_t used = 0;
    for (size_t done = 0; done + 100 <= plain.size();) {
        // Pieces of 1 to 9 bytes split codes at varying points. The decoder moves piece past what
        // it used, and the rest is offered again.
        std::span<const uint8_t> piece = std::span(coded).subspan(used, std::min<size_t>(1 + random() % 9, coded.size() - used));
        ASSERT_TRUE(decode_gif_lzw(decoder, piece, 100));
        used = size_t(piece.data() - coded.data());
        if (const uint8_t* bytes = take_lzw_bytes(decoder, 100)) {
            ASSERT_TRUE(std::equal(bytes, bytes + 100, &plain[done])) << done;
            done += 100;
        }
    }
    // Bytes already taken have to leave the buffer, or it would grow to the size of all the data.
    EXPECT_LT(decoder.output.size(), plain.size() / 2);
}
