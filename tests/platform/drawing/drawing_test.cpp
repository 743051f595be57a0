/*
 * Draws through the mtb calls and the smooth functions into small papers, then compares the pixels
 * with pictures written as text, with an expected area or with an earlier copy. A new Paper makes
 * its port the current one and drawing goes to the current port, so a test with two papers must
 * mind which one that is. The top left corner of a paper lies at 100, 100 in drawing coordinates;
 * line and paper_rect count from that corner. At scale 2 a unit is two pixels wide and high.
 */
#include "platform/paper.h"

#include <gtest/gtest.h>

using namespace canvora;

namespace {

void line(int h1, int v1, int h2, int v2)
{
    mtb_move_to(100 + h1, 100 + v1);
    mtb_line_to(100 + h2, 100 + v2);
}

}  // namespace

TEST(Drawing, PensHangRightAndBelow)
{
    // The pen's top left corner follows the line. In "steep, thick" it stands at columns 3, 2 and
    // 2 in rows 0, 1 and 2; the 2 x 2 pen covers columns 3-4 of rows 0-1, then 2-3 of rows 1-2, so
    // row 1 shows columns 2 to 4.
    const struct { const char* what; int scale, pen, h1, v1, h2, v2; const char* drawn; } cases[] = {
        {"dot", 1, 1, 2, 1, 2, 1, "......\n..#...\n......\n......\n"},
        {"flat", 1, 1, 0, 0, 5, 1, "###...\n...###\n......\n......\n"},
        {"steep, thick", 1, 2, 3, 0, 2, 2, "...##.\n..###.\n..##..\n..##..\n"},
        {"past the edge", 1, 1, -2, -2, 30, 30, "#.....\n.#....\n..#...\n...#..\n"},
        {"doubled", 2, 1, 0, 0, 1, 1, "##..\n###.\n.###\n..##\n"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // Scale 1 gives 6 x 4 units; scale 2 gives 2 x 2 units, which are 4 x 4 pixels.
        Paper paper(6 - 4 * (c.scale - 1), 4 - 2 * (c.scale - 1), c.scale);
        mtb_pen_size(c.pen, c.pen);
        line(c.h1, c.v1, c.h2, c.v2);
        EXPECT_EQ(paper.text(), c.drawn);
        line(c.h2, c.v2, c.h1, c.v1);       // the way back covers the same pixels
        EXPECT_EQ(paper.text(), c.drawn);
    }
}

TEST(Drawing, InvertingTwiceRestores)
{
    for (int pixel_size : {8, 32}) {
        for (int scale : {1, 2}) {
            Paper paper(40, 30, scale, pixel_size);
            // A varied background shows up bytes that are overwritten instead of inverted. Byte 7
            // becomes 7 * 37 = 259, cut to 3, but 0 at 32 bits, where the fourth byte of a pixel
            // holds no color.
            for (size_t i = 0; i < paper.pixels.size(); ++i)
                paper.pixels[i] = uint8_t(pixel_size == 32 && i % 4 == 3 ? 0 : i * 37);
            const std::vector<uint8_t> before = paper.pixels;
            mtb_pen_mode(pen_xor);
            for (const uint8_t* pattern : {solid_pattern, gray_pattern, marching_pattern(3)}) {
                for (int pass = 0; pass < 2; ++pass) {
                    mtb_pen_pattern(pattern);
                    mtb_pen_size(3, 2);
                    line(1, 20, 37, 4);
                    line(37, 4, 30, 28);
                    mtb_frame_rect(paper_rect(2, 2, 20, 35));
                    mtb_frame_oval(paper_rect(3, 5, 28, 22));
                    // Reaches past the top and right edges, so the clipped parts must come out the
                    // same in both passes.
                    mtb_frame_round_rect(paper_rect(-5, 5, 28, 50), 16, 16);
                    mtb_paint_oval(paper_rect(10, 10, 17, 17));
                    mtb_invert_rect(paper_rect(0, 0, 9, 9));
                    // The first pass must change something and the second must undo all of it.
                    // Shapes may overlap within a pass, since the order of inversions doesn't
                    // matter.
                    EXPECT_EQ(paper.pixels == before, pass == 1);
                }
            }
        }
    }
}

TEST(Drawing, StaysInsideEveryClipAndNotesTheDamage)
{
    Paper paper(8, 4);
    Region left, right, top;
    mtb_rect_region(left, paper_rect(0, 0, 4, 2));
    mtb_rect_region(right, paper_rect(0, 5, 4, 9));
    // The result may be one of the operands.
    mtb_union_region(left, right, left);
    mtb_set_clip(left);
    mtb_paint_rect(paper_rect(-50, -50, 50, 50));
    EXPECT_EQ(paper.text(), "##...###\n##...###\n##...###\n##...###\n");
    // Damage is cut to the paper as well as to the clip: the right part was asked for up to column
    // 9 and is noted up to 8.
    EXPECT_EQ(paper.port.damage.rects, (std::vector<Rect>{paper_rect(0, 0, 4, 2), paper_rect(0, 5, 4, 8)}));

    mtb_rect_region(top, paper_rect(0, 0, 1, 8));
    paper.port.update_clip = top;
    // While this is set, update_clip limits drawing too, so just row 0 is erased below.
    paper.port.updating = true;
    mtb_erase_rect(paper_rect(-50, -50, 50, 50));
    EXPECT_EQ(paper.text(), "........\n##...###\n##...###\n##...###\n");
}

TEST(Drawing, PatternsStayInPlaceAndDoubleWithTheScale)
{
    // Eight by four pixels, with pattern dots of 2 x 2. A pattern that began at the corner of the
    // painted rectangle would be one dot off in the second call.
    Paper paper(4, 2, 2);
    mtb_pen_pattern(gray_pattern);
    mtb_paint_rect(paper_rect(0, 0, 2, 3));
    mtb_paint_rect(paper_rect(0, 1, 2, 4));       // overlaps: the dots must meet
    EXPECT_EQ(paper.text(), "##..##..\n##..##..\n..##..##\n..##..##\n");
}

TEST(Drawing, SmoothShapesCoverTheirArea)
{
    // Areas are in square units. The oval has half axes 9 and 6; the ring lies between radii 10
    // and 8; the line is 2 x 10 plus two half discs of radius 1, with the way back counted once;
    // the button loses (4 - pi) * 4 * 4 at its corners.
    const struct { const char* what; double area; void (*draw)(); } cases[] = {
        {"triangle", 40, [] { paint_polygon(std::vector<SmoothPoint>{{102, 103}, {112, 103}, {107, 111}}, 0); }},
        {"oval", 3.14159 * 9 * 6, [] { mtb_paint_oval(paper_rect(3, 3, 15, 21)); }},
        {"ring", 3.14159 * (100 - 64), [] { mtb_pen_size(2, 2); mtb_frame_oval(paper_rect(0, 0, 20, 20)); }},
        {"line that turns back", 2 * 10 + 3.14159, [] {
             draw_smooth_line(std::vector<SmoothPoint>{{105, 105}, {115, 105}, {105, 105}}, 2, 0);
         }},
        {"button", 400 - (4 - 3.14159) * 16, [] { paint_smooth_round_rect(paper_rect(0, 0, 20, 20), 4, 0, 0); }},
    };
    for (int scale : {1, 2}) {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.what);
            Paper paper(24, 20, scale);
            c.draw();
            double area = 0;
            for (int y = 0; y < 20 * scale; ++y) {
                // A pixel counts by its darkness: white adds 0, black 1 and a half covered one
                // about 0.5. The drawing is gray, so the lowest byte is enough.
                for (int x = 0; x < 24 * scale; ++x)
                    area += (255 - double(paper.at(x, y) & 255)) / 255;
            }
            EXPECT_NEAR(area / scale / scale, c.area, c.area * 0.02);
        }
    }
}

