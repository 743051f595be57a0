/*
 * Checks the tone and color effects by single colors whose results can be worked out by hand, and
 * the curve tables by single entries. Flat 8 by 8 documents serve for the formulas, while
 * two-colored or gray ones show which pixels a command reaches. The Equalize test also looks at
 * the composed canvas from inside the open dialog, to compare what is shown with what is stored
 * later.
 */
#include "color/effects/noisy_picture.h"
#include "color/tone/tone_curves.h"
#include "foundation/sliders/dialog_sliders.h"
#include "picture/document/picture.h"
#include "picture/view/canvas_tiles.h"
#include "script/recorder/script_text.h"

using namespace canvora;
using Tones = NoisyPicture;

TEST_F(Tones, FollowTheirFormulas)
{
    clone_source_picture = nullptr;         // so "using 4" is uniform
    const std::string red = "color red 255 green 0 blue 0\n";
    const std::string near_red = " hf 0.2 he 0.1 sf 1 se 0 vf 1 ve 0 red 255 green 0 blue 0";
    // The colors put different inputs in the three channels, so one row tests several points of a
    // curve. With 8 levels 0x1F falls in step 0, while 0x20 falls in step 1 and becomes 255 / 7 =
    // 36, or 0x24. For equalize, 150 lies halfway between 50 and 250 and gives 0x80.
    const struct { uint32_t color; std::string script; uint32_t expected; } cases[] = {
        {0x007F80, "posterize levels 2", 0x0000FF},
        {0x1F20E0, "posterize levels 8", 0x0024FF},
        {0x0040FF, "brightness_contrast brightness 0.69315 contrast 0", 0x0080FF},      // the square root
        {0x0040FF, "brightness_contrast brightness 0 contrast 0.69315", 0x0020FF},
        {0x3296FA, "equalize black_point 50 white_point 250 gamma 89 gamma_width 178", 0x0080FF},
        {0x0A0B14, "equalize black_point 10 white_point 20 gamma 300 gamma_width 50", 0x0000FF},
        {0xFF0000, "adjust_colors using 1 h 0.5 s 0 v 0", 0x00FFFF},
        {0xFF0000, "adjust_colors using 1 h 0 s -1.4 v 0", 0x808080},
        {0x404040, "adjust_colors using 4 h 0 s 0 v 0.69315", 0x808080},
        {0xFF0000, "adjust_selected_colors using 1 h 0.5 s 0 v 0" + near_red, 0x00FFFF},
        {0x00FF00, "adjust_selected_colors using 1 h 0.5 s 0 v 0" + near_red, 0x00FF00},
        {0x123456, red + "color_overlay opacity 1 using 1 model 1", 0xFF0000},
        {0x000000, red + "color_overlay opacity 1 using 3 model 1", 0x000000},
        {0x808080, red + "color_overlay opacity -0.5 using 5 model 1", 0x41C0C0},
        {0xFFFFFF, red + "color_overlay opacity 0 using 1 model 0", 0xFFFFFF},
        {0x406080, "adjust_dye_concentration maximum 0 minimum 1 using 1", 0xFFFFFF},
        {0x000000, "adjust_dye_concentration maximum 8 minimum 0 using 3", 0xFFFFFF},
        {0xC0C0C0, "enforce_video_legal system 1", 0xC0C0C0},
    };
    for (const auto& c : cases)
        EXPECT_EQ(result_of(c.color, c.script), c.expected) << c.script;

    // Red has a chroma of 0.632, where 0.5405 is allowed: (0.5405 / 0.632) ^ 2.2 is 0.708.
    EXPECT_NEAR(result_of(0xFF0000, "enforce_video_legal system 1"), 181 << 16, 1 << 16);
    const uint32_t of_black = result_of(0, red + "new_express_in_image bias 0");
    EXPECT_NE(result_of(0xFFFFFF, "new_express_in_image bias 0"), of_black);
    // A bias of 1 brings white to the same place that black has with a bias of 0.
    EXPECT_EQ(result_of(0xFFFFFF, "new_express_in_image bias 1"), of_black);
}

TEST_F(Tones, SelectAColorInPlaceOfARectangle)
{
    Picture& document = new_picture_of([](int x, int) { return x < 130 ? 0xFF0000u : 0x0000FFu; });
    ASSERT_TRUE(play("rectangle_selection top 5 left 5 bottom 20 right 20 style 0"));
    // Inverted, so red is what stays unselected. If the old rectangle still ruled, the negative
    // would change red pixels inside it and leave the blue ones.
    expect_one_step([] { EXPECT_TRUE(play("color_select hf 0.2 he 0.1 sf 1 se 0 vf 1 ve 0 red 255 green 0 blue 0 inv 1")); });
    ASSERT_TRUE(play("negative"));
    expect_colors([](int x, int) { return x < 130 ? 0xFF0000 : 0xFFFF00; });
    EXPECT_FALSE(document.selection.object_target);
}

