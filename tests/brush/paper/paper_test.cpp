/*
 * Checks how the current paper is read under a run of pixels, wherever its origin lies, and how it
 * is inverted and moved at random. The paper and the brush are global, so the tests exchange them
 * for their own and put something back at the end. An origin takes effect through
 * place_paper_grain(), which is called before rows are fetched.
 */
#include "brush/paper/paper.h"
#include "brush/settings/brush_settings.h"
#include "foundation/basics/random.h"

#include <gtest/gtest.h>
#include <utility>

using namespace canvora;

TEST(Paper, RepeatsItselfUnderRunsOfAnyLength)
{
    for (const auto& [width, height, stride] : {std::tuple{100, 7, 300}, {200, 3, 320}, {1, 1, 300}}) {
        SCOPED_TRACE(width);
        std::vector<uint8_t> grain;
        for (int i = 0; i < width * height; ++i)
            grain.push_back(uint8_t(i * 7 + i / 256));
        const PaperTexture before = std::exchange(current_paper, make_paper_texture(width, height, grain));
        EXPECT_EQ(current_paper.stride, stride);
        current_paper.origin_column = 5;
        current_paper.origin_row = -2;
        place_paper_grain();
        for (const auto& [x, y, count] :
             {std::tuple{0, 0, 10}, {-1, -1, 120}, {width - 6, 1, 149}, {width - 6, 1, 480}}) {
            const uint8_t* row = get_paper_grain_row(x, y, count);
            for (int i = 0; i < count; ++i) {
                const int column = (x + i + 5 + 10 * width) % width, line = (y - 2 + 10 * height) % height;
                ASSERT_EQ(row[i], grain[size_t(line * width + column)]) << x << " + " << i;
            }
        }
        std::vector<uint8_t> from_origin(size_t(width) + 1);
        // The row comes first here, and both are counted from the origin: -2 is the first row, and
        // 4 lies one left of column 5, so the last gray comes before the whole row.
        read_paper_grain_row(-2, 4, from_origin);
        EXPECT_EQ(from_origin[0], grain[size_t(width) - 1]);
        EXPECT_TRUE(std::equal(from_origin.begin() + 1, from_origin.end(), grain.begin()));
        current_paper = before;
    }
}

TEST(Paper, IsInvertedWithinItsOwnGreys)
{
    PaperTexture paper = make_paper_texture(3, 1, std::vector<uint8_t>{40, 50, 200});
    invert_paper_grain(paper);
    // Each gray becomes 40 + 200 minus itself. The fourth byte repeats the first column, so the
    // repeats have to be inverted as well.
    EXPECT_EQ(std::vector(&paper.rows[0], &paper.rows[4]), (std::vector<uint8_t>{200, 190, 40, 200}));
}

TEST(Paper, LiesElsewhereForEveryDabOfSomeBrushes)
{
    std::vector<uint8_t> grain(256 * 256);
    // The gray is row plus column, modulo 256, so one pixel tells where the paper lies.
    for (size_t i = 0; i < grain.size(); ++i)
        grain[i] = uint8_t(i / 256 + i);
    const PaperTexture before = std::exchange(current_paper, make_paper_texture(256, 256, grain));
    current_brush.method.flags = method_random_grain;
    set_random_state(5);
    // Draws ahead what place_paper_grain() will draw from the same state. The product shifted by
    // 16 stays within 0 to 255.
    const int column = random_u16() * 256 >> 16, row = random_u16() * 256 >> 16;
    set_random_state(5);
    place_paper_grain();
    EXPECT_EQ(*get_paper_grain_row(0, 0, 1), uint8_t(row + column));
    current_brush = {};
    current_paper = before;
}
