/*
 * Checks cloning from the points that a user sets through to the painted pixels. A clone type and
 * its pairs of points map a place in the painted picture back to one in the source; the tests
 * check that mapping alone, then rows read through it, then whole strokes with floaters, shapes,
 * recordings and undo. The source, the type and the points are global state, so loops over several
 * cases set them again in each round. A Point has its row first, while mapped, pixel and at take
 * the column first. The last test stands apart and holds the span functions against written-out
 * formulas.
 */
#include "brush/cloning/clone_mapping.h"

#include "brush/cloning/clone_rows.h"
#include "brush/dabs/captured_dab.h"
#include "brush/dabs/dab.h"
#include "brush/looks/look_sample.h"
#include "brush/spans/span_set.h"
#include "picture/view/canvas_overlays.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"

#include "brush/brush_in_hand.h"
#include "picture/feature_hooks.h"
#include "shell/documents/documents.h"
#include "shell/tools/clone_source.h"
#include "shell/tools/tools.h"

#include <random>

using namespace canvora;
using Cloning = BrushInHand;

// Source and destination points pair up by their place in the two lists. The type is chosen before
// any point is added.
static void give_points(int type, std::vector<Point> source, std::vector<Point> destination)
{
    use_clone_type(type);
    for (const Point point : source)
        add_clone_source_point(point);
    for (const Point point : destination)
        add_clone_dest_point(point);
}

// Goes from the painted picture to the source: the result is the place whose pixel would be
// painted at (x, y).
static std::pair<int, int> mapped(int x, int y)
{
    const DabPlace place = map_clone_point({y, x});
    return {place.column, place.row};
}

TEST_F(Cloning, TwoPointsTurnScaleOrMirror)
{
    // The source points lie 50 apart down column 7, the destinations 100 apart along row 3. Ten
    // pixels along the destination line, at (21, 3), are thus 5 in the source when scaled: turned
    // as well, that is 5 down from (7, 9), or (7, 14); scaled only, 5 to the right, or (12, 9).
    // Turning without scaling keeps all 10 and gives (7, 19). The mirror differs from the turn
    // only across the line, 17 against -3.
    const struct { int type; std::pair<int, int> along, across; } cases[] = {
        {clone_turn_and_scale, {7, 14}, {2, 9}}, {clone_scale, {12, 9}, {7, 14}},
        {clone_turn, {7, 19}, {-3, 9}},          {clone_mirror, {7, 19}, {17, 9}},
    };
    for (const auto& c : cases) {
        give_points(c.type, {{9, 7}, {59, 7}}, {{3, 11}, {3, 111}});
        EXPECT_EQ(mapped(21, 3), c.along) << c.type;
        EXPECT_EQ(mapped(11, 13), c.across) << c.type;
    }
    // Two destinations in one place give no direction and no length to divide by; the mapping is
    // then the identity.
    give_points(clone_turn, {{9, 7}, {59, 7}}, {{3, 11}, {3, 11}});
    EXPECT_EQ(mapped(10, 20), std::pair(10, 20)) << "points that coincide";
    // A distance of 1 stands for 30000 in the source, so 5 would become 150000. Results stop at
    // the ends of the 16-bit range instead of wrapping round.
    give_points(clone_scale, {{0, 0}, {0, 30000}}, {{0, 0}, {0, 1}});
    EXPECT_EQ(mapped(5, -5), std::pair(32767, -32768));
}