TEST(Drawing, CopiesBetweenAllKindsOfMaps)
{
    for (int from_scale : {1, 2}) {
        for (int to_scale : {1, 2}) {
            for (int from_size : {8, 32}) {
                for (int to_size : {8, 32}) {
                    SCOPED_TRACE(testing::Message() << from_scale << to_scale << " " << from_size << to_size);
                    Paper from(3, 2, from_scale, from_size);
                    mtb_paint_rect(paper_rect(0, 0, 1, 1));
                    mtb_paint_rect(paper_rect(1, 2, 2, 3));
                    // Made after the source is painted, because it takes over as the current port,
                    // which copy_bits_to_port draws to.
                    Paper to(3, 2, to_scale, to_size);
                    copy_bits_to_port(from.map, paper_rect(0, 0, 2, 3), paper_rect(0, 0, 2, 3));
                    // Finds the source pixel under each target pixel. From scale 1 to 2, x = 3
                    // reads 3 * 1 / 2 = 1; from 2 to 1, x = 1 reads 2.
                    for (int y = 0; y < 2 * to_scale; ++y) {
                        for (int x = 0; x < 3 * to_scale; ++x)
                            EXPECT_EQ(to.at(x, y), from.at(x * from_scale / to_scale, y * from_scale / to_scale));
                    }
                }
            }
        }
    }
}

