#include "painted.h"

#include "color/effects/effect_preview.h"
#include "foundation/sliders/dialog_sliders.h"
#include "materials/gradations/gradation.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "selection/fills/bucket_settings.h"
#include "selection/fills/fill_command.h"
#include "selection/fills/fill_source.h"
#include "selection/masks/mask_list.h"
#include "selection/state/selection_changes.h"
#include "selection/tools/rectangle_selection.h"
#include "shell/preferences/preferences.h"
#include "shell/tools/tools.h"

namespace canvora {

constexpr uint32_t white = 0xFFFFFFFF, black = 0xFF000000, red = 0xFFFF0000;

struct Fills : Painted {
    Fills() { use_color(0xFF0000); }

    // Columns 10 to 19 are selected, 20 to 29 half.
    static Picture& banded_selection()
    {
        Picture& document = paint(40, 20, [](int x, int) {
            return (x / 10 == 1 ? 0 : x / 10 == 2 ? 128u : 255u) << 24 | 0x0000C8;
        });
        retrace_selection_marquee(nullptr);
        set_marquee_visible(true);
        return document;
    }
    static bool bucket(const std::string& options, int x, int y)
    {
        return play("paint_bucket_options_5 " + options + "\npaint_bucket_click_3 x " + std::to_string(x) +
                    " y " + std::to_string(y) + "\n");
    }
    static std::vector<uint32_t> preview_row(Dialog* dialog, int y)
    {
        const PixMap& map = *dialog->map;
        const Rect box = dialog_item(dialog, 8).rect;
        const auto* row = reinterpret_cast<const uint32_t*>(map.pixels + (box.top + y - map.bounds.top) * map.row_bytes);
        return {row + box.left - map.bounds.left, row + box.right - map.bounds.left};
    }
    static void expect_color(int x, int r, int g, int b)
    {
        const uint32_t pixel = word(x, 5);
        EXPECT_NEAR(pixel >> 16 & 255, r, 1) << x;
        EXPECT_NEAR(pixel >> 8 & 255, g, 1) << x;
        EXPECT_NEAR(pixel & 255, b, 1) << x;
    }
};

TEST_F(Fills, FillWeighsByOpacityAndSelectionAndIsUndone)
{
    Picture& document = banded_selection();
    const auto before = words();
    document.changed = false;
    ASSERT_TRUE(play("opac_fill_3 with 0 opacity 0.5\n"));
    EXPECT_EQ(word(5, 5), 0xFF0000C8);
    expect_color(15, 128, 0, 100);
    expect_color(25, 64, 0, 150);
    EXPECT_EQ(word(25, 5) >> 24, 128u);
    EXPECT_TRUE(document.changed);
    run("Undo");
    EXPECT_EQ(words(), before);

    take_recorded();
    ASSERT_TRUE(play("fill\n"));
    EXPECT_EQ(word(15, 5), 0x00FF0000u) << "fully selected pixels take the color exactly";
    EXPECT_NE(take_recorded().find("opac_fill_3 with 0 opacity  1.00000\n"), std::string::npos);
}

TEST_F(Fills, FillGoesIntoTheCurrentPlaneAsGrayAndKeepsAFloatersTransparency)
{
    Picture& document = paint(500, 10, [](int, int) { return white; });
    MaskPlane* plane = new_mask_plane(document, document, "Plane");
    set_current_mask(document, &add_mask_record(document, document, MaskKind::stored, "Plane", plane));
    ASSERT_TRUE(play("fill_3 with 0\n"));
    EXPECT_EQ(sample_mask_plane(document, *plane, 490, 5), 77);
    EXPECT_EQ(word(490, 5), white);
    run("Undo");
    EXPECT_EQ(sample_mask_plane(document, *plane, 490, 5), 255);

    set_current_mask(document, &document.masks.list.front());
    Picture* floater = new_image_floater(document, 2, 2, 6, 6);
    fill_all_tiles(*floater, 0x40123456);
    select_floater(document, *floater, false);
    ASSERT_TRUE(play("fill_3 with 0\n"));
    EXPECT_EQ(get_picture_pixel(*floater, 5, 5), 0x40FF0000u);
    run("Undo");
    EXPECT_EQ(get_picture_pixel(*floater, 5, 5), 0x40123456u);
}

TEST_F(Fills, FillAndBucketCopyTheCloneSource)
{
    clone_source_picture = &paint(300, 20, [](int x, int y) { return black | x << 8 | y; });
    const auto source = words();
    paint(300, 20, [](int, int) { return white; });
    ASSERT_TRUE(play("fill_3 with 2\n"));
    EXPECT_EQ(words(), source);
    run("Undo");
    ASSERT_TRUE(bucket("layer 0 with 2 tolerance 32 feather 0 antialias 1", 5, 5));
    EXPECT_EQ(words(), source);
}

TEST_F(Fills, AStoppedFillLeavesNothingAndAFloatersMaskOnlyGetsClearer)
{
    Picture& document = paint(300, 300, [](int, int) { return white; });
    take_recorded();
    Desktop::key(0x2F, '.', host::control);
    EXPECT_FALSE(run_fill_dialog(false));
    EXPECT_EQ(word(299, 299), white);
    EXPECT_TRUE(document.history.undo.empty() && take_recorded().empty());

    ASSERT_TRUE(play("float_selection top 10 left 10 bottom 90 right 90 rectangular option"));
    set_current_mask(document, find_mask_by_kind_index(document, MaskKind::floater, 1));
    use_color(0x808080);
    ASSERT_TRUE(play("fill_3 with 0\nfill_3 with 0"));
    EXPECT_EQ(get_picture_pixel(*image_of(document.current_cruiser), 5, 5), 0xC0FFFFFFu);
}

TEST_F(Fills, SourcesThatCantBeUsedGiveOneMessageAndChangeNothing)
{
    Picture& document = paint(20, 20, [](int, int) { return white; });
    clone_source_picture = nullptr;     // as without a library of patterns
    for (const char* script : {"fill_3 with 4\n", "fill_3 with 2\n", "paint_bucket_options_3 layer 0 with 200\n",
                               "paint_bucket_options_3 layer 0 with 2\npaint_bucket_click_3 x 1 y 1\n"}) {
        EXPECT_FALSE(play(script)) << script;
        EXPECT_EQ(take_messages().size(), 2u) << "the reason, and the fixture’s “not played”: " << script;
    }
    EXPECT_EQ(word(1, 1), white);
    EXPECT_TRUE(document.history.undo.empty());
}

TEST_F(Fills, DialogPreviewsTheMiddleOfTheResultAndCancelForgetsItsSettings)
{
    paint(1000, 600, [](int x, int y) { return black | (x * 7 + y * 131); });
    const auto before = words();
    std::vector<uint32_t> shown;
    const auto half_opacity = [&](Dialog* dialog) {
        EXPECT_EQ(get_preview_source_rect(), (Rect{195, 360, 405, 640}));
        Slider& slider = *dialog_slider(dialog, 7);
        set_slider_value(slider, fixed_one / 2);
        slider.change_proc();
        shown = preview_row(dialog, 3);
    };
    answer_dialog([&](Dialog* dialog) { return half_opacity(dialog), 2; });
    run("Fill");
    EXPECT_EQ(words(), before);
    EXPECT_EQ(fill_opacity, 1);

    answer_dialog([&](Dialog* dialog) { return half_opacity(dialog), 1; });
    run("Fill");
    EXPECT_NE(words(), before);
    ASSERT_EQ(shown.size(), 280u);
    for (int x = 0; x < 280; ++x)
        ASSERT_EQ(shown[x] & 0xFFFFFF, word(360 + x, 198) & 0xFFFFFF) << x;
}

TEST_F(Fills, PreviewFollowsThePattern)
{
    paint(300, 220, [](int, int) { return white; });
    set_fill_with(FillWith::clone_source);
    std::vector<uint32_t> before, after;
    answer_dialog([&](Dialog* dialog) {
        before = preview_row(dialog, 200);
        EXPECT_TRUE(play("pattern_scale_slider 0.5"));
        mtb_draw_dialog(dialog);
        after = preview_row(dialog, 200);
        return 2;
    });
    run("Fill");
    EXPECT_NE(before, after);
}

TEST_F(Fills, BucketCommitsATransformBeforeItFillsAMaskOfTheFloater)
{
    Picture& document = paint(100, 100, [](int, int) { return white; });
    ASSERT_TRUE(play("float_selection top 10 left 10 bottom 90 right 90 rectangular option\nnew_mask mask_type 3 index 1"));
    run("Free Transform");
    set_current_mask(document, find_mask_by_kind_index(document, MaskKind::floater_stored, 1));
    ASSERT_TRUE(has_pending_transform(*document.current_cruiser));
    set_what_to_fill(int(WhatToFill::by_selection));
    select_tool(paint_bucket_tool);
    general_prefs.ask_before_committing = false;
    click({50, 50});
    EXPECT_FALSE(has_pending_transform(*document.current_cruiser));
}

TEST_F(Fills, PreviewLaysASmallFloaterOverThePicture)
{
    Picture& document = paint(40, 40, [](int, int) { return 0xFF0000FF; });
    Picture* floater = new_image_floater(document, 10, 10, 20, 20);
    fill_picture_rect(*floater, {0, 0, 20, 5}, 0x00FFFFFF, true, false);
    select_floater(document, *floater, false);
    answer_dialog([](Dialog* dialog) {
        update_effect_preview();
        const std::vector<uint32_t> shown = preview_row(dialog, 3);
        EXPECT_EQ(shown[4] & 0xFFFFFF, 0xFF0000u);
        EXPECT_EQ(shown[5] & 0xFFFFFF, 0x0000FFu) << "the floater is clear there";
        EXPECT_EQ(shown[20] & 0xFFFFFF, 0xFFFFFFu) << "beyond the floater";
        return 2;
    });
    run("Fill");
}

TEST_F(Fills, BucketCoversEdgesAndFeatheredColorsByTheirDistance)
{
    // White up to the edge of a tile, then grays at distances of 40, 100 and 40.
    const auto grays = [](int x, int) { return x < 120 ? white : x == 121 ? 0xFF9B9B9B : 0xFFD7D7D7; };
    const auto covered = [](uint32_t gray, uint32_t t) {
        return black | (255 * t + gray * (256 - t)) >> 8 << 16 | (gray * (256 - t) >> 8) * 0x0101;
    };
    const struct { const char* options; uint32_t at_120, at_121; } cases[] = {
        {"tolerance 32 feather 0 antialias 0", 0xFFD7D7D7, 0xFF9B9B9B},
        {"tolerance 32 feather 0 antialias 1", covered(0xD7, 256 - 8 * 256 / 224), 0xFF9B9B9B},
        {"tolerance 32 feather 16 antialias 0", covered(0xD7, 128), 0xFF9B9B9B},
        {"tolerance 32 feather 16 antialias 1", covered(0xD7, 128), covered(0x9B, 256 - 68 * 256 / 224)},
        {"tolerance 40 feather 0 antialias 0", red, 0xFF9B9B9B},
    };
    paint(130, 20, grays);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.options);
        ASSERT_TRUE(bucket(std::string("layer 0 with 0 ") + c.options, 3, 3));
        EXPECT_EQ(word(0, 0), red);
        EXPECT_EQ(word(119, 19), red);
        EXPECT_EQ(word(120, 9), c.at_120);
        EXPECT_EQ(word(121, 9), c.at_121);
        EXPECT_EQ(word(122, 9), 0xFFD7D7D7) << "alike, but cut off";
        run("Undo");
    }
}