TEST_F(Cloning, FourPointsTakeCornerToCornerAndTile)
{
    new_source(200, 150);
    // Columns 20 to 120 and rows 10 to 90 of the source, which makes the tile 100 wide and 80
    // high.
    const std::vector<Point> corners = {{10, 20}, {10, 120}, {90, 120}, {90, 20}};
    const std::vector<Point> quads[] = {
        {{50, 80}, {50, 120}, {100, 190}, {100, 10}},
        {{0, 100}, {70, 100}, {90, 20}, {0, 40}},       // on its side
        {{100, 10}, {100, 190}, {50, 120}, {50, 80}},   // the other way round
    };
    for (const int type : {clone_bend, clone_perspective}) {
        // Going through clone_normal drops the points of the round before, so that the identity
        // can be checked.
        use_clone_type(clone_normal);
        use_clone_type(type);
        for (int x = 0; x < 199; x += 7)
            ASSERT_EQ(mapped(x, x / 2), std::pair(x, x / 2)) << "a type begins as the identity";
        for (const auto& quad : quads) {
            give_points(type, corners, quad);
            // A destination corner must lead back to the source corner of the same index, whatever
            // the shape or direction of the quad. Only the column is compared.
            for (size_t i = 0; i < 4; ++i)
                EXPECT_EQ(map_clone_point({quad[i].v, quad[i].h}).column, corners[i].h) << type << ' ' << i;
        }
        // The destination is half the size of the source rectangle, so distances double: column 20
        // - 90 = -70 and row 10 + 100 = 110, both outside the rectangle.
        give_points(type, corners, {{0, 0}, {0, 50}, {40, 50}, {40, 0}});
        EXPECT_EQ(mapped(-45, 50), std::pair(-70, 110));
        // Tiling brings the same place back into the rectangle: -70 is 90 left of column 20 and
        // moves right by 100 to 30, and 110 moves up by 80 to 30.
        current_brush.method.clone_options = clone_four_point_tiling;
        EXPECT_EQ(mapped(-45, 50), std::pair(30, 30));
        // The option would otherwise still be on when the next type is checked without tiling.
        current_brush.method.clone_options = 0;
    }
}

TEST_F(Cloning, RowsRepeatAsSinglePixelsDo)
{
    Picture& source = new_source(30, 100);
    // A row of 100 from column -1 crosses the 30-pixel-wide source more than three times, so it
    // meets several seams. The rows -5 and 150 do the same for the height.
    Pixels row(100);
    for (const TilingMode mode : {TilingMode::plain, TilingMode::shifted_rows, TilingMode::shifted_columns}) {
        source.tiling = {true, mode, 10};
        for (const int y : {-5, 50, 150}) {
            read_clone_source_row(y, -1, row);
            for (int i = 0; i < 100; ++i)
                ASSERT_EQ(row[size_t(i)], get_picture_pixel(source, i - 1, y));
        }
    }
    // Row 150 is row 50 of the second tile down, which is shifted by 10, so column 12 shows column
    // 2.
    source.tiling.mode = TilingMode::shifted_rows;
    EXPECT_EQ(get_picture_pixel(source, 12, 150) & 0xFFFFFF, at(2, 50));

    // Without tiling the three readers differ outside the source: the first gives white with a
    // clear top byte, the second gives 0, and the composite reader leaves the buffer as it was.
    // The 7s show the last: index 0 is column -1 and index 31 is column 30, just past the right
    // edge.
    source.tiling.on = false;
    read_clone_source_row(3, -1, row);
    EXPECT_EQ(row[0], 0xFFFFFFu) << "the paper";
    read_clone_source_pixels(3, -1, row);
    EXPECT_EQ(row[0], 0u);
    row.assign(100, 7);
    read_clone_source_composite_row(3, -1, row);
    EXPECT_EQ((Pixels{row[0], row[1], row[31]}), (Pixels{7, 0xFF000300, 7}));
}

TEST_F(Cloning, TurnedRowsAreBlendedFromFourPixels)
{
    Picture& source = new_source(250, 250);
    std::mt19937 random(1);
    // Noise makes neighbors differ strongly, so a blend of the wrong four pixels or with wrong
    // weights shows up.
    fill(source, [&](int, int) { return uint32_t(random()); });
    give_points(clone_perspective, {{0, 0}, {20, 249}, {249, 200}, {230, 10}}, {{30, 40}, {10, 150}, {170, 190}, {140, 20}});
    Pixels row(300);
    for (int y = 0; y < 200; y += 3) {
        read_clone_source_row(y, -50, row);
        for (int i = 0; i < 300; ++i) {
            // The mapping is taken at pixel centers: index i is column i - 50, whose center is at
            // i - 49.5.
            const PlanePoint p = map_in_perspective(clone_state, {i - 49.5, y + 0.5}, false);
            const bool inside = p.x >= 0 && p.y >= 0 && p.x < 250 && p.y < 250;
            // Positions are rounded to 16 fraction bits before blending, and the results must
            // match exactly. Outside the source the row is white with its top byte set, unlike the
            // unturned row above.
            const uint32_t expected =
                inside ? blend_four_pixels(get_bilinear_neighbours(source, false, Fixed(p.x * 65536 + 0.5),
                                                                   Fixed(p.y * 65536 + 0.5)))
                       : 0xFFFFFFFF;
            ASSERT_EQ(row[size_t(i)], expected) << i << ' ' << y;
        }
    }
}

