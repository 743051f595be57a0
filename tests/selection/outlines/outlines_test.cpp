#include "picture/document/picture.h"
#include "selection/outlines/contour_cells.h"
#include "selection/outlines/frisket_geometry.h"
#include "selection/outlines/mask_tracing.h"
#include "selection/outlines/packed_friskets.h"
#include "selection/outlines/smoothing.h"
#include "selection/state/frisket_rendering.h"
#include "support/whole_program.h"

#include <random>

using namespace canvora;

namespace {

FixedPoint at(double x, double y) { return {Fixed(x * fixed_one), Fixed(y * fixed_one)}; }

Frisket polygon(const std::vector<std::pair<double, double>>& corners, uint16_t flags = 0)
{
    Frisket frisket;
    frisket.flags = frisket_active | flags;
    for (const auto& [x, y] : corners)
        frisket.polygon.push_back(at(x, y));
    frisket.polygon.push_back(frisket.polygon.front());
    update_frisket_bounds(frisket);
    return frisket;
}

Frisket box(double left, double top, double right, double bottom, uint16_t flags = 0)
{
    return polygon({{left, top}, {right, top}, {right, bottom}, {left, bottom}}, flags);
}

double area_of(const Frisket& frisket)
{
    double twice = 0;
    for (size_t i = 0; i + 1 < frisket.polygon.size(); ++i) {
        const FixedPoint a = frisket.polygon[i], b = frisket.polygon[i + 1];
        twice += double(a.x) * b.y - double(b.x) * a.y;
    }
    return std::abs(twice) / 2 / fixed_one / fixed_one;
}

int top_byte(int x, int y)
{
    uint32_t pixel = 0;
    read_tiled_row(current_picture->image, y, x, {&pixel, 1});
    return pixel >> 24;
}

FrisketList sample_tree()
{
    Frisket group, oval = frisket_from_path(oval_path({at(1, 2), at(30, 40)}));
    oval.name = "Four";
    oval.feather = 3 * fixed_one;
    oval.children.push_back(box(10, 10, 20, 20, frisket_inverted));
    group.group = group.open = true;
    group.children = {oval, Frisket{}};
    return {group, box(0, 0, 5, 5)};
}

TEST(PackedFriskets, KeepTheTreeWithOrWithoutPolygons)
{
    const FrisketList tree = sample_tree();
    const Frisket& oval = tree.front().children.front();
    for (const Polygons polygons : {Polygons::keep, Polygons::skip}) {
        const std::optional<FrisketList> read = unpack_frisket_list(pack_frisket_list(tree, frisket_active, polygons), false);
        ASSERT_TRUE(read && read->size() == 2 && read->front().group && read->front().open);
        ASSERT_EQ(read->front().children.size(), 1u);       // the one without points is left out
        const Frisket& back = read->front().children.front();
        EXPECT_TRUE(back.polygon == oval.polygon && back.path == oval.path && back.bounds == oval.bounds);
        EXPECT_TRUE(back.name == "Four" && back.feather == oval.feather);
        EXPECT_EQ(back.flags, oval.flags & ~frisket_selected);
        EXPECT_EQ(back.children.front().flags, frisket_active | frisket_inverted);
    }
}

TEST(PackedFriskets, ReadTheOlderLayoutAndRefuseDamage)
{
    const auto block = [](std::initializer_list<uint32_t> words) {
        ByteWriter out;
        for (const uint32_t word : words)
            write_u32(out, word);
        return out.bytes;
    };
    const auto old = unpack_frisket_list(block({packed_friskets_tag, 1, 12, 3, 24, 0, 0, 0, 9, 0, 9, 9}), true, "Old");
    ASSERT_TRUE(old);
    EXPECT_TRUE(old->front().name == "Old" && old->front().opacity == 0 && old->front().flags & frisket_active);
    EXPECT_EQ(old->front().polygon.size(), 4u);             // closed now
    EXPECT_FALSE(unpack_frisket_list(block({packed_friskets_tag, 1, 12, 0, 0, 1, 12}), false));     // its own child
    EXPECT_FALSE(unpack_frisket_list(block({packed_friskets_tag, 1, 12, 0x7FFFFFFF, 24, 0}), false));

    Frisket deep = box(0, 0, 1, 1);
    for (Frisket* inner = &deep; int level : std::vector<int>(max_frisket_levels))
        inner = &inner->children.emplace_back(box(0, level, 1, 1));
    EXPECT_FALSE(unpack_frisket(pack_frisket(deep, Polygons::keep)));
    const std::vector<uint8_t> good = pack_frisket_list(sample_tree(), 0, Polygons::keep);
    for (size_t size = 0; size < good.size(); ++size)
        EXPECT_FALSE(unpack_frisket_list(std::span(good).first(size), false)) << size;
}

TEST(FrisketGeometry, TellsInsideAndOrientation)
{
    Frisket square = box(0, 0, 10000, 10000);
    square.children.push_back(box(4, 4, 6, 6));
    const struct { double x, y; bool inside; } cases[] = {
        {0, 2, true}, {2, 10000, true}, {2, 0, false}, {10000, 2, false}, {5, 5, false}, {9000, 9000, true},
    };
    for (const auto& c : cases)
        EXPECT_EQ(point_in_frisket(at(c.x, c.y), square), c.inside) << c.x << ' ' << c.y;
    EXPECT_EQ(frisket_orientation(square), 0);

    Frisket oval = frisket_from_path(oval_path({at(0, 0), at(200, 100)}));
    EXPECT_NEAR(area_of(oval), M_PI * 100 * 50, 30);
    alternate_frisket_orientation(oval, 0);
    flatten_frisket(oval);              // the path has turned round too
    EXPECT_EQ(frisket_orientation(oval), 0);
    EXPECT_NEAR(area_of(oval), M_PI * 100 * 50, 30);
}

TEST(Smoothing, RoundsCornersAnywhere)
{
    for (const double offset : {0, 30000}) {
        Frisket square = frisket_from_path(rectangle_path({at(offset, offset), at(offset + 100, offset + 100)}));
        smooth_frisket(square);
        EXPECT_TRUE(square.path.empty());
        EXPECT_FALSE(point_in_frisket(at(offset + 0.5, offset + 0.5), square));
        EXPECT_TRUE(point_in_frisket(at(offset + 0.5, offset + 50), square));
        EXPECT_NEAR(area_of(square), 9980, 19);
    }
}

using Rendering = WholeProgram;

TEST_F(Rendering, CoversPixelsBySixteenSamples)
{
    Picture& document = new_document(9000, 130);
    EXPECT_EQ(rasterize_friskets(document, box(8500.5, 110, 9500, 125)), make_rect(110, 8500, 125, 9000));
    EXPECT_EQ(top_byte(8499, 120), 255);
    EXPECT_EQ(top_byte(8500, 120), 127);
    EXPECT_EQ(top_byte(8999, 124), 0);
    rasterize_friskets(document, box(8600, 100, 8610.25, 200, frisket_inverted));
    EXPECT_EQ(top_byte(8609, 120), 255);
    EXPECT_EQ(top_byte(8610, 120), 64);
    EXPECT_EQ(pixel(8610, 120), 0xFFFFFFu);

    std::vector<std::pair<double, double>> comb = {{400, 20}, {0, 20}};
    for (int x = 0; x < 400; x += 4)
        comb.insert(comb.end(), {{x, 0}, {x + 2, 0}, {x + 2, 10}, {x + 4, 10}});
    rasterize_friskets(document, polygon(comb));
    for (int x = 0; x < 400; ++x)
        ASSERT_EQ(top_byte(x, 5), x % 4 < 2 ? 0 : 255) << x;
}

TEST_F(Rendering, CutsHolesByTheOutlinesRule)
{
    Picture& document = new_document(30, 30);
    const struct { uint16_t rule; bool reversed; int middle; } cases[] = {
        {0, false, 255}, {frisket_winding, false, 0}, {frisket_winding, true, 255},
    };
    for (const auto& c : cases) {
        Frisket frame = box(0, 0, 30, 30, c.rule);
        frame.children.push_back(box(10, 10, 20, 20));
        if (c.reversed)
            alternate_frisket_orientation(frame, 0);
        clear_selection_rect(document, whole_picture(document));
        rasterize_friskets(document, frame);
        EXPECT_EQ(top_byte(15, 15), c.middle);
    }
}

TEST_F(Rendering, FeathersAnOutlineByItself)
{
    Picture& document = new_document(200, 100);
    Frisket soft = box(50, -50, 100, 150);
    soft.feather = 2 * fixed_one;
    render_friskets_to_selection(document, {box(0, 0, 46, 100), soft});
    const int expected[] = {0, 255, 255, 204, 153, 102, 51, 0};         // a box of 5 across the edge at 50
    for (int i = 0; i < 8; ++i)
        EXPECT_EQ(top_byte(45 + i, 0), expected[i]) << i;
    EXPECT_FALSE(document.work_plane.table);
}

TEST_F(Rendering, TracesEveryContourClosed)
{
    Picture& document = new_document(150, 140);
    rasterize_friskets(document, box(110, 100, 150, 130));
    rasterize_friskets(document, box(120, 110, 130, 120, frisket_inverted));
    rasterize_friskets(document, box(5, 5, 6, 6));
    EXPECT_EQ(find_selection_bounds(document.image, whole_picture(document)), make_rect(5, 5, 130, 150));
    const Frisket group = *trace_mask_to_frisket(document, whole_picture(document));
    std::vector<double> areas;
    for (const Frisket& outline : group.children)
        areas.push_back(area_of(outline));
    ASSERT_EQ(areas.size(), 3u);
    EXPECT_NEAR(areas[0], 0.5, 0.05);
    EXPECT_NEAR(areas[1], 100, 10);
    EXPECT_NEAR(areas[2], 1200, 35);
    EXPECT_LT(group.children.back().polygon.size(), 20u);

    // A round one has no dent where its line closes.
    clear_selection_rect(document, whole_picture(document));
    rasterize_friskets(document, frisket_from_path(oval_path({at(20, 20), at(120, 120)})));
    const std::vector<FixedPoint> ring = trace_mask_to_frisket(document, whole_picture(document))->children.front().polygon;
    EXPECT_LT(ring.size(), 40u);
    for (size_t i = 0; i + 1 < ring.size(); ++i) {
        const double x = (double(ring[i].x) + ring[i + 1].x) / 2 / fixed_one, y = (double(ring[i].y) + ring[i + 1].y) / 2 / fixed_one;
        EXPECT_NEAR(std::hypot(x - 70, y - 70), 50, 0.7);
    }

    // In noise, with bytes right on the level, each point still joins exactly two segments.
    std::mt19937 random(1);
    std::vector<uint32_t> row(document.width);
    for (int y = 0; y < document.height; ++y) {
        std::ranges::generate(row, [&] { return uint32_t(126 + random() % 4) << 24; });
        write_tiled_row(document.image, y, 0, row);
    }
    std::map<uint32_t, int> uses;
    trace_mask_outline(document.image, whole_picture(document), false, [&](const ContourPoint& a, const ContourPoint& b) {
        ++uses[a.side];
        ++uses[b.side];
    });
    EXPECT_TRUE(std::ranges::all_of(uses, [](const auto& use) { return use.second == 2; }));
    EXPECT_FALSE(trace_mask_to_frisket(document, whole_picture(document))->children.empty());
}

}  // namespace
