/*
 * Draws short texts into a small grey image and compares pixels: with stored values, with an
 * unclipped drawing, or with the drawing of an equivalent text. The last test checks a glyph's
 * outline by its advance and its height instead.
 */
#include "platform/host/host.h"

#include <gtest/gtest.h>

using namespace canvora::host;

static const Font menu_font = {"Inter", 400, 13, false};

// Black text with its baseline at row 16, on 80 by 24 pixels of grey 0xCC. x may be negative,
// which starts the text left of the image.
static std::vector<uint32_t> draw(std::string_view text, double x, const Area& clip = {0, 0, 80, 24})
{
    std::vector<uint32_t> pixels(80 * 24, 0xCCCCCC);
    draw_text({pixels.data(), 80, 24, 80}, clip, menu_font, x, 16, text, 0);
    return pixels;
}

// The look was designed with these pixels: stems not darkened, no gamma, light hinting. Inter has had hints of its own
// since 4.1, so a newer font stands a little sharper.
TEST(HostText, DrawsTheDesignedPixels)
{
    const uint8_t designed[][18] = {
        {0, 0, 12, 197, 28, 0, 68, 166, 0, 0, 54, 179, 0, 0, 0, 161, 69, 0},       // 4.0
        {0, 0, 28, 201, 15, 0, 27, 201, 16, 0, 0, 204, 29, 0, 0, 96, 138, 0},      // 4.1
    };
    const std::vector<uint32_t> pixels = draw("Annotate", 10);
    int difference = 255;       // the largest, to the font that is nearest
    for (const auto& row : designed) {
        int largest = 0;
        // The table holds how much darker than the grey 204 a pixel gets: 197 means a value of 7,
        // and 204 means black. The samples come from row 11, beginning at column 9.
        for (size_t i = 0; i < std::size(row); ++i)
            largest = std::max(largest, std::abs(int(pixels[11 * 80 + 9 + i] & 255) - (204 - row[i])));
        difference = std::min(difference, largest);
    }
    EXPECT_LE(difference, 2);
}

TEST(HostText, StaysInsideItsClip)
{
    const std::vector<uint32_t> whole = draw("Mixed g", -3.5), clipped = draw("Mixed g", -3.5, {5, 9, 20, 14});
    for (int i = 0; i < 80 * 24; ++i) {
        const int x = i % 80, y = i / 80;
        // The right and bottom edges of the clip are exclusive.
        const bool inside = x >= 5 && x < 20 && y >= 9 && y < 14;
        ASSERT_EQ(clipped[i], inside ? whole[i] : 0xCCCCCC) << x << "," << y;
    }
}

TEST(HostText, TakesAnyBytesAsText)
{
    // Each byte that is no part of a valid character is drawn as one U+FFFD, so a character cut
    // after two bytes gives two of them. Controls and joiners take no room. The literal before "b"
    // is split because the b would otherwise be read as another hex digit.
    const struct { const char* what; const char* text; const char* same_as; } cases[] = {
        {"lone continuation byte", "a\x80", "a\xEF\xBF\xBD"},
        {"cut character", "a\xE2\x82", "a\xEF\xBF\xBD\xEF\xBF\xBD"},
        {"overlong slash", "\xC0\xAF", "\xEF\xBF\xBD\xEF\xBF\xBD"},
        {"surrogate", "\xED\xA0\x80", "\xEF\xBF\xBD\xEF\xBF\xBD\xEF\xBF\xBD"},
        {"controls and joiners", "a\n\t\xE2\x80\x8D" "b", "ab"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(draw(c.text, 2), draw(c.same_as, 2)) << c.what;
        EXPECT_EQ(text_width(menu_font, c.text), text_width(menu_font, c.same_as)) << c.what;
    }
}

TEST(HostText, OutlinesAreClosedAndStandOnTheBaseline)
{
    double advance = 0;
    const std::vector<PathSegment> path = glyph_outline({"Inter", 400, 1000, false}, U'o', advance).value();
    ASSERT_GT(path.size(), 8u);
    EXPECT_EQ(path.front().kind, PathSegment::Kind::move);
    EXPECT_EQ(path.back().kind, PathSegment::Kind::close);
    EXPECT_NEAR(advance, 1000 * text_width({"Inter", 400, 100, false}, "o") / 100, 1);
    double top = 0, bottom = 0;
    for (const PathSegment& segment : path) {
        // A cubic segment has its end point at index 2, after two control points; the others use
        // index 0.
        const int end = segment.kind == PathSegment::Kind::cubic ? 2 : 0;
        top = std::min(top, segment.y[end]);
        bottom = std::max(bottom, segment.y[end]);
    }
    EXPECT_NEAR(top, -560, 30);     // y grows downwards, as on the screen
    EXPECT_NEAR(bottom, 10, 15);
}
