/*
 * Builds documents for compositing tests out of random pixels, overlapping pictures, shapes, a
 * plugin floater, a group and wet paint. The pixels come from one generator whose seed starts
 * again for each test, so documents repeat from run to run, but an added or moved call changes
 * what is painted after it. Shapes and plugin floaters are disposed of, and shapes drawn, through
 * global tables that `SetUp` fills and `TearDown` empties.
 */
#pragma once
#include "picture/compositing/object_drawing.h"
#include "picture/density_fixture.h"
#include "picture/document/object_list.h"
#include "picture/feature_hooks.h"
#include "picture/pixels/mix_lanes.h"
#include "picture/small_pool.h"

#include <vector>

// Documents full of pixels that differ, with objects that overlap each other.

namespace canvora {

struct PaintedDocument : SmallPool {
    static inline uint32_t seed = 1;
    // The multiplication wraps at 32 bits, which is the modulus of the generator.
    static uint32_t random() { return seed = seed * 1664525 + 1013904223; }
    // Leaves out the lowest 8 bits, which repeat after short periods in such a generator. The
    // limit must be above 0.
    static int random_below(int limit) { return int((random() >> 8) % uint32_t(limit)); }

    Owned<Picture> document;

    void SetUp() override
    {
        SmallPool::SetUp();
        seed = 1;
        ASSERT_TRUE(load_shipped_densities());
        // Without noise the same pixels give the same colours.
        scalar_noise.values.fill(0x4000);
        scalar_noise.lanes.fill(both_lanes(0x7FFF));
        // Each kind has to be deleted as the type that `add_shape` and `add_plugin_floater`
        // created, which only these functions know.
        object_operations[int(ObjectKind::shape)].dispose = [](Cruiser* shape) { delete static_cast<DrawnShape*>(shape); };
        object_operations[int(ObjectKind::plugin_floater)].dispose = [](Cruiser* floater) {
            delete static_cast<DrawnPluginFloater*>(floater);
        };
        // A shape fills its bounds, its stroke the upper half of them.
        shape_hooks.draw = [](const DrawnShape& shape, ShapePart part, const Rect& rect, int step, uint32_t* pixels,
                                int row_width) {
            // With a step above 1 only every step-th point is drawn and the points lie close
            // together in `pixels`: for top 10 and step 2, y = 14 goes to row 2.
            for (int y = rect.top; y < rect.bottom; y += step) {
                for (int x = rect.left; x < rect.right; x += step) {
                    if (mtb_point_in_rect({int16_t(y), int16_t(x)}, shape.bounds))
                        draw_shape_pixel(shape, part, y, pixels[(y - rect.top) / step * row_width + (x - rect.left) / step]);
                }
            }
        };
    }
    void TearDown() override
    {
        // The document has to go while the disposal functions are still in the table, as it may
        // hold shapes and plugin floaters.
        document.reset();
        object_operations[int(ObjectKind::shape)] = object_operations[int(ObjectKind::plugin_floater)] = {};
        shape_hooks = {};
        SmallPool::TearDown();
    }

    static void draw_shape_pixel(const DrawnShape& shape, ShapePart part, int y, uint32_t& pixel)
    {
        const bool fill = part == ShapePart::fill;
        const uint32_t color = fill ? shape.fill_color : shape.stroke_color;
        // The stroke ends above the middle: with bounds from 10 to 20 it covers rows 10 to 14.
        if (fill || y < (shape.bounds.top + shape.bounds.bottom) / 2)
            select_shape_composite(composite_method_of(shape, part), fill ? shape.fill_opacity : shape.stroke_opacity)(
                &pixel, &color, 1);
    }

    static void paint(TiledBuffer& plane, int height, int width)
    {
        std::vector<uint32_t> row(width);
        for (int y = 0; y < height; ++y) {
            // All four bytes are random, the top one included, so the masks get partial values
            // too.
            for (uint32_t& pixel : row)
                pixel = random();
            write_tiled_row(plane, y, 0, row);
        }
    }
    static Owned<Picture> painted_picture(int height, int width)
    {
        Owned<Picture> picture = new_picture(height, width);
        paint(picture->image, height, width);
        return picture;
    }