TEST_F(Cloning, WholeDabsAreSampledAsTheirRowsAre)
{
    std::mt19937 random(1);
    fill(new_source(250, 250), [&](int, int) { return uint32_t(random()); });
    new_document(200, 200);
    // The square compared below reaches 10 pixels each way, so its corners are about 14 from the
    // center, well inside the radius of 20.
    use_brush(clone_flat_method, 20);
    for (const int type : {clone_turn_and_scale, clone_bend, clone_perspective}) {
        use_clone_type(clone_normal);
        give_points(type, {{0, 0}, {20, 249}, {249, 200}, {230, 10}}, {{30, 40}, {10, 150}, {170, 190}, {140, 20}});
        for (const int x : {20, 100}) {         // at the edge of the source, and across its tiles
            ASSERT_TRUE(play(line(x, 80, x, 80)));
            Pixels row(21);
            for (int y = 70; y <= 90; ++y) {
                read_clone_source_row(y, x - 10, row);
                // Only blue is compared, and it may be off by 1, so dabs and rows need not round
                // alike.
                for (int i = 0; i < 21; ++i)
                    ASSERT_NEAR(pixel(x - 10 + i, y) & 255, row[size_t(i)] & 255, 1) << type << ' ' << x;
            }
            run("Undo");
        }
    }
}

TEST_F(Cloning, PointsThatWereSetBeforeARecordingAreReplayed)
{
    // One setup leaves the source point waiting for a stroke, one has a complete pair, and one
    // moves points of another type. All three must end up in the recording.
    const char* const setups[] = {
        "clone_src_add X 90 Y 80",      // waits for the stroke
        "clone_src_add X 90 Y 80\nclone_dest_add X 10 Y 15",
        "clone_type 8\nclone_move is_source 1 index 2 dx -40 dy -9\nclone_move is_source 0 index 0 dx 30 dy 5",
    };
    for (const char* setup : setups) {
        Picture& source = new_source(200, 200);
        ASSERT_TRUE(play("variant \"Canvora Brushes\" \"Cloners\" \"Straight Cloner\"\n" + std::string(setup)));
        new_document(200, 200);
        const auto recording = create_memory_recording();
        recording->active = true;
        // Writes the state of the brush ahead of the stroke. The points were set before recording
        // began, so a replay can know them only from here.
        brush_hooks.put_state(*recording);
        drag({{40, 50}, {60, 70}, {90, 75}});
        recording->active = false;
        const Pixels live = pixels();
        // Makes sure that the setup moved the source at all; a plain copy in place would replay
        // correctly even with the points lost.
        EXPECT_NE(pixel(40, 50), at(40, 50));
        new_document(200, 200);
        // The test names the source itself before the replay, on a fresh document.
        set_clone_source_image(&source);
        ASSERT_TRUE(play_tokens(recording->tokens));
        EXPECT_TRUE(pixels() == live) << setup;
    }
}

TEST_F(Cloning, AFloaterTakesWhatLiesAtItsPlaceInThePicture)
{
    Picture& source = new_source(200, 200);
    // x and y are the place in the source expected at (115, 80) of the document. For the turn,
    // both point pairs run the same way and differ by 20 columns and 10 rows, so it is (95, 70).
    const struct { const char* what; void (*set_up)(); int x, y; } cases[] = {
        {"cloner", [] { use_brush(clone_flat_method, 8); }, 115, 80},
        {"from another place", [] {
             use_brush(clone_flat_method, 8);
             add_clone_source_point({50, 60});
         }, 60, 50},
        {"shifted, turned by nothing", [] {
             use_brush(clone_flat_method, 8);
             give_points(clone_turn, {{10, 10}, {10, 60}}, {{20, 30}, {20, 80}});
         }, 95, 70},
        {"clone color", [] { use_brush(cover_flat_method, 1).use_clone_color = true; }, 115, 80},
    };
    // The floater's corner is at (64, 34), so the document's (115, 80) is its own pixel (51, 46).
    // If the source were read by floater coordinates, the color would be at(51, 46). The top byte
    // is masked off.
    const auto floater_color = [] {
        return get_picture_pixel(*image_of(current_picture->current_cruiser), 115 - 64, 80 - 34) & 0xFFFFFF;
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        new_document(200, 200);
        clone_source_picture = &source;
        use_clone_type(clone_normal);
        ASSERT_TRUE(play("create_floater x 64 y 34 width 100 height 100"));
        select_tool(brush_tool);
        c.set_up();
        drag({{115, 80}, {116, 80}});
        EXPECT_EQ(floater_color(), at(c.x, c.y));
    }
    new_document(200, 200);
    clone_source_picture = &source;
    use_clone_type(clone_normal);
    ASSERT_TRUE(play("create_floater x 64 y 34 width 100 height 100\nfill_3 with 2"));
    EXPECT_EQ(floater_color(), at(115, 80)) << "Fill";
}

