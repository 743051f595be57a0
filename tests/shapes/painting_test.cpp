#include "shapes/painting/shape_drawing.h"
#include "shapes/painting/stroke_outliner.h"
#include "shapes/paths/path_walk.h"
#include "shapes/paths/shape_stream.h"
#include "support/whole_program.h"

using namespace canvora;

namespace {

struct Corner { double x, y; };

Owned<Shape> polygon(const std::vector<Corner>& corners, uint32_t flags, double stroke_width = 0)
{
    Owned<Shape> shape = alloc_shape();
    shape->flags = flags;
    shape->stroke_width = Fixed(stroke_width * fixed_one);
    const auto at = [&](size_t i) {
        return FixedPoint{Fixed(corners[i % corners.size()].x * fixed_one), Fixed(corners[i % corners.size()].y * fixed_one)};
    };
    for (size_t i = 0; i < corners.size(); ++i)
        shape->points.push_back({cubic_segment, at(i), at(i), at(i + 1)});
    set_segment(shape->points.back(), !is_open(*shape));
    compute_shape_bounds(*shape);
    return shape;
}

// 0 to 255, of the shape's one part as a floater.
int alpha_at(const Shape& shape, int x, int y)
{
    Owned<Picture> fill, stroke;
    EXPECT_TRUE(render_shape_to_floaters(shape, 30, fill, stroke));
    const Picture& floater = fill ? *fill : *stroke;
    uint32_t pixel = 0;
    read_tiled_row(floater.image, y - floater.bounds.top, x - floater.bounds.left, {&pixel, 1});
    return 255 - int(pixel >> 24);
}

constexpr uint32_t open_stroke = uint32_t(shape_open) | shape_stroked;

}  // namespace

using Painting = WholeProgram;

TEST_F(Painting, SamplesFourByFourAlsoFarFromTheOrigin)
{
    for (const int o : {0, -20000, 30000}) {
        const Owned<Shape> shape = polygon({{o + 10.25, o + 10.0}, {o + 20.0, o + 10.0}, {o + 20.0, o + 150.5},
                                            {o + 10.25, o + 150.5}}, shape_filled);
        EXPECT_EQ(alpha_at(*shape, o + 10, o + 10), 12 * 16);
        EXPECT_EQ(alpha_at(*shape, o + 19, o + 10), 255);
        EXPECT_EQ(alpha_at(*shape, o + 20, o + 10), 0);
        EXPECT_EQ(alpha_at(*shape, o + 10, o + 150), 6 * 16);
    }
}

TEST_F(Painting, HolesFollowTheFillRule)
{
    const struct { bool reversed, even_odd; int alpha; } cases[] = {{false, false, 255}, {true, false, 0}, {false, true, 0}};
    for (const auto& c : cases) {
        const Owned<Shape> shape = polygon({{0, 0}, {30, 0}, {30, 30}, {0, 30}}, shape_filled);
        Owned<Shape> hole = polygon({{10, 10}, {20, 10}, {20, 20}, {10, 20}}, 0);
        if (c.reversed)
            reverse_shape_points(*hole);
        append_sub_path(*shape, std::move(hole));
        set_shape_flag(*shape, shape_even_odd, c.even_odd);
        EXPECT_EQ(alpha_at(*shape, 15, 15), c.alpha);
        EXPECT_EQ(alpha_at(*shape, 5, 15), 255);
    }
}

TEST_F(Painting, StrokesHaveTheirCapsAndJoins)
{
    // Along y = 20 from x = 20 to a corner at x = 60, then down; 20 wide. Round parts miss the outermost pixel.
    const struct { LineCap cap; LineJoin join; int beyond_end, end_corner, near_tip, tip; } cases[] = {
        {LineCap::butt, LineJoin::bevel, 0, 0, 0, 0},
        {LineCap::round, LineJoin::round, 255, 0, 255, 0},
        {LineCap::square, LineJoin::miter, 255, 255, 255, 255},
    };
    for (const auto& c : cases) {
        const Owned<Shape> shape = polygon({{20, 20}, {60, 20}, {60, 60}}, open_stroke, 20);
        shape->cap = c.cap;
        shape->join = c.join;
        compute_shape_bounds(*shape);
        EXPECT_EQ(alpha_at(*shape, 13, 20), c.beyond_end);
        EXPECT_EQ(alpha_at(*shape, 10, 10), c.end_corner);
        EXPECT_EQ(alpha_at(*shape, 65, 14), c.near_tip);
        EXPECT_EQ(alpha_at(*shape, 69, 10), c.tip);
        EXPECT_EQ(stroke_contains_point({13 * fixed_one, 20 * fixed_one}, *shape), c.beyond_end != 0);
    }
}