TEST_F(Fills, BucketFollowsTheSelection)
{
    const std::string by_color = "layer 0 with 0 tolerance 0 feather 0 antialias 0";
    banded_selection();
    ASSERT_TRUE(bucket(by_color, 35, 5));
    EXPECT_EQ(word(5, 5), red) << "a click outside fills all that is not selected";
    EXPECT_EQ(word(15, 5), 0x000000C8u);
    expect_color(25, 128, 0, 100);
    run("Undo");

    ASSERT_TRUE(bucket("layer 1 with 0 tolerance 0 feather 0 antialias 0", 35, 5));
    EXPECT_EQ(word(35, 5), red);
    EXPECT_EQ(word(25, 5), 0x807F0000) << "darkened by its top byte";
    EXPECT_EQ(word(5, 5), 0xFF0000C8);

    paint(300, 300, [](int, int) { return white; });
    finish_rectangle_selection({100, 110, 250, 260}, CombineMode::replace);
    ASSERT_TRUE(bucket(by_color, 0, 0));
    for (int i = 0; i < 300 * 300; i += 7) {
        const bool inside = mtb_point_in_rect({int16_t(i / 300), int16_t(i % 300)}, {100, 110, 250, 260});
        ASSERT_EQ(word(i % 300, i / 300) | black, inside ? white : red) << i;
    }
}

