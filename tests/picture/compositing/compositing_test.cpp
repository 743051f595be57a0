/*
 * Compares the compositing routines for rectangles, rows, columns and previews with a slow
 * reference that works out one pixel at a time. The reference lays the wet layer on the canvas and
 * then the objects in walk order, and can stop below a given object or leave out kinds that a
 * routine skips. Two further tests check the bilinear sample of what lies below an object, and the
 * cached renders of shapes. The documents come from the PaintedDocument fixture, with random
 * content compared exactly.
 */
#include "picture/compositing/compositing.h"

#include "picture/feature_hooks.h"
#include "picture/painted_document.h"
#include "picture/compositing/wet_rows.h"

#include <functional>

using namespace canvora;

namespace {

struct Compositing : PaintedDocument {
    // The formula of one pixel after the other.
    uint32_t flattened(int x, int y, const std::function<bool(const Cruiser&)>& is_laid, const Cruiser* stop = nullptr)
    {
        // Starts from the canvas; everything after this changes the same pixel in place, so the
        // order of the steps is the order of the layers.
        uint32_t pixel = get_picture_pixel(*document, x, y);
        uint32_t wet = 0;
        read_tiled_row(document->wet.plane, y, x, {&wet, 1});
        if (document->wet.holds_paint)
            composite_wet_layer_row(&pixel, &wet, 1, 1);
        ObjectWalk walk = begin_object_walk(document->objects);
        // The walk ends before stop, which gives the reference for the routines that composite
        // below an object. Without a stop it runs through the whole list.
        for (Cruiser* object = next_object_in_walk(walk); object && object != stop; object = next_object_in_walk(walk)) {
            const Rect& r = object->bounds;
            if (object->flags & object_hidden || !mtb_point_in_rect({int16_t(y), int16_t(x)}, r) || !is_laid(*object))
                continue;
            if (object->kind == ObjectKind::shape) {
                const auto& shape = static_cast<const DrawnShape&>(*object);
                draw_shape_pixel(shape, ShapePart::fill, y, pixel);
                draw_shape_pixel(shape, ShapePart::stroke, y, pixel);
                continue;
            }
            // A plug-in floater carries its pixels in a picture of its own, and that picture's
            // look chooses the method, not the floater object.
            const Picture& floater = object->kind == ObjectKind::image ? static_cast<const Picture&>(*object)
                                                                       : *static_cast<DrawnPluginFloater&>(*object).picture;
            // Bounds are in document coordinates, so subtracting their corner gives the place
            // within the floater.
            const uint32_t above = get_picture_pixel(floater, x - r.left, y - r.top);
            select_composite_method(floater.look)(&pixel, &above, 1);
        }
        return pixel;
    }
};

bool all(const Cruiser&) { return true; }
// Filters for the reference: the preview is compared without plug-in floaters, and the bilinear
// sample without shapes.
bool no_plugins(const Cruiser& object) { return object.kind != ObjectKind::plugin_floater; }
bool no_shapes(const Cruiser& object) { return object.kind != ObjectKind::shape; }

TEST_F(Compositing, EqualsTheFormulaOfEachPixel)
{
    make_document(250, 300);
    constexpr int width = 300;
    std::vector<uint32_t> pixels(250 * width), run(width);
    composite_picture_rect(*document, whole_picture(*document), pixels.data(), width);
    // The list is circular with document->objects as its head, so prev->prev is the last object
    // but one. What lies below it leaves out both it and the topmost object.
    const Cruiser& above = *static_cast<Cruiser*>(document->objects.prev->prev);
    for (int y = 0; y < 250; y += 7) {
        for (int x = 0; x < width; ++x)
            ASSERT_EQ(pixels[size_t(y * width + x)], flattened(x, y, all)) << x << ", " << y;
        // With left under 200 and count at most 100 the run ends within the 300 columns. Random
        // starts and lengths make runs begin and end anywhere within tiles and objects.
        const int left = random_below(200), count = 1 + random_below(100);
        const std::span<uint32_t> part(run.data(), size_t(count));
        composite_picture_row(*document, y, left, part);
        for (int i = 0; i < count; ++i)
            ASSERT_EQ(run[size_t(i)], flattened(left + i, y, all)) << left + i << ", " << y;
        composite_picture_row_below(*document, above, y, left, part);
        for (int i = 0; i < count; ++i)
            ASSERT_EQ(run[size_t(i)], flattened(left + i, y, all, &above)) << left + i << ", " << y;
    }
    for (int x = 0; x < width; x += 11) {
        // Reads 240 pixels downwards from row 3, so rows 3 to 242 of the 250.
        composite_picture_column_below(*document, above, 3, x, {run.data(), 240});
        for (int i = 0; i < 240; ++i)
            ASSERT_EQ(run[size_t(i)], flattened(x, 3 + i, all, &above)) << x << ", " << 3 + i;
    }
}

// The canvas is copied row by row while the floater is laid, and whole tiles two rows at a time.
TEST_F(Compositing, LaysAFloaterOnAWholeDryTile)
{
    // Picture and floater are both exactly one tile in size and cover each other fully, so no
    // partly covered tile takes part.
    document = painted_picture(tile_side, tile_side);
    add_floater(*document, whole_picture(*document));
    std::vector<uint32_t> pixels(tile_side * tile_side);
    composite_picture_rect(*document, whole_picture(*document), pixels.data(), tile_side);
    for (int i = 0; i < tile_side * tile_side; ++i)
        ASSERT_EQ(pixels[size_t(i)], flattened(i % tile_side, i / tile_side, all)) << "row " << i / tile_side;
}

TEST_F(Compositing, PreviewsBeyondThePictureAndWithEditedColours)
{
    make_document(250, 300);
    // The cast needs the first object of the list to be an image floater. If make_document began
    // with another kind, this would read the wrong type.
    const auto& edited = static_cast<const Picture&>(*static_cast<Cruiser*>(document->objects.next));
    constexpr int height = 100, width = 150;
    // Runs from row -20 to 80 and from column -30 to 120, so it starts outside the picture on two
    // sides.
    const Rect rect = make_rect(-20, -30, height - 20, width - 30);
    std::vector<uint32_t> colors(height * width), pixels(height * width), row(width);
    for (uint32_t& color : colors)
        color = random();
    // The colors are indexed by place in rect, not in the floater. This has to run before the loop
    // below, which overwrites the floater's own pixels for the reference.
    composite_picture_rows_clipped(*document, rect, pixels.data(), width, {&edited, colors.data()});
    // The same with the colours put into the floater.
    for (int y = 0; y < height; ++y) {
        const int top = rect.top + y - edited.bounds.top, left = rect.left - edited.bounds.left;
        // Cuts the row to the columns that the floater covers. If its left edge were at 10, left
        // would be -40, so the first 40 colors would be passed over and writing would begin at the
        // floater's column 0.
        const int first = std::max(0, -left), count = std::min(width, edited.width - left) - first;
        if (top >= 0 && top < edited.height)
            write_tiled_row_keep_alpha(const_cast<TiledBuffer&>(edited.image), top, left + first,
                                       {&colors[size_t(y * width + first)], size_t(count)});
    }
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const int h = rect.left + x, v = rect.top + y;
            // Points left of or above the picture show plain paper. The others must match the
            // reference without plug-in floaters.
            ASSERT_EQ(pixels[size_t(y * width + x)], h < 0 || v < 0 ? paper_color : flattened(h, v, no_plugins))
                << h << ", " << v;
        }
    }
    // One row above the picture and, below, row 250, the first one past its end: both come out as
    // paper all along.
    composite_picture_rows_for_preview(*document, -1, 0, row);
    EXPECT_EQ(row, std::vector<uint32_t>(width, paper_color));
    composite_picture_rows_clipped(*document, make_rect(250, 0, 251, width), row.data(), width);
    EXPECT_EQ(row, std::vector<uint32_t>(width, paper_color));
}

