#include "floaters/geometry/distortion.h"
#include "floaters/geometry/planes.h"
#include "floaters/geometry/shearing.h"
#include "picture/compositing/sampling.h"
#include "picture/pixels/color_math.h"
#include "shapes/paths/shape_changes.h"

#include "floaters/floated_picture.h"
#include "picture/small_pool.h"

#include <random>

using namespace canvora;
using Geometry = FloatedPicture;
using BlockSampling = SmallPool;

// Points that lie far apart make the sampler split its block.
TEST_F(BlockSampling, AgreesWithTheSamplerOfSinglePixels)
{
    start_pool(8);
    fast_blending = false;
    std::mt19937 random(5);
    const Owned<Picture> picture = new_picture(400, 500);
    std::vector<uint32_t> row(500);
    for (int y = 0; y < 400; ++y) {
        std::ranges::generate(row, [&] { return random() | 0xFF000000; });      // alike: else opacity counts
        write_tiled_row(picture->image, y, 0, row);
    }
    for (const int spread : {30, 398}) {
        const auto block = std::make_unique<Block>();
        block->count = 700;
        for (size_t i = 0; i < 700; ++i) {
            block->x[i] = 100 * fixed_one + Fixed(random() % uint32_t(spread * fixed_one));
            block->y[i] = Fixed(random() % uint32_t(spread * fixed_one));
        }
        block->x[3] = -1;
        ASSERT_TRUE(sample_block(image_plane(*picture), {true, 0, 0, 500 * fixed_one, 400 * fixed_one, 7}, *block));
        for (size_t i = 0; i < 700; ++i)
            ASSERT_EQ(block->pixels[i], i == 3 ? 7 : sample_picture_bilinear_clamped(*picture, block->x[i], block->y[i])) << i;
    }
}

TEST(Shear, MovesARowAndFadesItsEnds)
{
    using Row = std::vector<uint32_t>;
    constexpr uint32_t fill = 0xFF000009;
    const struct { double offset; Row result; } cases[] = {
        {1, {fill, 10, 20, 40, fill}},
        {0.5, {0x8000000A, 15, 30, 0x80000028, fill}},
        {-2, {40, fill, fill, fill, fill}},
        {-7.5, Row(5, fill)},
        {9.5, Row(5, fill)},
    };
    for (const auto& c : cases) {
        Row result(5);
        shear_row(Row{10, 20, 40}, c.offset, result, fill);
        EXPECT_EQ(result, c.result) << c.offset;
    }
}

TEST_F(Geometry, FlipsTheImageASelectionAndAMask)
{
    expect_one_step([] { run("Flip Horizontal"); });
    EXPECT_EQ(stored(*current_picture, 299 - 7, 9), 0xFF000000 | color_at(7, 9));
    run("Flip Horizontal");
    ASSERT_TRUE(play("rectangle_selection top 30 left 20 bottom 160 right 170"));
    run("Flip Vertical");
    EXPECT_EQ(stored(floater(), 3, 129), floated_color(3, 0));
    expect_replay();

    decorate();
    expect_one_step([] { run("Flip Horizontal"); });
    expect_decoration_at(139, 5);
    current_picture->masks.current = &current_picture->masks.list.back();
    expect_one_step([] { run("Flip Vertical"); });
    EXPECT_EQ(byte_of(floater().masks.planes.front(), 139, 124), 0);
}

TEST_F(Geometry, RotatesCounterclockwiseAboutTheCenter)
{
    float_part();
    const struct { const char* angle; Rect bounds; Point first_pixel; } cases[] = {
        {"0", {30, 20, 161, 171}, {0, 0}},
        {"-180", {30, 20, 161, 171}, {129, 149}},
        {"90", {20, 29, 171, 160}, {149, 0}},
        {"270", {20, 29, 171, 160}, {0, 130}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.angle);
        expect_one_step([&] {
            type_into_dialog({{3, c.angle}});
            run("Rotate");
        });
        EXPECT_EQ(rect_width(floater().bounds), rect_width(c.bounds));
        EXPECT_NEAR(floater().bounds.left, c.bounds.left, 1);
        EXPECT_EQ(floater().bounds.top, c.bounds.top);
        EXPECT_EQ(stored(floater(), c.first_pixel.h, c.first_pixel.v), floated_color(0, 0));
        EXPECT_EQ(top_byte(floater(), floater().width - 1, floater().height - 1), 255);
        run("Undo");
    }
    ASSERT_TRUE(play("rotate 30"));
    expect_replay();
}