TEST_F(Fills, BucketByHandObeysItsBandAndTheProtectedColorAndReplays)
{
    const auto blank = [](int, int) { return white; };
    paint(200, 200, blank);
    select_tool(paint_bucket_tool);
    take_recorded();
    drag({{100, 100}, {110, 105}, {130, 120}});
    EXPECT_EQ(word(70, 80), red);
    EXPECT_EQ(word(129, 119), red);
    EXPECT_EQ(word(69, 100), white);
    EXPECT_EQ(word(100, 120), white);

    bucket_settings.protects = true;
    bucket_settings.protected_color = 0xFF0000;
    use_color(0x0000FF);
    click({100, 100});
    EXPECT_EQ(word(100, 100), red);
    drag({{10, 10}, {14, 14}});
    EXPECT_EQ(word(199, 199), 0xFF0000FF) << "a small band is a click";

    const std::string script = take_recorded();
    const auto by_hand = words();
    paint(200, 200, blank);
    use_color(0xFF0000);
    ASSERT_TRUE(play(script));
    EXPECT_EQ(words(), by_hand);
}

TEST_F(Fills, LimitOfAScriptIsClippedAndServesOneClick)
{
    paint(50, 50, [](int, int) { return white; });
    ASSERT_TRUE(play("paint_bucket_limit_rect top 40 left 40 bottom 10 right 10\npaint_bucket_click_3 x 20 y 20\n"));
    EXPECT_TRUE(current_picture->history.undo.empty());
    ASSERT_TRUE(play("paint_bucket_limit_rect top -900 left -900 bottom 32000 right 10\npaint_bucket_click x -5 y 9000\n"));
    EXPECT_EQ(word(9, 0), red);
    EXPECT_EQ(word(10, 0), white);
    EXPECT_EQ(bucket_settings.tolerance, 0) << "old clicks know only exact colors";
    ASSERT_TRUE(play("paint_bucket_click_3 x 30 y 30\n"));
    EXPECT_EQ(word(49, 49), red);
}

