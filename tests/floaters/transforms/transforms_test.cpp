#include "brush/dabs/captured_dab.h"
#include "brush/nozzles/nozzle_making.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/save_document.h"
#include "fileio/formats/bmp_writer.h"
#include "floaters/transforms/place_file.h"
#include "floaters/transforms/transform_math.h"
#include "floaters/transforms/transform_scripts.h"
#include "floaters/transforms/transform_source.h"
#include "floaters/transforms/transformed_floater.h"
#include "picture/document/object_selection.h"
#include "platform/base/bytes.h"
#include "shell/documents/documents.h"
#include "shell/tools/tools.h"

#include "floaters/floated_picture.h"

using namespace canvora;

namespace {

struct Transforms : FloatedPicture {
    static std::string set_transform(double xx, double xy, double yx, double yy, double x, double y, const char* options = "1 0")
    {
        const double determinant = xx * yy == xy * yx ? 1 : xx * yy - xy * yx;
        const auto text = [](std::initializer_list<double> values) {
            std::string line;
            for (const double value : values)
                line += ' ' + std::to_string(value);
            return line;
        };
        return std::string("set_transform ") + options + text({0, 0, xx, xy}) + "\nsettransform2" +
               text({yx, yy, yy / determinant, -xy / determinant}) + "\nsettransform3" +
               text({-yx / determinant, xx / determinant, x, y});
    }
    static void begin_transform()
    {
        float_part();
        run("Free Transform");
        handle_events();
    }