TEST_F(Compositing, SamplesWhatLiesBehind)
{
    make_document(250, 300);
    // Makes the reference leave the wet layer out.
    document->wet.holds_paint = false;
    const Cruiser& above = *static_cast<Cruiser*>(document->objects.prev);
    const auto near_edge = [&](int x, int y) {
        bool near = false;
        ObjectWalk walk = begin_object_walk(document->objects);
        while (const Cruiser* object = next_object_in_walk(walk)) {
            const Rect& r = object->bounds;
            // Measures to the lines through the edges, not just to the edges themselves, so it
            // rejects some points that would do. That costs a few samples but lets no doubtful one
            // through.
            near = near || std::min(std::abs(x - r.left), std::abs(x - r.right)) < 2 ||
                   std::min(std::abs(y - r.top), std::abs(y - r.bottom)) < 2;
        }
        return near;
    };
    for (int i = 0; i < 200; ++i) {
        const int x = random_below(298), y = random_below(248);
        if (near_edge(x, y))            // floaters have no neighbors beyond
            continue;
        const BilinearNeighbours sample =
            sample_composite_bilinear_below(*document, above, x * fixed_one + 0xC000, y * fixed_one + 0x14000);
        EXPECT_EQ(sample.x_fraction, 0x2000);
        EXPECT_EQ(sample.y_fraction, 0x6000);
        ASSERT_EQ(sample.lower[1], flattened(x + 1, y + 1, no_shapes, &above)) << x << ", " << y;
    }
}

