#include "picture/compositing/visible_colors.h"

#include "floaters/floated_picture.h"
#include "shell/tools/tools.h"

using namespace canvora;
using VisibleColors = FloatedPicture;

namespace {

constexpr uint32_t yellow = 0xF0D010;

// A yellow disc. Under its clear pixels lies black, as in collapsed groups and layers of other programs.
void float_disc()
{
    FloatedPicture::new_colored_document(300, 260);
    FloatedPicture::float_part();
    Picture& floater = FloatedPicture::floater();
    floater.look.floater_mask_on = true;
    std::vector<uint32_t> row(size_t(floater.width));
    for (int y = 0; y < floater.height; ++y) {
        for (int x = 0; x < floater.width; ++x) {
            const double distance = std::hypot(x - 75, y - 65);
            row[size_t(x)] = uint32_t(std::clamp((distance - 50) * 128, 0.0, 255.0)) << 24 | (distance < 52 ? yellow : 0);
        }
        write_tiled_row(floater.image, y, 0, row);
    }
}

// The largest difference of a channel from yellow in any pixel, as far as it is seen.
int largest_difference(const Picture& floater, int clearest = 255)
{
    int largest = 0;
    std::vector<uint32_t> row(size_t(floater.width));
    for (int y = 0; y < floater.height; ++y) {
        read_tiled_row(floater.image, y, 0, row);
        for (const uint32_t pixel : row) {
            const int opacity = 255 - int(pixel >> 24);
            for (int shift = 0; shift < 24 && int(pixel >> 24) < clearest; shift += 8)
                largest = std::max(largest, std::abs(int(pixel >> shift & 255) - int(yellow >> shift & 255)) * opacity / 255);
        }
    }
    return largest;
}

}  // namespace

TEST_F(VisibleColors, NeverMixWithThoseUnderClearPixels)
{
    const std::string quad = "\nquad1 p0X 30 p0Y 40 p1X 200 p1Y 35 p2X 190 p2Y 200 p3X 25 p3Y 180\n"
                             "quad2 p01X 115 p01Y 37 p12X 195 p12Y 117 p23X 107 p23Y 190 p30X 27 p30Y 110";
    const std::string bounds = "distort top 30 left 20 bottom 160 right 170";
    const std::string cases[] = {
        bounds + quad, bounds + " oversampled" + quad, "rotate 30", "scale_selection xfactor 70 yfactor 60",
        "scale_selection xfactor 130 yfactor 150", "resize_image scale 0.7", "resize_image scale 1.6", "soften radius 9",
        "motion_blur radius 20 angle 1 thinness 0.1", "super_soften radius 8 wraps 0", "sharpen radius 5 highlight 1 shadow 1",
        "variable_blur_concentration maximum 12 minimum 2 using 1", "zoom_blur amount 0.3 in 0 cen_x 0.5 cen_y 0.5",
    };
    for (const std::string& change : cases) {
        SCOPED_TRACE(change);
        float_disc();
        ASSERT_LE(largest_difference(floater()), 0);
        ASSERT_TRUE(play(change));
        Cruiser& object = *static_cast<Cruiser*>(current_picture->objects.next);
        EXPECT_LE(largest_difference(*image_of(&object)), 3);
    }
}

// A black shadow of 4 % must not count as much as the disc beside it.
TEST_F(VisibleColors, CountAsFarAsTheyAreSeen)
{
    for (const std::string change : {"resize_image scale 0.7", "resize_image scale 1.6", "rotate 30", "soften radius 9",
                                     "motion_blur radius 9 angle 1 thinness 0.1", "super_soften radius 9 wraps 0",
                                     "variable_blur_concentration maximum 12 minimum 2 using 1"}) {
        SCOPED_TRACE(change);
        float_disc();
        std::vector<uint32_t> row(size_t(floater().width));
        for (int y = 0; y < floater().height; ++y) {
            read_tiled_row(floater().image, y, 0, row);
            for (uint32_t& pixel : row)
                pixel = pixel >> 24 == 255 ? 0xF5000000 : pixel;
            write_tiled_row(floater().image, y, 0, row);
        }
        ASSERT_TRUE(play(change));
        Cruiser& object = *static_cast<Cruiser*>(current_picture->objects.next);
        EXPECT_LE(largest_difference(*image_of(&object), 128), 24);
    }
}