TEST_F(Cloning, ATransformedFloaterLendsItsFinalPixels)
{
    Picture& source = new_source(200, 200);
    Picture& document = new_document(200, 200);
    switch_to_document(source);
    ASSERT_TRUE(play("rectangle_selection top 40 left 40 bottom 160 right 160"));
    run("Float");
    ASSERT_TRUE(play("free_transform"));
    for (const char* place : {"90 20", "94 25"}) {       // the second time, another rendering is at hand
        ASSERT_TRUE(play("set_transform 0 0 0 0 0.8 -0.6\nsettransform2 0.6 0.8 0.8 0.6\nsettransform3 -0.6 0.8 " +
                         std::string(place)));
        // The preview has to be read before the commit. The commit is there only to learn the
        // final pixels, and the undo brings the transform back.
        const Pixels preview = pixels();
        run("Commit Transform");
        const Pixels smooth = pixels();
        run("Undo");
        // If the two were equal, the checks below could not tell which of them was cloned.
        ASSERT_FALSE(preview == smooth);

        switch_to_document(document);
        clone_source_picture = &source;
        use_clone_type(clone_normal);
        use_brush(clone_flat_method, 50);
        ASSERT_TRUE(play(line(90, 100, 110, 100)));
        for (int y = 60; y < 140; ++y)
            for (int x = 90; x < 110; ++x)
                ASSERT_EQ(pixel(x, y), smooth[size_t(y * 200 + x)]) << x << ' ' << y;
        use_brush(cover_flat_method, 1).use_clone_color = true;
        // Two strokes with clone color: the second must take its color at its own place, not keep
        // that of the first.
        ASSERT_TRUE(play(line(10, 100, 10, 100) + line(100, 100, 100, 100)));
        EXPECT_EQ(pixel(100, 100), smooth[100 * 200 + 100]);
        // Turned and bent by nothing, where the dab reaches over the edge of the source.
        for (const int type : {clone_turn, clone_perspective}) {
            const std::vector<Point> points = {{0, 0}, {0, 200}, {200, 200}, {200, 0}};
            // Source and destination points are the same, which maps every place to itself, but by
            // way of the turning and bending code. A turn uses two points, perspective four.
            const std::vector<Point> used(points.begin(), points.begin() + (type == clone_turn ? 2 : 4));
            new_document(200, 200);
            clone_source_picture = &source;
            give_points(type, used, used);
            use_brush(clone_flat_method, 30).clone_options = type == clone_perspective ? clone_four_point_tiling : 0;
            // A radius of 30 at column 185 reaches to 215, beyond the 200 columns of the source.
            ASSERT_TRUE(play(line(185, 100, 186, 100)));
            for (int x = 165; x < 199; ++x)
                ASSERT_EQ(pixel(x, 100), smooth[size_t(100 * 200 + x)]) << type << ' ' << x;
        }
        switch_to_document(source);
        EXPECT_TRUE(pixels() == preview) << "it is still being transformed";
    }
}

