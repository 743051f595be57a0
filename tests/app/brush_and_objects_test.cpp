#include "brush/settings/brush_controls.h"
#include "brush/settings/brush_settings.h"
#include "picture/compositing/sampling.h"
#include "picture/document/object_list.h"
#include "picture/undo/undo.h"
#include "shell/documents/document_edits.h"
#include "shell/tools/tools.h"
#include "support/whole_program.h"

// Where strokes meet shapes, transformed floaters, masks and selections.

using namespace canvora;

struct BrushAndObjects : WholeProgram {
    static constexpr uint32_t red = 0xFF0000, white = 0xFFFFFF;

    BrushAndObjects()
    {
        new_document(100, 100);
        EXPECT_TRUE(play("color red 255 green 0 blue 0\nmethod 1\nconcentration_slider 100 percent\n"
                         "expression_palette_concentration 1\nsize_slider 2\nplus_or_minus_size_slider 0\nbuild"));
    }
    // In the pixels of what is painted.
    static bool stroke() { return play("stroke_start\npnt x 10 y 20 time 1\npnt x 30 y 20 time 9\nstroke_end"); }
};

TEST_F(BrushAndObjects, APlayedStrokeCommitsTheCurrentShape)
{
    ASSERT_TRUE(play("color red 0 green 0 blue 255"));
    select_tool(rectangle_shape_tool);
    drag({{20, 20}, {50, 50}, {80, 80}});
    ASSERT_EQ(current_picture->current_cruiser->kind, ObjectKind::shape);
    ASSERT_TRUE(play("color red 255 green 0 blue 0"));
    ASSERT_TRUE(stroke());
    const Picture* floater = image_of(current_picture->current_cruiser);
    ASSERT_TRUE(floater);
    EXPECT_EQ(get_picture_pixel(*floater, 20, 20) & white, red);
}

TEST_F(BrushAndObjects, APlayedWetStrokeLeavesATransformedFloaterAlone)
{
    run("New Floater");
    run("Free Transform");
    ASSERT_TRUE(play("method 22"));
    ASSERT_TRUE(stroke());
    EXPECT_TRUE(current_picture->wet.holds_paint);
    EXPECT_TRUE(has_pending_transform(*current_picture->current_cruiser));
}

TEST_F(BrushAndObjects, AWetBrushChangesNothingWhileAMaskIsCurrent)
{
    select_tool(oval_selection_tool);
    drag({{5, 5}, {30, 30}, {60, 60}});
    ASSERT_TRUE(play("method 22\ncreate_floater x 0 y 0 width 50 height 50\nselect_mask mask_type 1 index 1"));
    ASSERT_EQ(get_current_mask(current_picture)->kind, MaskKind::floater);
    const size_t outlines = current_picture->selection.friskets.size();
    ASSERT_GT(outlines, 0u);
    ASSERT_TRUE(stroke());
    EXPECT_FALSE(current_picture->wet.holds_paint);
    EXPECT_EQ(current_picture->selection.friskets.size(), outlines);
}

TEST_F(BrushAndObjects, ABrushTakesUpTheStoredMaskOfAFloaterThatItPaints)
{
    run("New Floater");
    Picture& floater = *image_of(current_picture->current_cruiser);
    fill_all_tiles(floater, red);
    ASSERT_TRUE(play("new_mask mask_type 3 index 1\nselect_mask mask_type 3 index 1"));
    current_brush.method.resaturation_complement = current_brush.method.bleed = 0xFFFF;
    ASSERT_TRUE(stroke());
    const MaskPlane& mask = *get_current_mask(current_picture)->plane;
    EXPECT_EQ(sample_mask_plane(floater, mask, 20, 20), 255);       // nothing is selected, and it spreads just that
}

TEST_F(BrushAndObjects, AStrokeGoesWhereItsFirstPointFindsTheMask)
{
    ASSERT_TRUE(play("new_mask mask_type 2 index 1\nstroke_start\nselect_mask mask_type 0 index 1\n"
                     "pnt x 10 y 20 time 1\npnt x 30 y 20 time 9\nstroke_end"));
    EXPECT_EQ(pixel(20, 20), red);
}

TEST_F(BrushAndObjects, ACopyOfAFloaterWhoseMaskIsShownShowsItsColors)
{
    run("New Floater");
    fill_all_tiles(*image_of(current_picture->current_cruiser), red);
    ASSERT_TRUE(play("select_mask mask_type 1 index 1"));
    set_mask_visible(*current_picture, *get_current_mask(current_picture), true);
    ASSERT_EQ(pixel(50, 50), 0u);
    ASSERT_TRUE(play("copy\npaste"));
    EXPECT_EQ(pixel(50, 50), red);
}

TEST_F(BrushAndObjects, OldMaskMethodsBecomeTheCoverMethodsThatThePopupsShow)
{
    ASSERT_TRUE(play("method 29"));
    ASSERT_TRUE(stroke());
    EXPECT_EQ(pixel(20, 20), red);
    current_brush.method.method = mask_grainy_method;       // as a variant brings it
    push_brush_to_controls();
    EXPECT_EQ(current_brush.method.method, cover_grainy_method);
}

TEST_F(BrushAndObjects, DiffuseFollowsASelectionThatCameBack)
{
    ASSERT_TRUE(play("method 22\npost_diffuse_slider 0"));
    ASSERT_TRUE(stroke());
    select_tool(oval_selection_tool);
    drag({{2, 2}, {30, 30}, {45, 45}});
    ASSERT_TRUE(play("create_floater x 80 y 80 width 10 height 10\ndeselect\nshow_marquee"));
    ASSERT_TRUE(query_selection(current_picture));
    const std::vector<uint32_t> before = pixels();
    ASSERT_TRUE(play("diffuse"));
    EXPECT_NE(pixels(), before);
}

TEST_F(BrushAndObjects, WetPaintGoesWhereTheImageGoes)
{
    Picture& document = *current_picture;
    ASSERT_TRUE(play("wet_paint on\nmethod 22"));
    ASSERT_TRUE(stroke());
    ASSERT_TRUE(document.wet.holds_paint);
    const std::vector<uint32_t> before = pixels();
    const uint32_t paint = pixel(20, 20);
    ASSERT_NE(paint, white);

    run("Flip Horizontal");
    for (int y = 15; y < 26; ++y)
        for (int x = 0; x < 100; ++x)
            ASSERT_EQ(pixel(99 - x, y), before[size_t(y * 100 + x)]) << x << ' ' << y;
    run("Undo");
    EXPECT_EQ(pixels(), before);

    const std::string select = "rectangle_selection top 10 left 5 bottom 30 right 25\n";
    for (const char* command : {"Cut", "Clear", "Float"}) {
        SCOPED_TRACE(command);
        ASSERT_TRUE(play(select));
        run(command);
        if (command == std::string("Float")) {
            EXPECT_EQ(pixel(20, 20), paint);
            move_selected_object(document, *document.current_cruiser, 40, 40);
            EXPECT_EQ(pixel(60, 60), paint);
        }
        EXPECT_EQ(pixel(20, 20), white);
        EXPECT_NE(pixel(28, 20), white) << "what isn't selected stays";
        while (pixels() != before && is_enabled("Undo"))
            run("Undo");
        EXPECT_EQ(pixels(), before);
    }
    ASSERT_TRUE(play(select));
    run("Copy");
    EXPECT_EQ(pixels(), before);
    run("Paste In New Image");
    EXPECT_TRUE(current_picture != &document && std::ranges::count(pixels(), paint) > 0);
}
