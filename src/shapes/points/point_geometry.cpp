#include "shapes/points/point_geometry.h"

#include "color/active_colors.h"
#include "shapes/paths/path_walk.h"
#include "shapes/shape_preferences.h"

namespace canvora {

FixedPoint moved_by(FixedPoint point, Offset offset)
{
    const auto add = [](Fixed start, double way) { return fixed_add(start, std::llround(std::clamp(way, -0x1p33, 0x1p33))); };
    return {add(point.x, offset.x), add(point.y, offset.y)};
}

FixedPoint turned_handle(FixedPoint handle, FixedPoint anchor, Offset direction)
{
    if (direction == Offset{})
        return handle;
    return moved_by(anchor, direction * (length_of(offset_between(anchor, handle)) / length_of(direction)));
}

ControlPoint* previous_point(Shape& path, size_t index)
{
    return index > 0 ? &path.points[index - 1] : is_open(path) ? nullptr : &path.points.back();
}

ControlPoint* next_point(Shape& path, size_t index)
{
    return index + 1 < path.points.size() ? &path.points[index + 1] : is_open(path) ? nullptr : &path.points.front();
}

void move_anchor(Shape& path, size_t index, Offset offset)
{
    ControlPoint& point = path.points[index];
    point.anchor = moved_by(point.anchor, offset);
    point.control1 = moved_by(point.control1, offset);
    if (ControlPoint* previous = previous_point(path, index))
        previous->control2 = moved_by(previous->control2, offset);
}

void reverse_open_path(Shape& path)
{
    if (path.points.size() < 2)
        return;
    reverse_shape_points(path);
    ControlPoint& last = path.points.back();
    set_segment(last, false);
    last.control1 = last.control2 = mirrored(path.points[path.points.size() - 2].control2, last.anchor);
}

void set_straight_segment(ControlPoint& from, FixedPoint to)
{
    from.control1 = from.anchor;
    from.control2 = to;
    set_segment(from, true);
}

void close_path_straight(Shape& path)
{
    set_straight_segment(path.points.back(), path.points.front().anchor);
    set_shape_flag(path, shape_open, false);
}

static void paint_by_options(Shape& path, PathToolOption fill, PathToolOption stroke)
{
    set_shape_flag(path, shape_filled, shape_prefs.tool_options & fill);
    set_shape_flag(path, shape_stroked, shape_prefs.tool_options & stroke);
    if (path.flags & shape_filled)
        path.fill_color = current_color();
    if (path.flags & shape_stroked)
        path.stroke_color = current_color();
}

void paint_as_new_path(Shape& path) { paint_by_options(path, new_path_fill, new_path_stroke); }
void paint_as_closed_path(Shape& path) { paint_by_options(path, closed_path_fill, closed_path_stroke); }

}  // namespace canvora