// Then the other top byte means clear.
TEST_F(Cloning, ATransformedFloaterMayHaveItsMaskInvertedBetweenStrokes)
{
    Picture& source = new_source(200, 200);
    ASSERT_TRUE(play("create_floater x 60 y 60 width 80 height 80\nfill_3 with 0\nfree_transform\n"
                     "set_transform 0 0 0 0 0.8 -0.6\nsettransform2 0.6 0.8 0.8 0.6\nsettransform3 -0.6 0.8 90 40"));
    Picture& document = new_document(200, 200);
    clone_source_picture = &source;
    use_clone_type(clone_normal);
    use_brush(clone_flat_method, 50);
    // This stroke clones the floater with its first masking. The one after the change must not
    // paint from anything left over from it.
    ASSERT_TRUE(play(line(90, 100, 110, 100)));
    switch_to_document(source);
    ASSERT_TRUE(play("floating_item_masking 2"));
    // Committed for the expected pixels only, then undone, so that the second stroke again meets a
    // floater in mid-transform.
    run("Commit Transform");
    const Pixels committed = pixels();
    run("Undo");
    switch_to_document(document);
    ASSERT_TRUE(play(line(60, 60, 140, 60)));
    for (int x = 60; x < 140; ++x)
        ASSERT_EQ(pixel(x, 60), committed[size_t(60 * 200 + x)]) << x;
}

TEST_F(Cloning, ShapesAreCopiedAsTheyAreSeen)
{
    Picture& source = new_source(200, 200);
    ASSERT_TRUE(play("rectangle_selection top 40 left 40 bottom 160 right 160"));
    run("Convert Selection to Shape");
    const uint32_t color = pixel(100, 100);
    // The shape has to differ from the pixels beneath it, or the clone could not show which was
    // copied.
    ASSERT_NE(color, at(100, 100));
    run("Select All");
    use_brush(cover_flat_method, 4);
    run("Capture Brush");
    // Everything was selected, so the captured dab is 200 wide and this is the pixel at (100,
    // 100), inside the shape.
    EXPECT_GT(captured_dab.data.at(100 * 200 + 100), 250) << "a tip may be drawn as a shape";

    const std::vector<Point> corners = {{10, 10}, {10, 180}, {180, 180}, {180, 10}};
    for (const int type : {clone_normal, clone_turn, clone_bend, clone_perspective}) {
        new_document(200, 200);
        clone_source_picture = &source;
        use_clone_type(clone_normal);
        if (type != clone_normal) {     // turned and bent by nothing
            const std::vector<Point> points(corners.begin(), corners.begin() + (type == clone_turn ? 2 : 4));
            give_points(type, points, points);
        }
        use_brush(clone_flat_method, 20);
        // The stroke crosses the left edge of the shape at column 40: column 50 must show the
        // shape and column 35 the picture beside it.
        ASSERT_TRUE(play(line(40, 100, 45, 100)));
        EXPECT_EQ(pixel(50, 100), color) << type;
        EXPECT_EQ(pixel(35, 100), at(35, 100)) << type;
    }
}

// Also where the stroke has painted since.
TEST_F(Cloning, AFloaterTakesItsTurnedPictureAsItWasBeforeTheStroke)
{
    Picture& document = new_source(500, 400);
    switch_to_document(document);
    // The copy is made before anything is floated. It looks the same as the document but is not
    // painted on, so it can serve as the reference.
    run("Clone");
    Picture& flat = *current_picture;
    switch_to_document(document);
    ASSERT_TRUE(play("rectangle_selection top 40 left 50 bottom 340 right 450"));
    run("Float");
    Pixels painted[2];
    for (const bool from_itself : {true, false}) {
        clone_source_picture = from_itself ? &document : &flat;
        use_clone_type(clone_normal);
        // A turn of about 6 degrees whose source lies some 200 columns to the left. The stroke
        // runs from column 80 to 430, so its later dabs read where its earlier ones have painted.
        give_points(clone_turn, {{100, 100}, {200, 100}}, {{100, 300}, {199, 310}});
        use_brush(clone_flat_method, 30);
        ASSERT_TRUE(play(line(80, 180, 430, 200, 20)));
        // The comparison covers every third row and column of the composite, which includes the
        // floater. Index 1 is the run that clones from the document itself.
        for (int y = 0; y < 400; y += 3)
            for (int x = 0; x < 500; x += 3)
                painted[from_itself].push_back(get_composite_pixel(document, x, y));
        // Two strokes that painted nothing would also be equal.
        EXPECT_NE(get_composite_pixel(document, 400, 198) & 0xFFFFFF, at(400, 198)) << "it is painted";
        // The second run must start from the same picture as the first.
        run("Undo");
    }
    EXPECT_TRUE(painted[0] == painted[1]);
}

