/*
 * Creates, names, copies and frees shapes. New ones start as copies of default_shape, so
 * load_default_shape has to run first for the preferences to reach them. Copying works in two
 * layers: copy_shape_values handles the values of one path, and copy_shape adds the note and
 * recurses into the sub-paths. A shape owns its sub-paths through the list: append_sub_path hands
 * them over and the destructor deletes them.
 */
#include "shapes/paths/shape.h"

#include "foundation/dialogs/messages.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "selection/outlines/frisket_geometry.h"
#include "shapes/paths/path_walk.h"
#include "shapes/shape_preferences.h"

namespace canvora {

constexpr int16_t shape_name_strings = 25;      // from 1: path, rectangle, oval
constexpr uint32_t paint_flags = uint32_t(shape_filled | shape_stroked) | shape_even_odd;

Shape default_shape;

Shape::~Shape()
{
    // Takes the first sub-path each time and unlinks it before the delete, so the list never
    // points to freed memory. Each delete runs this destructor again for the next level.
    while (!list_is_empty(sub_paths)) {
        auto* sub_path = static_cast<Shape*>(sub_paths.next);
        list_unlink(*sub_path);
        delete sub_path;
    }
}

void load_default_shape()
{
    // A stored number outside the enums, such as 3, becomes 0: a butt cap or a miter join.
    const auto choice = [](int16_t value) { return value >= 0 && value <= 2 ? value : 0; };
    default_shape.depth = 1;
    default_shape.flags = shape_prefs.flags & paint_flags;
    default_shape.fill_color = shape_prefs.fill_color & 0xFFFFFF;
    default_shape.stroke_color = shape_prefs.stroke_color & 0xFFFFFF;
    default_shape.fill_opacity = shape_prefs.fill_opacity;
    default_shape.stroke_opacity = shape_prefs.stroke_opacity;
    default_shape.stroke_width = std::max(shape_prefs.stroke_width, 0);
    default_shape.miter_limit = shape_prefs.miter_limit;
    default_shape.flatness = std::clamp<int16_t>(shape_prefs.flatness, 0, 100);
    default_shape.cap = LineCap(choice(shape_prefs.cap));
    default_shape.join = LineJoin(choice(shape_prefs.join));
}

Owned<Shape> alloc_shape() { return Owned<Shape>(new Shape); }

Owned<Shape> new_shape(Picture& document, ShapeType type, uint32_t flags, const Rect& rect)
{
    Owned<Shape> shape = copy_shape(default_shape);
    make_shape_name(document, *shape, type);
    shape->type = type;
    // Flags are only added, so a caller can't switch off a default fill or stroke this way.
    shape->flags |= flags;
    if (type != ShapeType::path) {
        const FixedRect frame = to_fixed_rect(rect);
        for (const PathPoint& point : type == ShapeType::oval ? oval_path(frame) : rectangle_path(frame))
            shape->points.push_back({uint32_t(point.flags), point.anchor, point.control1, point.control2});
    }
    compute_shape_bounds(*shape);
    return shape;
}

void make_shape_name(Picture& document, Shape& shape, ShapeType type)
{
    // The types count from 100 and the strings from 1, so an oval gets 102 - 100 + 1 = 3.
    const std::string format = mtb_get_indexed_string(shape_name_strings, int(type) - int(ShapeType::path) + 1);
    // All types share one counter: an oval made after path 1 gets number 2.
    shape.name = cut_text(fill_format(format, {std::to_string(++document.counters.shapes)}), max_object_name);
}

// Undo swaps shapes through this function too, so an attribute missing here is lost both in copies
// and in undo. Point marks are copied, because they are part of the points' flags.
void copy_shape_values(const Shape& from, Shape& to)
{
    static_cast<ShapePath&>(to) = from;
    to.depth = from.depth;
    to.bounds = from.bounds;
    to.flags = from.flags & ~drawn_as_pixels;
    to.name = from.name;
    to.fill_color = from.fill_color;
    to.stroke_color = from.stroke_color;
    to.fill_opacity = from.fill_opacity;
    to.stroke_opacity = from.stroke_opacity;
    to.stroke_width = from.stroke_width;
    to.point_count = int(from.points.size());
    // What `to` had cached was made from its former values.
    drop_shape_caches(to);
}

Owned<Shape> copy_shape(const Shape& shape)
{
    Owned<Shape> copy = alloc_shape();
    copy_shape_values(shape, *copy);
    copy->note = shape.note;
    for (const Shape& sub_path : list_items<Shape>(shape.sub_paths))
        append_sub_path(*copy, copy_shape(sub_path));
    return copy;
}

// The list is a ring, so the entry before its head is the last one, and the new sub-path goes to
// the end. From here on the list owns it.
void append_sub_path(Shape& shape, Owned<Shape> sub_path) { list_insert_after(*shape.sub_paths.prev, *sub_path.release()); }

int count_shape_levels(const Shape& shape)
{
    int below = 0;
    for (const Shape& sub_path : list_items<Shape>(shape.sub_paths))
        below = std::max(below, count_shape_levels(sub_path));
    // A shape with a hole that has an island gives 3.
    return below + 1;
}

void drop_shape_caches(Shape& shape)
{
    shape.coverage[0] = shape.coverage[1] = nullptr;
    shape.fill_render.reset();
    shape.stroke_render.reset();
}

}  // namespace canvora
