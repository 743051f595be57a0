#include "support/whole_program.h"

// The checksums of tests/scripts tell that painting has changed. These tell that it is right.

using namespace canvora;

namespace {

struct PaintedPixels : WholeProgram {
    static int red(uint32_t rgb) { return rgb >> 16; }
    static int green(uint32_t rgb) { return rgb >> 8 & 0xFF; }
    static int blue(uint32_t rgb) { return rgb & 0xFF; }

    static void take(const std::string& brush, const std::string& variant, uint32_t rgb = 0)
    {
        ASSERT_TRUE(play("variant \"Canvora Brushes\" \"" + brush + "\" \"" + variant + "\"\ncolor red " +
                         std::to_string(red(rgb)) + " green " + std::to_string(green(rgb)) + " blue " +
                         std::to_string(blue(rgb))));
    }
    static void line(int x1, int y1, int x2, int y2, const std::string& pressure = "1")
    {
        const auto point = [&](int x, int y, int time) {
            return "pnt x " + std::to_string(x) + " y " + std::to_string(y) + " time " + std::to_string(time) +
                   " prs " + pressure + "\n";
        };
        ASSERT_TRUE(play("stroke_start\n" + point(x1, y1, 0) + point(x2, y2, 30) + "stroke_end"));
    }
    static int painted_in_column(int x)
    {
        int count = 0;
        for (int y = 0; y < current_picture->height; ++y)
            count += pixel(x, y) != 0xFFFFFF;
        return count;
    }
};

}  // namespace

TEST_F(PaintedPixels, ACoveringBrushLeavesItsColorAndWidensWithPressure)
{
    new_document(200, 100);
    take("Round Brushes", "Hard Round", 0x2060A0);
    line(20, 50, 70, 50);
    line(130, 50, 180, 50, "0.3");
    EXPECT_NEAR(red(pixel(45, 50)), 0x20, 2);
    EXPECT_NEAR(green(pixel(45, 50)), 0x60, 2);
    EXPECT_NEAR(blue(pixel(45, 50)), 0xA0, 2);
    EXPECT_EQ(painted_in_column(100), 0) << "between the strokes";
    EXPECT_GT(painted_in_column(45), painted_in_column(155));
    EXPECT_GT(painted_in_column(155), 0);

    take("Erasers", "Hard Eraser");
    line(10, 50, 80, 50);
    EXPECT_GE(red(pixel(45, 50)), 0xFD) << "back to the paper";
}

TEST_F(PaintedPixels, MarkersGetDarkerWhereTheyCross)
{
    new_document(100, 100);
    take("Markers", "Highlighter", 0xF0C040);
    line(10, 50, 90, 50);
    const uint32_t once = pixel(50, 50);
    line(50, 10, 50, 90);
    EXPECT_LT(green(once), 0xFF);
    EXPECT_LT(green(pixel(50, 50)), green(once));
    EXPECT_GT(red(pixel(50, 50)), blue(pixel(50, 50))) << "still yellow";
}

TEST_F(PaintedPixels, SmearingMakesNoColorThatWasNotThere)
{
    new_document(120, 60, 0x787878);
    take("Round Brushes", "Hard Round", 0x888888);
    line(40, 0, 40, 60);
    const std::vector<uint32_t> before = pixels();
    for (const char* variant : {"Finger", "Wet Finger", "Bristles", "Blender"}) {
        SCOPED_TRACE(variant);
        take("Smears", variant);
        for (int i = 0; i < 5; ++i)
            line(10, 30, 110, 30);
        const std::vector<uint32_t> after = pixels();
        EXPECT_NE(after, before);
        EXPECT_GE(std::ranges::min(after), 0x787878u);
        EXPECT_LE(std::ranges::max(after), 0x888888u);
    }
}

TEST_F(PaintedPixels, WaterColorsTintWhatLiesBeneathAndLookTheSameWhenDry)
{
    new_document(120, 100);
    take("Round Brushes", "Hard Round", 0);
    line(30, 10, 30, 90);
    ASSERT_TRUE(play("wet_paint on"));
    take("Water Colors", "Wash", 0x2050A0);
    line(10, 50, 110, 50);
    const uint32_t wet = pixel(80, 50);
    EXPECT_LT(red(wet), green(wet));
    EXPECT_LT(green(wet), blue(wet));
    EXPECT_LE(blue(pixel(30, 50)), 2) << "black shines through";
    EXPECT_EQ(pixel(80, 2), 0xFFFFFFu);

    ASSERT_TRUE(play("dry"));
    EXPECT_NEAR(red(pixel(80, 50)), red(wet), 2);
    EXPECT_NEAR(blue(pixel(80, 50)), blue(wet), 2);
}