TEST_F(Cloning, AClickInTheSourceWaitsForTheNextStroke)
{
    new_source(200, 200);
    use_brush(clone_flat_method, 8);
    const Pixels before = pixels();
    tracing_paper_on = true;
    take_recorded();
    // Sets only the source point, at (50, 60). Its partner is the start of the next stroke.
    click({50, 60}, host::shift);
    EXPECT_FALSE(tracing_paper_on);
    EXPECT_NE(take_recorded().find("clone_type 1\n"), std::string::npos);
    look_sample.points = {{fixed_one, fixed_one}};
    // Painting the sample runs brush code too, but must leave the waiting point for the real
    // stroke.
    paint_look_sample();                // is not that stroke
    // Starting at (53, 62) fixes the distance at 3 columns and 2 rows. The second stroke keeps it:
    // row 121 shows row 119, three columns to the left.
    ASSERT_TRUE(play(line(53, 62, 53, 62)));        // source and target overlap, across no tile edge
    ASSERT_TRUE(play(line(120, 120, 120, 120)));
    for (int x = 115; x < 126; ++x)
        EXPECT_EQ(pixel(x, 121), at(x - 3, 119));
    // One undo per stroke; the sample has added none of its own.
    run("Undo");
    run("Undo");
    EXPECT_TRUE(pixels() == before);
}

TEST_F(Cloning, PointsAreDraggedWithinTenPixels)
{
    new_source(200, 200);
    ASSERT_TRUE(play("clone_type 8"));
    take_recorded();
    // The press at (6, 8) is exactly 10 from the source point at (0, 0), so it still takes hold.
    // The point goes to where the pointer ends, (30, 40), not by the 24 and 32 that the pointer
    // moved.
    drag({{6, 8}, {20, 20}, {30, 40}}, host::shift);
    EXPECT_EQ(take_recorded(), "clone_move is_source 1 index 0 dx 30.000000 dy 40.000000\n");
    EXPECT_EQ(mapped(0, 0), std::pair(30, 40));
    // 11 pixels away from the point at (0, 0) is too far to take hold of it, so the click adds a
    // destination point. Of the four that the type needs, three are then pending.
    click({11, 0}, host::shift | host::control);
    EXPECT_EQ(take_recorded(), "clone_dest_add X 11 Y 0\n");
    EXPECT_EQ(clone_state.destination_pending, 3);

    const auto script = create_memory_recording();
    // Indexes run from 0 to 3. Playback must refuse 4 with one message and not move a point beyond
    // the last.
    put_command(*script, "clone_move", {1, 4, 0.0, 0.0});
    EXPECT_FALSE(play_now(open_memory_session(script->tokens), SessionKind::script));
    EXPECT_EQ(take_messages().size(), 1u);
}

TEST_F(Cloning, AStrayingSourceReplaysAndComesBack)
{
    new_source(200, 200);
    use_brush(clone_flat_method, 5).clone_location_randomness = 30;
    Pixels painted[2];
    for (Pixels& result : painted) {
        new_document(200, 200);
        // The same seed before each stroke must give the same straying, and so the same pixels.
        ASSERT_TRUE(play("start_random 5\n" + line(40, 100, 160, 100, 12)));
        result = pixels();
    }
    EXPECT_TRUE(painted[0] == painted[1]);
    // Shows that the source did stray; equal results alone would also come from a setting with no
    // effect.
    EXPECT_NE(pixel(100, 100), at(100, 100));
    ASSERT_TRUE(play("clone_jitter_amount_slider 0\n" + line(100, 100, 100, 100)));
    EXPECT_EQ(pixel(100, 100), at(100, 100));
}

TEST_F(Cloning, TheSourcesSelectionIsCopiedAndUndone)
{
    // Columns 0 to 49 have a top byte of 0 and count as selected; from column 50 on it is 255, and
    // nothing is copied.
    fill(new_source(100, 100), [](int x, int y) { return (x < 50 ? 0 : 0xFF000000) | at(x, y); });
    Picture& document = new_document(100, 100);
    use_brush(clone_flat_method, 8).clone_options = clone_obeys_selection | clone_copies_selection;
    ASSERT_TRUE(play(line(50, 50, 50, 50)));
    EXPECT_EQ(get_picture_pixel(document, 49, 50), at(49, 50));
    EXPECT_EQ(get_picture_pixel(document, 50, 50), 0xFFFFFFFF);
    // The document had no selection. The stroke gives it one, which a single undo takes away
    // together with the paint.
    EXPECT_TRUE(document.selection.pixel_selection);
    run("Undo");
    EXPECT_EQ(get_picture_pixel(document, 49, 50), 0xFFFFFFFF);
    EXPECT_FALSE(document.selection.pixel_selection);
}