TEST_F(Tones, AreShownAsFarAsTheyWillReach)
{
    Picture& document = new_picture_of([](int, int) { return 0x404040u; }, 100, 100);
    ASSERT_TRUE(play("rectangle_selection top 10 left 10 bottom 50 right 50 style 0"));
    // Composes the canvas again at each call, so it shows the state at that moment. It reads row
    // 20, which lies inside the selected rectangle.
    const auto shown = [&](int x) {
        const ComposedTile tile = compose_canvas_tile(plan_canvas(document, 1), 0, 0, whole_picture(document));
        return tile.pixels[20 * tile.row_width + x] & 0xFFFFFF;
    };
    uint32_t inside = 0;
    // The two answers are used in order. Choosing 7 doesn't end the command: the second one sees
    // the whole image previewed and then accepts with 1.
    answer_dialog([&](Dialog*) {
        inside = shown(49);
        // The rectangle ends before x = 50, so this is the first column that the preview must
        // leave alone.
        EXPECT_EQ(shown(50), 0x404040u);
        return 7;                       // Entire Image
    });
    answer_dialog([&](Dialog* dialog) {
        EXPECT_EQ(shown(50), inside);
        EXPECT_EQ(rect_width(dialog_slider(dialog, 4)->track), 178);
        return 1;
    });
    take_recorded();
    run("Equalize");
    // The document holds only the gray 64, so the points are set tightly around it, and 64 as the
    // white point becomes full white.
    EXPECT_EQ(take_recorded(), "equalize black_point 63 white_point 64 gamma 89 gamma_width 178 entire_image\n");
    EXPECT_EQ(inside, 0xFFFFFFu);
    EXPECT_EQ(pixel(90, 90), inside);
    // The lookup tables used for the preview must be back to identity, and the marquee must
    // survive although the whole image was changed.
    EXPECT_TRUE(luts_identity && document.selection.marquee_shown);
    EXPECT_EQ(document.selection.target_rect, make_rect(10, 10, 50, 50));

    // This body carries no gamma width, so the text gets 178.
    const uint8_t old_body[] = {0, 0, 0, 5, 0, 200, 0, 70};
    std::string line;
    EXPECT_TRUE(write_script_lines({50, 0, old_body}, line));
    EXPECT_EQ(line, "equalize black_point 5 white_point 200 gamma 70 gamma_width 178\n");
}

TEST(ToneCurves, AreShapedInFourWays)
{
    ToneCurve curve;
    build_slider_tone_curve(curve);
    EXPECT_EQ(curve.curve_level, identity_table());
    rebuild_point_curve(curve);
    EXPECT_EQ(curve.curve_level, identity_table());

    curve.brightness_value = 100;
    build_slider_tone_curve(curve);
    // 16 / 255 is 0.0627, its fourth root is 0.5, and that gives level 128.
    EXPECT_EQ(curve.curve_level[16], 128) << "the fourth root";
    // The offsets count in hundredths of the full range: 20 adds 51 to 128, which makes 179. The
    // earlier brightness curve, about 215 there, is not the base. Near the upper end the sum is
    // cut off at 255.
    curve.point_offsets = {0, 0, 20, 0, 100};
    rebuild_point_curve(curve);
    EXPECT_NEAR(curve.curve_level[128], 179, 1);
    EXPECT_EQ(curve.curve_level[240], 255);

    curve = {};
    // The pull of 40 fades evenly to nothing over 10 levels, so level 105 gets half of it, 20.
    drag_tone_curve(curve, {}, 100, 10, 40);
    EXPECT_EQ(curve.curve_level[100], 140);
    EXPECT_EQ(curve.curve_level[105], 125);
    EXPECT_EQ(curve.curve_level[110], 110);

    ToneCurves curves;
    // Red now runs from 0x20 to 0xA0, while green and blue keep their full range. The master line
    // then inverts what the channel curves give.
    apply_color_points(curves, 0x200000, 0xA0FFFF);
    set_tone_curve_line(curves[master_curve], 255, 0, 0, 255);
    const ColorLookupTables tables = tone_curves_to_luts(curves);
    EXPECT_EQ(tables.red[0x20], 255);
    // 0x40 lies a quarter of the way from 0x20 to 0xA0, which is 64, and the master turns it into
    // 255 - 64 = 191.
    EXPECT_EQ(tables.red[0x40], 191);
    EXPECT_EQ(tables.green[0x40], 191);
    // Only the master curve applies to the mask: 255 - 32 = 223.
    EXPECT_EQ(tables.mask[0x20], 223);
}
