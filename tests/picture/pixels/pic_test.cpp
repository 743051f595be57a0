/*
 * Checks operations on whole pictures and rectangles with images small enough to work out by hand.
 * Pixels lie row by row, and a rectangle is top, left, bottom, right with the last two exclusive.
 * The mixing table treats the top byte as transparency, 0 for opaque and 0xFF for clear, and
 * 0x10000 as the full amount. Other tests cover refused rectangles, pattern offsets, the single
 * reusable picture, and copies made from a document or from paper hooks.
 */
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/pixels/pic.h"
#include "picture/small_pool.h"

#include <functional>

using namespace canvora;

namespace {

struct Pics : SmallPool {};

// The vector replaces the one new_pic made, so it must hold height * width pixels; nothing here
// checks that. new_pic can return null for sizes it refuses, so keep them small.
std::unique_ptr<Pic> make(int height, int width, std::vector<uint32_t> pixels)
{
    std::unique_ptr<Pic> pic = new_pic(height, width);
    pic->pixels = std::move(pixels);
    return pic;
}

TEST_F(Pics, MixPixelsByTheirRules)
{
    const Rect one = {0, 0, 1, 1};
    const auto gray = [](uint8_t value) {
        std::unique_ptr<GrayPic> pic = new_gray_pic(1, 1);
        pic->pixels = {value};
        return pic;
    };
    // These wrappers give each operation one signature for the table. Composite ignores the
    // amount, tint takes the source pixel as its colour, and darken takes the source's low byte as
    // a gray level.
    const auto blend = [&](const Pic& s, Pic& d, int amount) { blend_pic_rect(s, one, d, one, amount); };
    const auto composite = [&](const Pic& s, Pic& d, int) { composite_pic_rect(s, one, d, one); };
    const auto faded = [&](const Pic& s, Pic& d, int opacity) { composite_pic_rect_faded(s, one, d, one, opacity); };
    const auto tint = [&](const Pic& s, Pic& d, int amount) { tint_pic_rect(d, one, s.pixels[0], amount); };
    const auto darken = [&](const Pic& s, Pic& d, int strength) {
        darken_pic_by_gray_pic(*gray(uint8_t(s.pixels[0])), one, d, one, strength);
    };
    // The target's 0x77 top byte shows what each rule does with it: blending clears it, a clear
    // source leaves the whole pixel alone, and tinting keeps it. Rounding differs too: half of 255
    // is 0x80 when blending but 0x7F when compositing. The tint amount 21845 is a third of
    // 0x10000, so 255 drops to 170, while blue moves a third of the way from 0 to 1 and stays 0.
    const struct {
        const char* what;
        std::function<void(const Pic&, Pic&, int)> mix;
        int amount;
        uint32_t source, target, result;
    } cases[] = {
        {"blend all",                blend,     0x10000, 0x99123456, 0x77FFFFFF, 0x00123456},
        {"blend nothing",            blend,     0,       0x99123456, 0x77FEDCBA, 0x00FEDCBA},
        {"blend half",               blend,     0x8000,  0x00FF0001, 0x7700FF00, 0x00808001},
        {"opaque pixel",             composite, 0,       0x00123456, 0x77FFFFFF, 0x00123456},
        {"clear pixel",              composite, 0,       0xFF123456, 0x77FFFFFF, 0x77FFFFFF},
        {"half clear pixel",         composite, 0,       0x80FF00FF, 0x770000FF, 0x007F00FF},
        {"faded opaque pixel",       faded,     0x8000,  0x00FF00FF, 0x770000FF, 0x007F00FF},
        {"faded clear pixel",        faded,     0x10000, 0xFF123456, 0x77FFFFFF, 0x77FFFFFF},
        {"black at full strength",   darken,    0x10000, 0x00,       0x77FFFFFF, 0x00000000},
        {"black at half strength",   darken,    0x8000,  0x00,       0x77FF8000, 0x00804000},
        {"white darkens nothing",    darken,    0x10000, 0xFF,       0x77FFFFFF, 0x77FFFFFF},
        {"tint rounds down",         tint,      21845,   0x55000001, 0x77FFFF00, 0x77AAAA00},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const auto source = make(1, 1, {c.source}), target = make(1, 1, {c.target});
        c.mix(*source, *target, c.amount);
        EXPECT_EQ(target->pixels[0], c.result) << std::hex << target->pixels[0];
    }
}

TEST_F(Pics, ChangeOnlyTheRectangleAndOnlyIfItIsRight)
{
    std::vector<uint32_t> numbers(12);
    for (uint32_t i = 0; i < 12; ++i)
        numbers[i] = i;
    const auto source = make(3, 4, numbers);
    // Source rows 1 and 2, columns 1 and 2, hold 5, 6, 9 and 10, which land at indexes 2, 3, 6 and
    // 7. In the last case both widths are -2, so comparing sizes alone would not reject it.
    const struct { const char* what; Rect from, to; bool copies; } cases[] = {
        {"inside",               {1, 1, 3, 3}, {0, 2, 2, 4},  true},
        {"source too low",       {2, 0, 4, 1}, {0, 0, 2, 1},  false},
        {"target before left",   {0, 0, 1, 2}, {0, -1, 1, 1}, false},
        {"other width",          {0, 0, 1, 2}, {0, 0, 1, 3},  false},
        {"right before left",    {0, 3, 2, 1}, {0, 3, 2, 1},  false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const auto target = make(3, 4, std::vector<uint32_t>(12, 99));
        std::vector<uint32_t> expected(12, 99);
        copy_pic_rect(*source, c.from, *target, c.to);
        if (c.copies)
            expected[2] = 5, expected[3] = 6, expected[6] = 9, expected[7] = 10;
        EXPECT_EQ(target->pixels, expected);
    }
    const auto target = make(2, 2, {1, 2, 3, 4});
    // A rectangle that sticks out is refused whole, not clipped: the first ends a row too low, the
    // second starts a column too far left.
    fill_pic_rect(*target, {0, 0, 3, 1}, 9);
    tint_pic_rect(*target, {0, -1, 1, 1}, 9, 0x10000);
    EXPECT_EQ(target->pixels, (std::vector<uint32_t>{1, 2, 3, 4}));
    fill_pic_rect(*target, {0, 1, 2, 2}, 9);
    EXPECT_EQ(target->pixels, (std::vector<uint32_t>{1, 9, 3, 9}));
}

TEST_F(Pics, RepeatPatternsFromAnyOffset)
{
    const auto pattern = make(2, 3, {0xFF000001, 2, 3, 4, 5, 6});
    // Whole turns of the pattern, 3 across and 2 down, must change nothing, even with negative
    // offsets. With offsets 1 and -1 the top left pixel comes from pattern row 1, column 1, which
    // is 5.
    for (const int turn : {-3, -1, 0, 1}) {
        const auto pic = make(2, 4, std::vector<uint32_t>(8, 0xAABBCCDD));
        fill_pic_with_pattern(*pic, 1 + 3 * turn, -1 + 2 * turn, *pattern);
        std::vector<uint32_t> expected = {5, 6, 4, 5, 2, 3, 1, 2};
        // The target keeps its own top byte, and the 0xFF in the pattern's first pixel is ignored.
        for (uint32_t& pixel : expected)
            pixel |= 0xAA000000;
        EXPECT_EQ(pic->pixels, expected);
    }
}

TEST_F(Pics, QuickPicServesOneAtATime)
{
    EXPECT_EQ(get_quick_pic(281, 281), nullptr);
    Pic* pic = get_quick_pic(280, 281);
    ASSERT_TRUE(pic);
    EXPECT_EQ(pic->pixels.size(), 280u * 281);
    // While the picture is out, even a tiny request gets null. After the return the same object is
    // handed out again with new bounds.
    EXPECT_EQ(get_quick_pic(1, 1), nullptr);
    return_quick_pic();
    EXPECT_EQ(get_quick_pic(1, 2), pic);
    EXPECT_EQ(pic->bounds, (Rect{0, 0, 1, 2}));
    return_quick_pic();
}

TEST_F(Pics, NeedRoom)
{
    // Over a billion pixels of four bytes must give null, not an exception.
    EXPECT_FALSE(new_pic(32'767, 32'767));
    EXPECT_FALSE(new_pic(-1, 5));
    EXPECT_EQ(resize_pic(*make(1, 2, {0, 255}), 1, 3)->pixels, (std::vector<uint32_t>{0, 127, 255}));
}

TEST_F(Pics, CopyPicturesAndPaper)
{
    const Owned<Picture> picture = new_picture(130, 2);
    write_tiled_column(picture->image, 0, 1, std::vector<uint32_t>(130, 7));
    const std::unique_ptr<Pic> copy = copy_picture_to_pic(*picture);
    ASSERT_EQ(copy->pixels.size(), 260u);
    // Index 258 is row 129, column 0, which was not written; 259 is column 1 of that last row.
    EXPECT_EQ(copy->pixels[258], 0u);
    EXPECT_EQ(copy->pixels[259], 7u);

    EXPECT_FALSE(render_paper_to_pic(0, 0));
    // The hooks describe paper 2 high and 3 wide, with level 0 in the first row and 255 in the
    // second. Level 0 gives the first colour without its top byte, and 255 comes close to the
    // second.
    brush_hooks.get_paper_size = [](int& height, int& width) { height = 2, width = 3; };
    brush_hooks.read_paper_row = [](int y, int, std::span<uint8_t> out) { std::fill(out.begin(), out.end(), y * 255); };
    const std::unique_ptr<Pic> paper = render_paper_to_pic(0x77000000, 0xFFFFFFFF);
    // The hooks are global, so they are cleared before anything else can run with them.
    brush_hooks = {};
    EXPECT_EQ(paper->pixels[2], 0u);
    EXPECT_GE(paper->pixels[3], 0x00FEFEFEu);
}

}  // namespace