TEST(CloneSpans, FollowTheirFormulasWithEveryOption)
{
    std::mt19937 random(1);
    fast_blending = false;
    for (int round = 0; round < 960; ++round) {
        // The three counters turn at different rates, giving 4 * 3 * 4 = 48 combinations. In 960
        // rounds each comes up 20 times: 10 with the plain spans and 10 with the set in use.
        const int kind = round % 4, mode = round / 4 % 3 + 1, options = round / 12 % 4;
        std::array<uint32_t, 64> pixels, source;
        std::array<uint8_t, 64> coverage, grain;
        for (size_t i = 0; i < 64; ++i) {
            pixels[i] = uint32_t(random()), source[i] = uint32_t(random());
            coverage[i] = uint8_t(random()), grain[i] = uint8_t(random());
        }
        DabPaintParams params;
        // The modulus of 65537 lets the full value 65536 occur.
        params.opacity = scaled_level(Fixed(random() % 65537));
        params.grain = scaled_level(Fixed(random() % 30000));
        params.clone_options = uint8_t(options);
        const ScaledLevel &o = params.opacity, &g = params.grain;
        auto expected = pixels;
        // Only 37 of the 64 pixels are handed over. The other 27 stay as they were in the expected
        // array too, so a write past the end is caught, as is a wrong remainder in code that works
        // in groups.
        for (size_t i = 0; i < 37; ++i) {
            // t is how far the selection lets paint through: the top byte in mode 2, its inverse
            // in mode 3. Mode 1 takes the branches that leave t out.
            const int64_t c = coverage[i], top = pixels[i] >> 24, t = mode == 2 ? top : 255 - top, s = source[i] >> 24;
            const int64_t f = 255 - ((255 - grain[i]) * g.level >> 16),
                          d = ((mode == 1 ? c * g.fraction : t * g.x257 * c) >> 16) - grain[i] / 8;
            // Weights are in 1/32768, in the order soft, soaked, flat, grainy. The flat one uses
            // no coverage, and the grainy one rises eight times as fast as d until it is capped at
            // 255.
            const int64_t weights[] = {mode == 1 ? (c * o.x16447 + 64) >> 7 : (c * o.x516 * t + 512) >> 10,
                                       mode == 1 ? (c * o.x516 * f + 512) >> 10 : c * o.x257 * f * t >> 17,
                                       mode == 1 ? o.fraction >> 1 : (o.x16447 * t + 64) >> 7,
                                       std::min<int64_t>(8 * d, 255) * o.x257 >> 1};
            // These pixels keep even their top byte. A flat dab takes the source's selection as
            // yes or no, with the limit at 128, where the other kinds fade with it: a top byte of
            // 51 leaves 204/255 of the weight.
            if ((kind == 3 && d <= 0) || (kind == 2 && options & 1 && s >= 128))
                continue;
            const int64_t w = options & 1 && kind != 2 ? (255 - s) * weights[kind] / 255 : weights[kind];
            // With option 2 the lower top byte wins: 200 in the picture and 60 in the source give
            // 60.
            expected[i] = uint32_t(options & 2 ? std::min(top, s) : top) << 24;
            for (int shift = 0; shift < 24; shift += 8) {
                const int from = pixels[i] >> shift & 255, to = source[i] >> shift & 255;
                // Adding 0x4000 before the shift rounds to nearest. With a weight of 16384, going
                // from 100 to 200 gives 150.
                expected[i] |= uint32_t(from + ((w * (to - from) + 0x4000) >> 15)) << shift;
            }
        }
        const SpanSet& set = round < 480 ? plain_spans : *span_set;
        // The order of the functions must match the order of the weights, since kind picks from
        // both.
        std::array{set.clone_soft, set.clone_soaked, set.clone_flat, set.clone_grainy}[size_t(kind)](
            {.pixels = pixels.data(), .count = 37, .selection_mode = SelectionMode(mode), .coverage = coverage.data(),
             .grain = grain.data(), .source = source.data()}, params);
        ASSERT_EQ(pixels, expected) << kind << ' ' << mode << ' ' << options;
    }
}