    // Two levels of one tile each: 100 x 80 in one color, 50 x 40 in another.
    static FileSpec write_pyramid(size_t changed_byte = 0, uint8_t value = 0)
    {
        ByteWriter out;
        write_zeros(out, 8);
        for (const int word : {2, 0, 0, tile_pixel_bytes, 80, 100, 1, 1, 0, 1, 40, 50, 1, 1, 0, 2})
            write_u16(out, uint16_t(word));
        write_zeros(out, tile_pixel_bytes - out.bytes.size());
        for (int i = 0; i < 2 * tile_pixels; ++i)
            write_u32(out, i < tile_pixels ? 0x00FF2000 : 0x00FF6000);
        out.bytes[changed_byte] = value;
        const std::string path = user_data_folder() + "Levels.PYR";
        EXPECT_TRUE(replace_file(path, out.bytes));
        return path_to_spec(path);
    }
};

TEST(TransformParts, ComposeToTheMatrixThatTheyCameFrom)
{
    for (const TransformMatrix matrix : {TransformMatrix{}, {-65536, 0, 0, 65536}, {40000, 9000, -30000, 120000},
                                         {0, 655, 655, 0}}) {
        FloaterTransform transform = {{}, matrix, {}, {}}, again;
        const TransformParts parts = decompose_transform(transform);
        EXPECT_LT(std::abs(parts.skew), 102944);
        ASSERT_TRUE(compose_transform(parts, again));
        for (size_t i = 2; i < 6; ++i)
            EXPECT_NEAR(*values_of(again)[i], *values_of(transform)[i], 8);
    }
    FloaterTransform small = {{}, {655, 0, 0, 655}, {}, {}};
    ASSERT_TRUE(update_backwards(small));
    EXPECT_NEAR(small.backwards.xx, 65536.0 * 65536 / 655, 1);
}

TEST_F(Transforms, LeaveAFloaterAsItIsWhenNothingIsChanged)
{
    float_part();
    const std::vector<uint32_t> before = contents();
    run("Free Transform");
    EXPECT_TRUE(is_enabled("Commit Transform"));
    ASSERT_TRUE(play(set_transform(0.05, 0, 0, 0.05, 0, 0)));
    ASSERT_TRUE(play(set_transform(1, 0, 0, 1, 20, 30)));
    run("Commit Transform");
    EXPECT_FALSE(has_pending_transform(floater()));
    EXPECT_TRUE(contents() == before);
    run("Undo");
    EXPECT_TRUE(has_pending_transform(floater()));
}

TEST_F(Transforms, KeepEveryPixelOfAMirrorOrAQuarterTurn)
{
    float_part();
    decorate();
    run("Free Transform");
    expect_one_step([] { EXPECT_TRUE(play(set_transform(-1, 0, 0, 1, 170, 30))); });
    EXPECT_EQ(stored(floater(), 0, 0), floated_color(149, 0));
    EXPECT_EQ(stored(floater(), 149, 129), floated_color(0, 129));
    expect_decoration_at(139, 5);
    ASSERT_TRUE(play(set_transform(0, -1, 1, 0, 200, 0) + "\ncommit_transform"));
    EXPECT_EQ(floater().bounds, (Rect{0, 70, 150, 200}));
    EXPECT_EQ(stored(floater(), 0, 149), floated_color(149, 129));
    expect_decoration_at(124, 10);
}

TEST_F(Transforms, SmoothTheEdgesOfAnOpaqueSource)
{
    begin_transform();
    for (const bool inverted : {false, true}) {
        floater().look.floater_mask_inverted = inverted;
        ASSERT_TRUE(play(set_transform(-2, 0, 0, 2, 310.25, 0, "0 1")));
        const auto transparency = [&](int x) { return top_byte(floater(), x, 50) ^ (inverted ? 255 : 0); };
        EXPECT_EQ(transparency(0), 64);
        EXPECT_EQ(transparency(1), 0);
        EXPECT_EQ(transparency(300), 191);
    }
}

TEST_F(Transforms, RefuseWhatNoPictureCanBe)
{
    begin_transform();
    expect_refusal(set_transform(1, 2, 1, 2, 0, 0));
    expect_refusal(set_transform(300, 0, 0, 1, 0, 0));
    expect_refusal(set_transform(1, 0, 0, 1, 32700, 0));
    expect_refusal(set_transform(30000, 30000, -30000, 30000, -30000, 30000));
}

TEST_F(Transforms, FollowTheirHandles)
{
    begin_transform();
    expect_one_step([] { drag({{170, 160}, {200, 170}, {245, 225}}); });
    EXPECT_EQ(floater().bounds, (Rect{30, 20, 225, 245}));
    drag({{20, 30}, {170, 60}}, host::shift);           // wider than high, so the width leads
    EXPECT_NEAR(floater().width, 75, 1);
    EXPECT_NEAR(floater().height, 65, 1);
    run("Undo");
    run("Undo");
    drag({{95, 30}, {125, 30}}, host::control);
    EXPECT_NEAR(floater().bounds.right, 200, 1);
    EXPECT_EQ(top_byte(floater(), 5, 5), 255);
    run("Undo");
    drag({{170, 160}, {30, 170}}, host::control);       // a quarter turn
    EXPECT_NEAR(floater().width, 130, 2);
    drag({{95, 95}, {115, 105}});                       // the transform moves along
    run("Commit Transform");
    EXPECT_NEAR(floater().bounds.left, 50, 1);
    expect_replay();
}

TEST_F(Transforms, AreSetAroundTheirCenter)
{
    begin_transform();
    type_into_dialog({{3, "-200"}, {4, "50"}});
    run("Set Transform");
    EXPECT_NEAR(floater().bounds.left, -55, 1);
    EXPECT_NEAR(floater().bounds.top, 62, 1);
    const Rect bounds = floater().bounds;
    answer_dialog(1);
    run("Set Transform");
    EXPECT_NEAR(floater().bounds.left, bounds.left, 1);
    EXPECT_NEAR(floater().bounds.bottom, bounds.bottom, 1);
    expect_replay();
}

TEST_F(Transforms, SetBackToFullSizeLeaveEveryPixelSharp)
{
    begin_transform();
    drag({{170, 160}, {133, 121}});
    ASSERT_LT(floater().width, 120);
    type_into_dialog({{3, "100"}, {4, "100"}});
    run("Set Transform");
    run("Commit Transform");
    EXPECT_EQ(whole_picture(floater()), (Rect{0, 0, 130, 150}));
    for (const int i : {0, 60, 129})
        EXPECT_EQ(stored(floater(), i, i), floated_color(i, i));
}

TEST_F(Transforms, StayPendingWhenTheirGroupIsScaled)
{
    begin_transform();
    floater().annotations = {{{10, 20}, {10, 20}, "here"}};
    run("Group Floaters");
    ASSERT_TRUE(scale_floater_group(*group_of(current_picture->current_cruiser), 200));
    Picture& member = *image_of(static_cast<Cruiser*>(group_of(current_picture->current_cruiser)->objects.next));
    EXPECT_TRUE(has_pending_transform(member));
    EXPECT_EQ(member.bounds, (Rect{-35, -55, 225, 245}));
    ASSERT_EQ(member.annotations.size(), 1u);
    EXPECT_NEAR(member.annotations[0].source.h, 40, 1);
}

TEST_F(Transforms, AreCommittedBeforeOtherChanges)
{
    begin_transform();
    for (const char* script : {"flip_vertical", "rotate 5", "trim", "crop cut_top 1 cut_left 0 cut_bottom 0 cut_right 0"}) {
        ASSERT_TRUE(play(script));
        EXPECT_FALSE(has_pending_transform(floater())) << script;
        run("Free Transform");
    }
    run("New Mask");
    EXPECT_FALSE(has_pending_transform(floater()));

    for (const char* script : {"invert_the_mask", "clear_the_mask", "feather_mask feather 2",
                               "save_selection mask_type 3 index 1 op 0"}) {
        run("Free Transform");
        ASSERT_TRUE(has_pending_transform(floater()));
        ASSERT_TRUE(play(std::string("select_mask mask_type 3 index 1\n") + script));
        EXPECT_FALSE(has_pending_transform(floater())) << script;
    }
}

TEST_F(Transforms, AreShownAsTheyWillBeCommittedWhenTheirMaskIsInverted)
{
    for (const char* options : {"0 1", "1 1"}) {
        SCOPED_TRACE(options);
        begin_transform();
        ASSERT_TRUE(play(set_transform(0.8, -0.6, 0.6, 0.8, 60, 60, options)));
        const std::vector<uint32_t> upright = pixels();
        ASSERT_TRUE(play("floating_item_masking 2"));
        const std::vector<uint32_t> inverted = pixels();
        run("Commit Transform");
        EXPECT_TRUE(pixels() == inverted);
        run("Undo");
        run("Undo");
        EXPECT_TRUE(pixels() == upright);
        run("Redo");
        EXPECT_TRUE(pixels() == inverted);
    }
}

TEST_F(Transforms, AreFlattenedAsIfCommitted)
{
    const auto begin = [] {
        new_colored_document(300, 260);
        begin_transform();
        ASSERT_TRUE(play(set_transform(0.8, -0.6, 0.6, 0.8, 90, 20, "0 0")));
    };
    begin();
    const std::vector<uint32_t> preview = pixels();
    run("Commit Transform");
    const std::vector<uint32_t> smooth = pixels();
    ASSERT_FALSE(preview == smooth);

    general_prefs.ask_before_committing = false;
    for (const char* command : {"Drop", "Drop All Floaters", "Group Floaters", "Convert To Floater"}) {
        SCOPED_TRACE(command);
        begin();
        if (command == std::string("Group Floaters") || command == std::string("Convert To Floater"))
            run("Group Floaters");
        run(command == std::string("Group Floaters") ? "Collapse Floater Group" : command);
        EXPECT_TRUE(pixels() == smooth);
        run("Undo");
        EXPECT_TRUE(pixels() == preview);
    }

    const auto captured = [] {
        EXPECT_TRUE(play("rectangle_selection top 90 left 90 bottom 130 right 130\ncapture_brush"));
        return captured_dab.data;
    };
    begin();
    const std::vector<uint8_t> tip = captured();
    begin();
    run("Commit Transform");
    EXPECT_TRUE(captured() == tip);

    // These leave it pending. A mask that is shown is not what others are to see.
    begin();
    floater().masks.floater_shown = true;
    update_mask_view_flags(floater());
    Picture& document = *current_picture;
    const FileSpec file = path_to_spec(user_data_folder() + "Flat.bmp");
    std::unique_ptr<OpenFile> bitmap;
    ASSERT_EQ(create_typed_file(file, bitmap), file_good);
    ASSERT_EQ(write_bmp_file(document, *bitmap), SaveFailure::none);
    ASSERT_EQ(close_file_pb(std::move(bitmap)), file_good);
    run("Clone");
    EXPECT_TRUE(pixels() == smooth);
    ASSERT_NE(open_document_file(file), Opening::failed);
    EXPECT_TRUE(pixels() == smooth);
    for_each_cruiser_in(document, [](Cruiser& object) {
        EXPECT_TRUE(has_pending_transform(object));
        EXPECT_TRUE(image_of(&object)->look.show_mask);
    });
}

TEST_F(Transforms, SurviveSavingAndResizing)
{
    begin_transform();
    ASSERT_TRUE(play(set_transform(0.1, 0, 0, 0.1, 40, 50)));
    const std::vector<uint32_t> before = contents();
    const FileSpec file = path_to_spec(user_data_folder() + "Transformed.RIF");
    ASSERT_TRUE(save_document_to(*current_picture, file));
    ASSERT_TRUE(close_document());
    ASSERT_EQ(open_document_file(file), Opening::opened);
    EXPECT_TRUE(contents() == before);
    ASSERT_TRUE(play("resize_image scale 10"));
    const Picture& enlarged = *image_of(static_cast<Cruiser*>(current_picture->objects.next));
    EXPECT_TRUE(has_pending_transform(enlarged));
    EXPECT_EQ(enlarged.bounds.left, 400);
    EXPECT_EQ(stored(enlarged, 77, 33), floated_color(77, 33));
}

TEST_F(Transforms, PlaceTheCanvasOfAFile)
{
    const FileSpec file = path_to_spec(user_data_folder() + "Placed.RIF");
    ASSERT_TRUE(save_document_to(*current_picture, file));
    new_colored_document(300, 260);
    answer_dialog([](Dialog* dialog) {
        EXPECT_EQ(mtb_get_dialog_item_text(dialog, 4), "90.0");
        set_dialog_item_value(dialog, 10, true);
        set_dialog_item_value(dialog, 11, true);
        return 1;
    });
    expect_one_step([&] { EXPECT_TRUE(place_file_dialog(file)); });
    EXPECT_EQ(floater().name, "Placed.RIF");
    EXPECT_EQ(floater().bounds.left, 15);
    EXPECT_EQ(top_byte(floater(), 100, 100), 0);
    const std::vector<PyramidLevel>& levels = floater().pending.source->levels;
    ASSERT_EQ(levels.size(), 3u);
    EXPECT_EQ(stored(*levels[1].picture, 10, 20), color_at(21, 41));        // 20.5 rounds up
    expect_replay();
    expect_refusal("place \"/nowhere/a.RIF\" 0 0 0 0 1 0\nplace2 0 1 1 0\nplace3 0 1 0 0");
}

TEST_F(Transforms, PlaceWhatAFileShows)
{
    const FileSpec file = path_to_spec(user_data_folder() + "Layered.RIF");
    float_part();
    run("Negative");
    ASSERT_TRUE(save_document_to(*current_picture, file));
    new_colored_document(300, 260);
    ASSERT_TRUE(play("place \"" + file_path(file) + "\" 0 0 0 0 1 0\nplace2 0 1 1 0\nplace3 0 1 0 0"));
    EXPECT_EQ(stored(floater(), 10, 40), color_at(10, 40));
    EXPECT_EQ(stored(floater(), 30, 40), color_at(30, 40) ^ 0xFFFFFF);      // the floater's
    EXPECT_EQ(stored(floater(), 299, 259), color_at(299, 259));
}

TEST_F(Transforms, PlaceWetPaintWithTheFringeOfItsFile)
{
    const FileSpec file = path_to_spec(user_data_folder() + "Wet.RIF");
    new_document(120, 60);
    ASSERT_TRUE(play("variant \"Canvora Brushes\" \"Water Colors\" \"Broad Wash\"\nwet_fringe_slider 0.9\n"
                     "stroke_start\npnt x 30 y 30 time 0 prs 1\npnt x 90 y 30 time 9 prs 1\nstroke_end"));
    const std::vector<uint32_t> seen = pixels();
    ASSERT_TRUE(save_document_to(*current_picture, file));
    ASSERT_TRUE(play("wet_fringe_slider 0"));
    EXPECT_FALSE(pixels() == seen);
    new_document(120, 60);
    ASSERT_TRUE(play("place \"" + file_path(file) + "\" 0 0 0 0 1 0\nplace2 0 1 1 0\nplace3 0 1 0 0"));
    EXPECT_TRUE(pixels() == seen);
}

TEST_F(Transforms, RenderFromThePyramidLevelOfTheirScale)
{
    const FileSpec file = write_pyramid();
    ASSERT_TRUE(play("place \"" + file_path(file) + "\" 0 0 0 0 0.1 0\nplace2 0 0.1 10 0\nplace3 0 10 0 0"));
    EXPECT_EQ(stored(floater(), 2, 2), 0xFF2000u);
    EXPECT_FALSE(floater().pending.source->levels[1].picture);      // the last level is only ever passed

    // 300 per inch in the file. At 150, the sharpest choice lies halfway between the two levels.
    type_into_dialog({{3, "150"}});
    ASSERT_EQ(open_document_file(file), Opening::opened);
    EXPECT_EQ(whole_picture(*current_picture), (Rect{0, 0, 40, 50}));
    EXPECT_EQ(stored(*current_picture, 9, 9), 0xFFFF4000u);
}

TEST_F(Transforms, OfAPyramidInAGroupNeedNoOtherFileAndOpenWithTheirHandles)
{
    const FileSpec pyramid = write_pyramid(), file = path_to_spec(user_data_folder() + "Grouped.RIF");
    ASSERT_TRUE(play("place \"" + file_path(pyramid) + "\" 0 0 0 0 0.1 0\nplace2 0 0.1 10 0\nplace3 0 10 0 0"));
    run("Group Floaters");
    ASSERT_TRUE(select_floater_by_path("/0/0"));
    ASSERT_TRUE(save_document_to(*current_picture, file));
    ASSERT_TRUE(close_document());
    write_pyramid(9, 0);
    ASSERT_EQ(open_document_file(file), Opening::opened);
    EXPECT_EQ(find_selected_objects().first, &floater());
    ASSERT_TRUE(play(set_transform(1, 0, 0, 1, 0, 0)));
    EXPECT_EQ(stored(floater(), 99, 79), 0xFF2000u);
}

TEST_F(Transforms, RefuseDamagedPyramids)
{
    const struct { const char* what; size_t byte; uint8_t value; } cases[] = {
        {"no levels", 9, 0}, {"too many levels", 9, 11}, {"short stride", 14, 1}, {"negative height", 16, 0x80},
        {"wrong grid", 21, 2}, {"beyond the end", 39, 3},
    };
    for (const auto& c : cases) {
        EXPECT_FALSE(open_pyramid_file(write_pyramid(c.byte, c.value))) << c.what;
        EXPECT_EQ(take_messages().size(), 1u) << c.what;
    }
}

TEST_F(Transforms, SetHowShapesAreDuplicated)
{
    ASSERT_TRUE(play("set_duplicate_transform h_offset 5 v_offset 0 h_scale 2 v_scale 2 slant 0 angle 90"));
    const FixedPoint point = transform_point(duplicate_transform, {10 * fixed_one, 0});
    EXPECT_NEAR(point.x, 5 * fixed_one, 32);
    EXPECT_NEAR(point.y, -20 * fixed_one, 32);
}

}  // namespace