TEST(Drawing, CopiesScaledMaskedAndPastTheEdges)
{
    Paper from(2, 2), to(6, 4);
    // The paper made last is current, so the source has to be chosen before painting it.
    mtb_set_port(&from.port);
    mtb_paint_rect(paper_rect(0, 0, 1, 1));
    mtb_paint_rect(paper_rect(1, 1, 2, 2));
    Region mask;
    mtb_rect_region(mask, paper_rect(0, 0, 4, 3));
    // Two pixels are stretched to four in both directions, and the mask cuts off column 3: the
    // lower right block keeps one column of its two.
    mtb_copy_bits(from.map, to.map, from.map.bounds, paper_rect(0, 0, 4, 4), 64, &mask);
    EXPECT_EQ(to.text(), "##....\n##....\n..#...\n..#...\n");
    // Source column 0 lands on column 3 and row 0 stays row 0. Parts without a source leave the
    // target as it was, so rows 2 and 3 don't change.
    mtb_copy_bits(from.map, to.map, paper_rect(-1, -1, 3, 3), paper_rect(-1, 2, 3, 6), 0, nullptr);   // only two columns exist
    EXPECT_EQ(to.text(), "##.#..\n##..#.\n..#...\n..#...\n");
}

TEST(Drawing, ScrollsWhatIsVisible)
{
    Paper paper(6, 4);
    line(0, 0, 3, 3);
    line(0, 1, 2, 3);
    Region uncovered, column;
    mtb_rect_region(column, paper_rect(0, 0, 4, 5));
    mtb_set_clip(column);
    // The uncovered strip is reported, not erased: the pixel at row 0, column 0 stays, and its
    // copy lands at row 1, column 1.
    mtb_scroll_rect(paper_rect(0, 0, 9, 9), 1, 1, uncovered);
    EXPECT_EQ(paper.text(), "#.....\n##....\n.##...\n..##..\n");
    Region expected, moved;
    mtb_rect_region(expected, paper_rect(0, 0, 4, 5));
    mtb_rect_region(moved, paper_rect(1, 1, 4, 5));
    // The visible area less its moved copy leaves row 0 and column 0.
    mtb_difference_region(expected, moved, expected);
    EXPECT_EQ(uncovered, expected);
}

TEST(Drawing, MixesByOpacity)
{
    Paper paper(2, 1, 2);
    const uint32_t pixels[2] = {0xFF102030, 0x80000000};
    draw_argb(pixels, 2, 1, 100, 100);
    EXPECT_EQ(paper.at(1, 1), 0x102030u);
    // Half opaque black on white leaves 255 - 128 = 127. Column 3 is the right half of the second
    // unit.
    EXPECT_NEAR(int(paper.at(3, 1) & 255), 127, 1);
}

// Labels are laid out before their window exists, and must then fit on a screen of any scale.
TEST(Drawing, MeasuresTextAlikeAtAllScales)
{
    for (const char* label : {"Brightness:", "Opacity:", "Thinness:", "Draw the camera's path in the picture."}) {
        Paper plain(8, 8), doubled(8, 8, 2);
        mtb_set_port(&plain.port);
        const int width = mtb_string_width(label);
        mtb_set_port(&doubled.port);
        EXPECT_EQ(mtb_string_width(label), width) << label;
    }
}

TEST(Drawing, WritesTextInBothDepths)
{
    Paper color(40, 16), gray(40, 16, 1, 8);
    for (Paper* paper : {&color, &gray}) {
        // Font, size and pen position belong to the port, so they are set for both papers.
        mtb_set_port(&paper->port);
        mtb_text_font(3);
        mtb_text_size(9);
        mtb_move_to(102, 112);
        mtb_draw_string("Hue");
        EXPECT_EQ(paper->port.pen.h, 102 + mtb_string_width("Hue"));
    }
    EXPECT_EQ(color.text(), gray.text());
    // Two blank papers would be equal too, so there must be some ink.
    EXPECT_NE(color.text().find('#'), std::string::npos);
    mtb_text_font(4);
    EXPECT_EQ(mtb_string_width("100%"), 4 * mtb_char_width('0'));
}

TEST(Drawing, OutlivesItsPort)
{
    {
        Paper outer(4, 4);
        auto inner = std::make_unique<Paper>(4, 4);
        // The inner port was current until here and is destroyed while the outer one stands in.
        // The scope ends before the outer paper does, as it was declared last.
        const PortScope scope(&outer.port);
        inner.reset();
    }
    mtb_paint_rect(paper_rect(0, 0, 4, 4));
    mtb_draw_string("nowhere");
    Region region;
    mtb_scroll_rect(paper_rect(0, 0, 4, 4), 1, 1, region);
    EXPECT_TRUE(mtb_empty_region(region));
    // There is still a port to ask for, but it has no map to draw on.
    EXPECT_EQ(mtb_get_port()->map, nullptr);
}