    static Picture& add_floater(Group& group, const Rect& bounds, const CompositeLook& look = {})
    {
        Owned<Picture> floater = painted_picture(rect_height(bounds), rect_width(bounds));
        floater->bounds = bounds;
        floater->look = look;
        // Taken before the move, which empties `floater`. The picture itself stays in place and
        // now belongs to the group.
        Picture& added = *floater;
        append_object(group, std::move(floater));
        return added;
    }
    static DrawnShape& add_shape(Group& group, const Rect& bounds)
    {
        auto* shape = new DrawnShape;
        shape->bounds = bounds;
        shape->flags = shape_filled | shape_stroked;
        // The mask leaves the top byte of the color 0.
        shape->fill_color = random() & 0xFFFFFF;
        shape->stroke_color = random() & 0xFFFFFF;
        // About half of the full 0xFFFF, so what lies under the stroke shows through.
        shape->stroke_opacity = 0x8000;
        append_object(group, Owned<Cruiser>(shape));
        return *shape;
    }
    static DrawnPluginFloater& add_plugin_floater(Group& group, const Rect& bounds)
    {
        auto* floater = new DrawnPluginFloater;
        floater->bounds = bounds;
        floater->picture = painted_picture(rect_height(bounds), rect_width(bounds));
        append_object(group, Owned<Cruiser>(floater));
        return *floater;
    }

    // Every kind of object, some beyond the edges, and wet paint.
    void make_document(int height, int width)
    {
        document = painted_picture(height, width);
        // The buffer takes the width first, unlike the pictures.
        ASSERT_TRUE(new_tiled_buffer(document->wet.plane, width, height));
        std::vector<uint32_t> row(width / 2);
        for (int y = height / 4; y < height / 2; ++y) {
            for (uint32_t& pixel : row)
                pixel = random() % 4 ? random() : 0;
            write_tiled_row(document->wet.plane, y, width / 4, row);
        }
        document->wet.holds_paint = true;
        // Exactly the area written above. In a picture 300 wide it runs from column 75 to 225.
        document->wet.active_rect = make_rect(height / 4, width / 4, height / 2, width / 4 + width / 2);

        CompositeLook veiled, multiplied, selected_only, mask_shown;
        veiled.floater_mask_on = true;
        // About 63 percent, on top of the partial values in each pixel's top byte.
        veiled.opacity = 0xA000;
        multiplied = veiled;
        multiplied.method = composite_multiply;
        selected_only.mask_on = true;
        mask_shown.show_mask = true;
        // Takes percentages of the document, also below 0 and above 100: at 250 by 300, part(-10,
        // -10, 40, 60) is (-25, -30, 100, 180).
        const auto part = [&](int top, int left, int bottom, int right) {
            return make_rect(height * top / 100, width * left / 100, height * bottom / 100, width * right / 100);
        };
        add_floater(*document, part(-10, -10, 40, 60), veiled);
        add_floater(*document, make_rect(0, 0, height, width), veiled);     // tile on tile
        add_floater(*document, part(20, 30, 95, 50));                       // covers
        auto* group = new Group;
        // The group joins the document while still empty; the pointer stays valid for adding its
        // members.
        append_object(*document, Owned<Cruiser>(group));
        add_floater(*group, part(50, 5, 90, 45), multiplied);
        // Covers the whole document, so drawing it by mistake would show almost everywhere.
        add_floater(*group, part(0, 0, 100, 100), veiled).flags |= object_hidden;
        add_shape(*group, part(30, 40, 80, 70));
        add_plugin_floater(*document, part(60, 60, 120, 130));
        add_floater(*document, part(10, 55, 58, 85), selected_only);
        add_floater(*document, part(85, 20, 99, 80), mask_shown);
        // Comes after the last member, because the bounds are made from theirs.
        compute_group_bounds(*group);
    }
};

}  // namespace canvora
