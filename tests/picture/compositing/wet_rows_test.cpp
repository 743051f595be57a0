/*
 * Checks how wet paint is laid over canvas rows and how rows of a tile are combined into the
 * output. A density table turns the strength of the paint into a concentration that grows with
 * wet_fringe_value. The tile combiners are run through one table of expected formulas, at full
 * size and reduced. The fringe value and the color tables are global, so the tests put them back.
 */
#include "picture/compositing/wet_rows.h"

#include "picture/density_fixture.h"
#include "picture/pixels/color_luts.h"

#include <gtest/gtest.h>

#include <vector>

using namespace canvora;

TEST(WetRows, ConcentrationGrowsWithTheFringe)
{
    // Entry i is (i + 1) * 256 / 17 rounded down: entry 16 is exactly 256, and entry 63 is 16384 /
    // 17 = 963.
    const auto plain = build_density_table(fixed_one);
    EXPECT_EQ(plain[0], 15);        // 256 / 17
    EXPECT_EQ(plain[16], 256);
    EXPECT_EQ(plain[63], 963);
    EXPECT_EQ(build_density_table(0xFFFF), plain);
    EXPECT_EQ(build_density_table(0)[0], 256);
    EXPECT_EQ(build_density_table(5 * fixed_one)[63], 65535);    // no wrapping into pale paint
}

TEST(WetRows, WetPaintLiesOverTheCanvasAsDye)
{
    ASSERT_TRUE(load_shipped_densities());
    // The top byte is the strength. Without its two flag bits 0x43 equals 0x40, which is level 16
    // of 64. The canvas's own top byte 0x77 must survive in all results.
    const uint32_t wet[] = {0, 0x40204060, 0x43204060, 0x00FFFFFE, 0x80204060, 0xFF000000};
    const uint32_t canvas = 0x77FFFFFF;
    std::vector<uint32_t> row(6, canvas);
    composite_wet_layer_row(row.data(), wet, 6, 1);
    EXPECT_EQ(row[0], canvas);          // dry
    EXPECT_EQ(row[1], 0x77204060u);     // full strength from 64 on
    EXPECT_EQ(row[2], row[1]);          // the two lowest bits are flags
    EXPECT_EQ(row[3], canvas);          // thinnest paint
    EXPECT_LT(row[4] & 0xFF, 0x30u);    // gathers and darkens
    EXPECT_EQ(row[5], 0x77000000u);

    // A reduced view takes every second pixel; a stronger fringe takes effect at once,
    // also beyond the densest level.
    wet_fringe_value = 4 * fixed_one;
    std::vector<uint32_t> reduced(6, canvas);
    // Three pixels at step 2 use places 0, 2 and 4 of both rows, so the odd places must keep the
    // canvas.
    composite_wet_layer_row(reduced.data(), wet, 3, 2);
    wet_fringe_value = fixed_one;
    EXPECT_EQ(reduced, (std::vector<uint32_t>{canvas, canvas, row[2], canvas, 0x77000000, canvas}));
}

TEST(TileRows, CombinersWriteWhatTheStepSelects)
{
    std::vector<uint32_t> tile(120 * 120), other(120 * 120, 0x02040608);
    // Green holds the column and blue the row, so a misplaced pixel shows. The top byte goes
    // through 0, 255 and 128, to give the mask combiners both ends and a middle.
    for (int i = 0; i < 120 * 120; ++i)
        tile[i] = uint32_t(i % 3 == 0 ? 0 : i % 3 == 1 ? 255 : 128) << 24 | uint32_t(i % 120) << 8 | uint32_t(i / 120);
    red_lut.fill(9);
    for (int i = 0; i < 256; ++i)
        green_lut[i] = uint8_t(255 - i), mask_lut[i] = uint8_t(i / 2);
    const uint32_t* tiles[] = {tile.data(), other.data(), other.data(), other.data(), other.data()};

    // Red is 9 throughout, green is turned round and blue passes unchanged, as its table is left
    // alone.
    const auto mapped = [](uint32_t p) { return 0x090000 | (0xFF00 - (p & 0xFF00)) | (p & 0xFF); };
    // Masking after the shift keeps the low bit of one channel out of the next. The sums halve the
    // first tile and add the others whole, so "sum of 3" adds 2 * 0x02040608.
    const struct { const char* what; TileRowCombiner* combine; uint32_t (*expected)(uint32_t); } cases[] = {
        {"lut", combine_tile_rows_lut, mapped},
        {"gray", combine_tile_rows_alpha_gray, [](uint32_t p) { return (p >> 24) * 0x010101; }},
        {"mask lut", combine_tile_rows_alpha_lut, [](uint32_t p) { return (p >> 25) * 0x010101; }},
        {"average", combine_tile_rows_average2, [](uint32_t p) { return (p >> 1 & 0x7F7F7F7F) + 0x01020304; }},
        {"sum of 3", combine_tile_rows_sum3, [](uint32_t p) { return (p >> 1 & 0x7F7F7F7F) + 2 * 0x02040608; }},
        {"sum of 4", combine_tile_rows_sum4, [](uint32_t p) { return (p >> 1 & 0x7F7F7F7F) + 3 * 0x02040608; }},
        {"sum of 5", combine_tile_rows_sum5, [](uint32_t p) { return (p >> 1 & 0x7F7F7F7F) + 4 * 0x02040608; }},
    };
    for (const auto& c : cases) {
        for (int step : {1, 3}) {
            SCOPED_TRACE(testing::Message() << c.what << ", step " << step);
            const int width = 120 / step;
            std::vector<uint32_t> output(width * width, 0xEEEEEEEE), expected = output;
            const Rect part{6, 9, 48, 119};
            // At step 3 the part yields 14 rows of 36 pixels, starting at row 2, column 3 of the
            // output. Everything around them must keep the filler 0xEEEEEEEE.
            for (int y = 0; y < rect_height(part) / step; ++y)
                for (int x = 0; x < rect_width(part) / step; ++x)
                    expected[(6 / step + y) * width + 9 / step + x] = c.expected(tile[(6 + y * step) * 120 + 9 + x * step]);
            c.combine(tiles, output.data(), width, step, part);
            EXPECT_EQ(output, expected);
            c.combine(tiles, output.data(), width, 3, {0, 0, 2, 2});    // narrower than the step
            EXPECT_EQ(output, expected);
        }
    }

    // Where nothing is selected the tables show fully, and where all is, not at all.
    std::vector<uint32_t> output(120 * 120);
    combine_tile_rows_lut_blend(tiles, output.data(), 120, 1, {0, 0, 1, 3});
    EXPECT_EQ(output[0], mapped(tile[0]));
    EXPECT_EQ(output[1], tile[1]);
    // The top byte 128 lies halfway, so red comes out between the table's 9 and the tile's 0.
    EXPECT_NEAR(output[2] >> 16, 4.5, 0.6);
    reset_color_lookup_tables();
}
