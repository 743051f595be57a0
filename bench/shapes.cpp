#include "bench.h"

#include "picture/document/object_list.h"
#include "picture/feature_hooks.h"
#include "picture/view/canvas_redraw.h"
#include "platform/windows/events.h"
#include "shapes/paths/shape_changes.h"
#include "shapes/text/glyph_shapes.h"
#include "shell/commands/conditions.h"
#include "shell/documents/documents.h"
#include "shell/tools/tools.h"

#include <cmath>

// Shapes on 2,040 x 2,040 pixels, drawn tile by tile. A ".first" workload finds the coverage anew each time.

namespace canvora::bench {

constexpr int side = 2040;
static std::vector<Owned<Shape>> shapes;
static std::vector<uint32_t> pixels;
static Owned<Picture> namer;

static bool begin()
{
    pixels.assign(side * side, 0xFFFFFF);
    return start_whole_program() && (namer = new_picture(0, 0));
}

static void end()
{
    shapes.clear();
    pixels = std::vector<uint32_t>();
    namer.reset();
    end_whole_program();
}

static Owned<Shape> circle(int x, int y, int radius)
{
    return new_shape(*namer, ShapeType::oval, shape_filled, make_rect(y - radius, x - radius, y + radius, x + radius));
}

static bool make_oval() { return begin() && shapes.emplace_back(circle(side / 2, side / 2, 1000)); }

static bool make_rings()
{
    if (!begin())
        return false;
    Shape& all = *shapes.emplace_back(new_shape(*namer, ShapeType::path, uint32_t(shape_filled) | shape_even_odd));
    for (int i = 0; i < 2500; ++i) {
        for (const int radius : {15, 10})
            append_sub_path(all, circle(30 + i % 50 * 40, 30 + i / 50 * 40, radius));
    }
    compute_shape_bounds(all);
    return true;
}

static bool make_stroke()
{
    if (!begin())
        return false;
    Shape& curve = *shapes.emplace_back(alloc_shape());
    curve.flags = shape_stroked;
    curve.stroke_width = 8 * fixed_one;
    curve.join = LineJoin::round;
    const auto at = [](int i) {
        const double t = i * 2 * M_PI / 2000;
        return FixedPoint{Fixed((side / 2 + 980 * std::sin(19 * t)) * fixed_one),
                          Fixed((side / 2 + 980 * std::sin(20 * t)) * fixed_one)};
    };
    for (int i = 0; i < 2000; ++i)
        curve.points.push_back({cubic_segment, at(i), at(i), at((i + 1) % 2000)});
    compute_shape_bounds(curve);
    return true;
}

static bool make_letters()
{
    for (int i = 0; i < 100 && (i > 0 || begin()); ++i) {
        const FixedPoint pen = {(20 + i % 20 * 50) * fixed_one, (100 + i / 20 * 80) * fixed_one};
        std::optional<GlyphShapes> glyph = glyph_to_shapes({"sans-serif"}, U'a' + i % 26, pen, 72 * fixed_one, 0);
        if (!glyph)
            return false;
        std::ranges::move(glyph->shapes, std::back_inserter(shapes));
    }
    return !shapes.empty();
}

static void draw_tiles()
{
    for (int top = 0; top < side; top += tile_side) {
        for (int left = 0; left < side; left += tile_side) {
            const Rect tile = make_rect(top, left, top + tile_side, left + tile_side);
            for (const Owned<Shape>& shape : shapes) {
                if (rects_intersect(tile, shape->bounds))
                    shape_hooks.draw(*shape, has_stroke(*shape) ? ShapePart::stroke : ShapePart::fill, tile, 1,
                                       &pixels[size_t(top * side + left)], side);
            }
        }
    }
}

static double redraw()
{
    draw_tiles();
    return 1000 * seconds_of(draw_tiles);
}

static double draw_first()
{
    drop_shape_caches(*shapes[0]);
    return 1000 * seconds_of(draw_tiles);
}

static double scale_letters()
{
    return 1000 * seconds_of([] {
        for (const Owned<Shape>& shape : shapes)
            transform_shape_points(*shape, [](FixedPoint& point) { point.x += point.x / 1000; }, nullptr);
        draw_tiles();
    });
}

static bool begin_typing()
{
    if (!begin() || !open_document_window(new_document_picture(side, side, {}).release()))
        return false;
    for (int i = 0; i < 2000; ++i)
        append_object(*current_picture, circle(30 + i % 50 * 40, 30 + i / 50 * 40, 15));
    select_tool(text_tool);
    return true;
}

static void end_typing()
{
    current_picture->changed = false;
    close_document();
    end();
}

static double type_key()
{
    Event click;
    click.where = {200, 200};
    tool_actions[text_tool].press(click);
    return 1000 * seconds_of([] {
        shape_hooks.text.add(U'g');
        draw_picture_rect(*current_picture, &current_picture->current_cruiser->bounds);
    });
}

// What every move of the pointer and every event costs while the pen is the tool.
static double move_pen()
{
    select_tool(pen_tool);
    Event move;
    move.where = {200, 200};
    return 1000 * seconds_of([&] {
        tool_actions[pen_tool].set_cursor(move);
        current_conditions();
    });
}

std::span<const Workload> shape_workloads()
{
    static constexpr Workload rows[] = {
        {"shape.oval", "Mpx/s", [] { return side * 1e-3 * side / redraw(); }, make_oval, end},
        {"shape.rings", "ms", redraw, make_rings, end},
        {"shape.rings.first", "ms", draw_first, make_rings, end},
        {"shape.stroke", "ms", redraw, make_stroke, end},
        {"shape.stroke.first", "ms", draw_first, make_stroke, end},
        {"shape.drag", "ms", scale_letters, make_letters, end},
        {"text.key", "ms", type_key, begin_typing, end_typing},
        {"shape.pen.cursor", "ms", move_pen, begin_typing, end_typing},
    };
    return rows;
}

}  // namespace canvora::bench