TEST_F(Geometry, RotatesMasksAndAnnotationsAndFollowsAnInvertedMask)
{
    float_part();
    decorate();
    floater().look.floater_mask_inverted = true;
    ASSERT_TRUE(play("rotate 180"));
    EXPECT_EQ(top_byte(floater(), 150, 130), 0);
    EXPECT_EQ(byte_of(floater().masks.planes.front(), 139, 124), 0);
    EXPECT_EQ(floater().annotations.at(0).source, (Point{124, 139}));
}

TEST_F(Geometry, RotatesTheWholePictureWithoutASelection)
{
    type_into_dialog({{3, "10"}});
    run("Rotate");
    EXPECT_GT(floater().width, 300);
    expect_replay();
}

TEST_F(Geometry, DistortsOntoFourCorners)
{
    const auto script = [](const char* option, const char* corners) {
        return std::string("distort top 20 left 10 bottom 150 right 160") + option + "\nquad1 " + corners +
               "\nquad2 p01X 0 p01Y 0 p12X 0 p12Y 0 p23X 0 p23Y 0 p30X 0 p30Y 0";
    };
    const char* trapezoid = "p0X 50 p0Y 20 p1X 110 p1Y 20 p2X 160 p2Y 150 p3X 0 p3Y 150";
    float_part();
    for (const char* option : {"", " oversampled"}) {
        expect_one_step([&] { EXPECT_TRUE(play(script(option, trapezoid))); });
        EXPECT_EQ(floater().bounds, (Rect{29, 9, 161, 171}));       // it follows the floater, which lies 10 further on
        EXPECT_EQ(top_byte(floater(), 5, 5), 255);
        // The middle of the source lies where the diagonals cross.
        const uint32_t middle = stored(floater(), 81, 36), expected = floated_color(75, 65);
        for (const int shift : {8, 16, 24})
            EXPECT_NEAR(middle >> shift & 255, expected >> shift & 255, 2);
        run("Undo");
    }
    run("Redo");
    expect_replay();
    expect_refusal(script("", "p0X 0 p0Y 0 p1X 100 p1Y 0 p2X 10 p2Y 10 p3X 0 p3Y 100"));
    expect_refusal(script("", "p0X 0 p0Y 0 p1X 40000 p1Y 0 p2X 100 p2Y 100 p3X 0 p3Y 100"));
}

TEST_F(Geometry, MovesShapesTogetherByTheirPoints)
{
    Picture& document = *current_picture;
    Shape& left = add_shape(document, nullptr, new_shape(document, ShapeType::rectangle, 0, {0, 0, 10, 10}));
    Shape& right = add_shape(document, nullptr, new_shape(document, ShapeType::rectangle, 0, {0, 20, 10, 40}));
    const struct { const char* script; int x, y; } cases[] = {      // where the middle of the left one lands
        {"flip_horizontal", 35, 5}, {"rotate 180", 30, 5}, {"resize_image scale 2", 10, 10},
    };
    const auto middle_of_left = [&] {
        const auto [min, max] = control_points_bounds(left);
        return Point{int16_t((min.y + max.y + fixed_one) >> 17), int16_t((min.x + max.x + fixed_one) >> 17)};
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        left.selected = right.selected = true;
        ASSERT_TRUE(play(c.script));
        EXPECT_EQ(middle_of_left(), (Point{int16_t(c.y), int16_t(c.x)}));
        run("Undo");
        EXPECT_EQ(middle_of_left(), (Point{5, 5}));
    }
}