TEST_F(Painting, HairpinsHaveNoSpikesNoHolesAndNoLimit)
{
    std::vector<Corner> scribble;
    for (int i = 0; i < 200; ++i)
        scribble.push_back({20 + i * 0.5, i % 2 ? 40.0 : 20.0});
    const Owned<Shape> shape = polygon(scribble, open_stroke, 6);
    for (int x = 20; x < 120; x += 7) {
        EXPECT_EQ(alpha_at(*shape, x, 30), 255) << x;
        EXPECT_EQ(alpha_at(*shape, x, 18), 0) << x;
    }
    EXPECT_EQ(alpha_at(*polygon({{20, 20}, {60, 20}, {20, 20}}, open_stroke, 6), 58, 22), 255);
}

TEST_F(Painting, StreamKeepsShapesAndRefusesDamage)
{
    const Owned<Shape> shape = polygon({{0, 0}, {30, 0}, {30, 30}, {0, 30}}, shape_filled);
    const Shape* list[] = {shape.get()};
    EXPECT_EQ(pack_shape_list(list).size(), 314u);
    shape->note = "note";
    append_sub_path(*shape, polygon({{1, 1}, {2, 1}, {2, 2}}, 0));
    const std::vector<uint8_t> packed = pack_shape_list(list);
    const auto read = unpack_shape_list(packed);
    ASSERT_TRUE(read);
    list[0] = read->at(0).get();
    EXPECT_EQ(list[0]->points, shape->points);
    EXPECT_EQ(list[0]->note, "note");
    EXPECT_EQ(count_shape_levels(*list[0]), 2);

    // The count of shapes, header length, version, kind, point count and note length.
    for (const size_t offset : {0, 2, 4, 10, 88, 310}) {
        std::vector<uint8_t> damaged = packed;
        damaged[offset] = 0xFF;
        EXPECT_FALSE(unpack_shape_list(damaged)) << offset;
        EXPECT_EQ(take_messages().size(), 1u);
    }
}

TEST_F(Painting, OutlinesAreRoundAlongTightCurves)
{
    constexpr double radius = 6, handle = radius * 0.5523, half_width = 30;
    const auto at = [](double x, double y) { return FixedPoint{Fixed((50 + x) * fixed_one), Fixed((50 + y) * fixed_one)}; };
    Owned<Shape> circle = alloc_shape();
    circle->flags = shape_stroked;
    circle->stroke_width = Fixed(2 * half_width * fixed_one);
    circle->points = {{cubic_segment, at(radius, 0), at(radius, handle), at(handle, radius)},
                      {cubic_segment, at(0, radius), at(-handle, radius), at(-radius, handle)},
                      {cubic_segment, at(-radius, 0), at(-radius, -handle), at(-handle, -radius)},
                      {cubic_segment, at(0, -radius), at(handle, -radius), at(radius, -handle)}};
    compute_shape_bounds(*circle);
    for (const LineJoin join : {LineJoin::miter, LineJoin::round, LineJoin::bevel}) {
        circle->join = join;
        double farthest = 0, flattest = 1000;
        for (const Polygon& side : outline_stroke(*circle, painting_flatness)) {
            for (size_t i = 0, before = side.size() - 1; i < side.size(); before = i++) {
                const double x = (double(side[i].x) + side[before].x) / 2 / fixed_one - 50;
                const double y = (double(side[i].y) + side[before].y) / 2 / fixed_one - 50;
                const double distance = std::hypot(x, y);
                farthest = std::max(farthest, distance);
                if (distance > half_width)       // not the inner side, which lies at 24
                    flattest = std::min(flattest, distance);
            }
        }
        EXPECT_NEAR(farthest, radius + half_width, 0.6) << int(join);
        EXPECT_NEAR(flattest, radius + half_width, 0.6) << int(join);
    }
}
