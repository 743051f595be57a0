#include "shapes/text/glyph_shapes.h"

#include "foundation/basics/fixed_math.h"
#include "platform/base/bytes.h"
#include "shapes/paths/path_walk.h"

#include <algorithm>
#include <cmath>

namespace canvora {

constexpr int nominal_size = 1024;      // outlines are asked for at this size, since fonts have whole sizes only

static void add_curveto(Shape& contour, FixedPoint control1, FixedPoint control2, FixedPoint end)
{
    if (!contour.points.empty())
        contour.points.back() = {cubic_segment, contour.points.back().anchor, control1, control2};
    contour.points.push_back({0, end, end, end});
}

static void add_lineto(Shape& contour, FixedPoint end)
{
    add_curveto(contour, contour.points.empty() ? end : contour.points.back().anchor, end, end);
}

static void close_contour(Shape& contour)
{
    if (contour.points.back().anchor != contour.points.front().anchor)
        add_lineto(contour, contour.points.front().anchor);
    contour.points.pop_back();
}

// A hole runs against the contour around it. One that runs with it only touches it, as a cedilla may.
static bool is_hole_in(const Shape& inner, const Shape& outer)
{
    return path_direction(inner) != path_direction(outer) && shape_contains_point(inner.points[0].anchor, outer);
}

// Fonts list contours in any order. Taken from large to small, a hole finds the innermost contour around it.
static std::vector<Owned<Shape>> nest_contours(std::vector<Owned<Shape>> contours)
{
    std::ranges::stable_sort(contours, std::greater(), [](const Owned<Shape>& contour) {
        const auto [min, max] = contour->fixed_bounds;
        return (double(max.x) - min.x) * (double(max.y) - min.y);
    });
    std::vector<Owned<Shape>> shapes;
    for (Owned<Shape>& contour : contours) {
        const auto outer = std::find_if(shapes.rbegin(), shapes.rend(),
                                        [&](const Owned<Shape>& shape) { return is_hole_in(*contour, *shape); });
        if (outer != shapes.rend())
            append_sub_path(**outer, std::move(contour));
        else
            shapes.push_back(std::move(contour));
    }
    return shapes;
}

std::optional<GlyphShapes> glyph_to_shapes(host::Font font, char32_t character, FixedPoint pen, Fixed size, uint32_t color)
{
    using Kind = host::PathSegment::Kind;
    font.pixels = nominal_size;
    const double scale = double(size) / nominal_size;
    double advance = 0;
    const std::optional<std::vector<host::PathSegment>> outline = host::glyph_outline(font, character, advance);
    if (!outline)
        return std::nullopt;
    std::vector<Owned<Shape>> contours;
    Owned<Shape> contour;
    for (const host::PathSegment& segment : *outline) {
        const auto point = [&](int i) {
            return FixedPoint{fixed_add(pen.x, std::llround(segment.x[i] * scale)),
                              fixed_add(pen.y, std::llround(segment.y[i] * scale))};
        };
        if (segment.kind == Kind::move) {
            contour = copy_shape(default_shape);
            contour->flags = shape_filled;
            contour->fill_color = color;
            append_utf8(contour->name, character);
        }
        if (!contour || contour->points.size() >= max_shape_points)
            continue;
        if (segment.kind == Kind::cubic) {
            add_curveto(*contour, point(0), point(1), point(2));
        } else if (segment.kind != Kind::close) {
            add_lineto(*contour, point(0));
        } else {
            close_contour(*contour);
            compute_shape_bounds(*contour);
            if (contour->points.size() >= 2)
                contours.push_back(std::move(contour));
            contour = nullptr;
        }
    }
    GlyphShapes glyph = {nest_contours(std::move(contours)), fixed_add(0, std::llround(advance * scale))};
    for (const Owned<Shape>& shape : glyph.shapes) {
        shape->selected = true;
        compute_shape_bounds(*shape);
    }
    return glyph;
}

}  // namespace canvora