TEST_F(Fills, OldTokensSetWhatTheyStoodFor)
{
    new_document(10, 10);
    current_gradation.spirality = fixed_one;
    ASSERT_TRUE(play("paint_bucket_options what 4 with 2 direction 2\nmask_threshold_slider 50 percent\n"));
    EXPECT_EQ(bucket_settings.what, WhatToFill::by_selection);
    EXPECT_EQ(get_fill_with(), FillWith::gradation);
    EXPECT_EQ(current_gradation.spirality, 0) << "a fresh gradation";
    EXPECT_EQ(current_gradation.angle, 205888);
    EXPECT_EQ(current_tool, paint_bucket_tool);
    EXPECT_EQ(bucket_settings.mask_threshold, fixed_one / 2);
    const std::string rest = " saturation min 1 max 2 value min 3 max 4\n";
    for (const auto& [played, recorded] : {std::pair{"min 10 max 250 wraps", "min 9 max 250 wraps"},
                                           {"min 10 max 250", "min 10 max 250"},
                                           {"min 0 max 255", "min 0 max 255"}, {"min 9 max 3", "min 0 max 0"}}) {
        take_recorded();
        ASSERT_TRUE(play("seed_fill_data hue " + (played + rest)));
        EXPECT_EQ(take_recorded(), "seed_fill_data hue " + (recorded + rest));
    }
}

}  // namespace canvora