TEST_F(Transforms, AFrameIsStraightHoweverTheViewIsTurned)
{
    new_colored_document(300, 300);         // all of it stays in sight
    float_part();
    select_tool(floater_adjuster_tool);
    Picture& document = *current_picture;
    const ViewMatrix turns[] = {{fixed_one, 0, 0, fixed_one}, {0, fixed_one, -fixed_one, 0}, {-fixed_one, 0, 0, -fixed_one},
                                {0, -fixed_one, fixed_one, 0}};
    for (const ViewMatrix& turn : turns) {
        document.view.rotated = true;
        document.view.rotation = turn;
        refresh_view_transform(document);
        invalidate_picture_rect(document, whole_picture(document));
        handle_events();
        const Point a = picture_to_window_point(document.view, {30, 20}), b = picture_to_window_point(document.view, {160, 170});
        const int top = std::min(a.v, b.v), bottom = std::max(a.v, b.v), left = std::min(a.h, b.h), right = std::max(a.h, b.h);
        int strange = 0;
        const auto look = [&](int v, int h) {
            const uint32_t color = Desktop::pixel(document.window->origin.h + h, document.window->origin.v + v) & 0xFFFFFF;
            strange += color != 0 && color != 0xFFB400;
        };
        for (int h = left; h < right; ++h) {
            look(top - 1, h);
            look(bottom, h);
        }
        for (int v = top; v < bottom; ++v) {
            look(v, left - 1);
            look(v, right);
        }
        EXPECT_EQ(strange, 0);
    }
}