// They show as soon as the mask is switched off or painted wider.
TEST_F(VisibleColors, KeepTheirLevelsWhereTheyAreNearlyClear)
{
    for (const std::string change : {"resize_image scale 0.7", "resize_image scale 1.6", "scale_selection xfactor 60 yfactor 70",
                                     "scale_selection xfactor 130 yfactor 150"}) {
        SCOPED_TRACE(change);
        float_disc();
        std::vector<uint32_t> row(size_t(floater().width));
        for (uint32_t x = 0; x < row.size(); ++x)
            row[x] = x < 128 ? (255 - x / 2) << 24 | (x < 2 ? 0 : yellow) : yellow;
        for (int y = 0; y < floater().height; ++y)
            write_tiled_row(floater().image, y, 0, row);
        ASSERT_TRUE(play(change));
        const Picture& changed = *image_of(static_cast<Cruiser*>(current_picture->objects.next));
        row.resize(size_t(changed.width));
        read_tiled_row(changed.image, changed.height / 2, 0, row);
        for (const uint32_t pixel : row) {
            for (int shift = 0; shift < 24 && pixel >> 24 < 255; shift += 8)
                ASSERT_NEAR(int(pixel >> shift & 255), int(yellow >> shift & 255), 1) << "at " << 255 - (pixel >> 24);
        }
    }
}

// Nearly all under the blur is clear there, and the line must keep its color all the same.
TEST_F(VisibleColors, OfAThinLineStay)
{
    for (const std::string change : {"soften radius 60", "super_soften radius 40 wraps 0", "sharpen radius 60 highlight 1 shadow 1",
                                     "zoom_blur amount 0.9 in 0 cen_x 0.5 cen_y 0.5",
                                     "variable_blur_concentration maximum 60 minimum 50 using 1"}) {
        SCOPED_TRACE(change);
        float_disc();
        std::vector<uint32_t> row(size_t(floater().width), 0xFF000000);
        row[40] = yellow;
        for (int y = 0; y < floater().height; ++y)
            write_tiled_row(floater().image, y, 0, row);
        ASSERT_TRUE(play(change));
        Cruiser& object = *static_cast<Cruiser*>(current_picture->objects.next);
        EXPECT_LE(largest_difference(*image_of(&object)), 1);
    }
}

TEST_F(VisibleColors, AreAllThatBrushesTakeUp)
{
    for (const std::string variant : {"Finger", "Bristles", "Blender"}) {
        SCOPED_TRACE(variant);
        float_disc();
        ASSERT_TRUE(play("variant \"Canvora Brushes\" \"Smears\" \"" + variant + "\"\ncolor red 240 green 208 blue 16"));
        select_tool(brush_tool);
        const std::vector<uint32_t> before = contents();
        drag({{25, 95}, {60, 95}, {90, 95}});
        drag({{95, 35}, {95, 60}, {95, 80}});
        EXPECT_FALSE(contents() == before);
        EXPECT_LE(largest_difference(floater()), 3);
    }
}

TEST_F(VisibleColors, LeaveWhatIsHiddenForLater)
{
    float_disc();
    Picture& floater = FloatedPicture::floater();
    const uint32_t hidden[] = {0xFF123456, 0xFF123456, 0xFF123456};
    for (int y = 0; y < 3; ++y)
        write_tiled_row(floater.image, y, 0, hidden);
    ASSERT_TRUE(play("soften radius 1"));
    EXPECT_EQ(stored(floater, 0, 0), hidden[0]);
    ASSERT_TRUE(play("super_soften radius 3 wraps 0"));
    EXPECT_EQ(stored(floater, 0, 0), hidden[0]);
}

TEST_F(VisibleColors, AreWhatTrimAndAlignGoBy)
{
    const Rect disc = {44, 44, 147, 147}, whole = {30, 20, 160, 170};
    const struct { bool masked, inverted; Rect visible; } cases[] = {{true, false, disc}, {true, true, whole}, {false, false, whole}};
    for (const auto& [masked, inverted, visible] : cases) {
        SCOPED_TRACE(masked + 2 * inverted);
        float_disc();
        floater().look.floater_mask_on = masked;
        floater().look.floater_mask_inverted = inverted;
        run("Trim Floater");
        EXPECT_EQ(floater().bounds, visible);
        run("Undo");
        ASSERT_TRUE(play("make_shape type 101 top 200 left 5 bottom 220 right 25 flags 0\n"
                         "item_selection_path size 8\n  string_data  (0,1#)~~\nalign h_just 0 v_just 3"));
        EXPECT_EQ(static_cast<Cruiser*>(current_picture->objects.next)->bounds.left, whole.left - (visible.left - 5));
    }
}

TEST(SpreadVisibleColors, TakesTheNearest)
{
    constexpr uint32_t clear = 0xFF000000;
    std::vector<uint32_t> pixels = {clear, clear, clear, 0x00AA0000, clear, clear, clear, clear, 0x800000BB};
    spread_visible_colors(pixels, 9, clear);
    for (uint32_t& pixel : pixels)
        pixel &= 0xFFFFFF;
    EXPECT_EQ(pixels, (std::vector<uint32_t>{0xAA0000, 0xAA0000, 0xAA0000, 0xAA0000, 0xAA0000, 0xAA0000, 0xBB, 0xBB, 0xBB}));
}