TEST_F(Compositing, RendersShapesThatBlend)
{
    document = painted_picture(100, 100);
    DrawnShape& plain = add_shape(*document, make_rect(0, 0, 50, 50));
    plain.stroke_opacity = 0xFFFF;
    DrawnShape& veiled = add_shape(*document, make_rect(40, 40, 60, 60));
    DrawnShape& over_veiled = add_shape(*document, make_rect(55, 55, 80, 80));
    DrawnShape& hidden = add_shape(*document, make_rect(0, 0, 100, 100));
    over_veiled.stroke_opacity = hidden.stroke_opacity = 0xFFFF;
    hidden.flags |= object_hidden;
    // The two counted are veiled, whose stroke opacity was not raised to full, and over_veiled,
    // which is opaque but overlaps it from 55 to 60. The hidden shape overlaps both and is not
    // counted.
    EXPECT_EQ(mark_shape_render_caches(*document, false), 2);
    EXPECT_FALSE(plain.flags & drawn_as_pixels);
    // The three-way and is nonzero only if both shapes have the flag.
    EXPECT_TRUE(veiled.flags & over_veiled.flags & drawn_as_pixels);

    // Renders a fill but leaves the stroke empty, so compositing must manage with one of the two
    // parts.
    shape_hooks.render = [](DrawnShape& shape, Owned<Picture>& fill, Owned<Picture>&) {
        fill = painted_picture(rect_height(shape.bounds), rect_width(shape.bounds));
        fill->bounds = shape.bounds;
        return true;
    };
    plain.point_count = 1;
    EXPECT_EQ(render_shape_caches(*document, true), 2);
    EXPECT_EQ(build_shape_render_caches(*document), 2);
    uint32_t pixel = 0;
    // At 70, 70 over_veiled is the one visible shape, since veiled ends at 60. Its bounds start at
    // 55, which makes this pixel 15, 15 of its render.
    composite_picture_row_below(*document, hidden, 70, 70, {&pixel, 1});
    const uint32_t rendered = get_picture_pixel(*over_veiled.fill_render, 15, 15);
    uint32_t expected = get_picture_pixel(*document, 70, 70);
    select_composite_method({})(&expected, &rendered, 1);               // the stroke has no render
    EXPECT_EQ(pixel, expected);
    drop_shape_render_caches(*document);
    EXPECT_FALSE(over_veiled.fill_render);
}

}  // namespace
