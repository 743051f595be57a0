#include "shapes/points/point_hits.h"

#include "picture/document/picture.h"
#include "shapes/paths/path_walk.h"
#include "shapes/points/point_geometry.h"

namespace canvora {

constexpr int anchor_reach = 5, hit_flatness = 2;       // window pixels

static Fixed recorded_pixel = 0;

RecordedView::RecordedView(Fixed pixel) { recorded_pixel = std::max(pixel, 0); }
RecordedView::~RecordedView() { recorded_pixel = 0; }

Fixed view_pixel() { return recorded_pixel ? recorded_pixel : get_view_pixel_size(current_picture->view); }

static bool is_within(FixedPoint p, FixedPoint q, Fixed reach)
{
    return std::abs(int64_t(p.x) - q.x) < reach && std::abs(int64_t(p.y) - q.y) < reach;
}

bool point_near(FixedPoint p, FixedPoint q) { return is_within(p, q, anchor_reach * view_pixel()); }

static bool is_around(FixedPoint point, const FixedRect& rect, int64_t margin)
{
    return point.x >= rect.min.x - margin && point.x <= rect.max.x + margin && point.y >= rect.min.y - margin &&
           point.y <= rect.max.y + margin;
}

static void add_editable_shapes(const Group& group, std::vector<Shape*>& shapes)
{
    for (Cruiser& object : list_items<Cruiser>(group.objects)) {
        if (object.flags & (object_hidden | object_locked))
            continue;
        if (const Group* inner = group_of(&object))
            add_editable_shapes(*inner, shapes);
        else if (Shape* shape = shape_of(&object))
            shapes.push_back(shape);
    }
}

std::vector<Shape*> editable_shapes()
{
    std::vector<Shape*> shapes;
    add_editable_shapes(*current_picture, shapes);
    return shapes;
}

static std::optional<PointHit> hit_points_of(Shape& shape, Shape& path, FixedPoint point, bool with_handles)
{
    const Fixed reach = anchor_reach * view_pixel();
    if (is_around(point, path.fixed_bounds, reach)) {
        for (size_t i = 0; i < path.points.size(); ++i) {
            if (is_within(point, path.points[i].anchor, reach))
                return PointHit{{&shape, &path, i}, PointPart::anchor};
        }
    }
    for (size_t i = 0; with_handles && i < path.points.size(); ++i) {
        const ControlPoint& from = path.points[i];
        if (!(from.flags & handles_shown) || !has_segment(from) || !next_point(path, i))
            continue;
        if (is_within(point, from.control1, reach))
            return PointHit{{&shape, &path, i}, PointPart::first_control};
        if (is_within(point, from.control2, reach))
            return PointHit{{&shape, &path, i}, PointPart::second_control};
    }
    for (Shape& sub_path : list_items<Shape>(path.sub_paths)) {
        if (const auto hit = hit_points_of(shape, sub_path, point, with_handles))
            return hit;
    }
    return std::nullopt;
}

std::optional<PathPlace> find_anchor_at(FixedPoint point)
{
    for (Shape* shape : editable_shapes()) {
        if (const auto hit = hit_points_of(*shape, *shape, point, false))
            return hit;
    }
    return std::nullopt;
}

std::optional<PointHit> hit_point_or_handle(FixedPoint point)
{
    const std::vector<Shape*> shapes = editable_shapes();
    for (auto shape = shapes.rbegin(); shape != shapes.rend(); ++shape) {
        if (const auto hit = hit_points_of(**shape, **shape, point, true))
            return hit;
    }
    return std::nullopt;
}

// How far beside a segment a click may lie. In a reduced view no click might come within a picture pixel.
static Fixed segment_band() { return std::max(fixed_one, view_pixel()); }

// Returns the parameter of the hit on the piece of a flattened path that ends at `to`.
static std::optional<Fixed> segment_piece_hit(FixedPoint point, const PathStep& from, const PathStep& to)
{
    const Offset piece = offset_between(from.at, to.at), way = offset_between(from.at, point);
    if (std::max(std::abs(piece.x), std::abs(piece.y)) >= 2 * fixed_one) {
        FixedRect box = {from.at, from.at};
        fixed_rect_add_point(to.at, box);
        if (!is_around(point, box, segment_band()))
            return std::nullopt;
        const double along = dot(piece, way) / dot(piece, piece), start = from.segment == to.segment ? from.t : 0;
        if (along >= 0 && along <= 1 && std::abs(cross(piece, way)) <= segment_band() * length_of(piece))
            return Fixed(std::lround(start + (to.t - start) * along));
    }
    return point_near(point, to.at) ? std::optional(to.t) : std::nullopt;
}

static std::optional<SegmentHit> hit_segments_of(Shape& shape, const Shape& path, FixedPoint point)
{
    const std::vector<PathStep> steps = walk_shape_path(path, hit_flatness * view_pixel());
    for (size_t i = 0; i < steps.size(); ++i) {
        if (const auto t = segment_piece_hit(point, steps[i > 0 ? i - 1 : 0], steps[i]))
            return SegmentHit{{&shape, const_cast<Shape*>(&path), size_t(steps[i].segment)}, *t};
    }
    return std::nullopt;
}

static std::optional<SegmentHit> hit_shape_segments(Shape& shape, FixedPoint point, bool by_fill_rule)
{
    if (!is_around(point, shape.fixed_bounds, segment_band()))
        return std::nullopt;
    std::optional<SegmentHit> first;
    const bool counts = walk_shape_by_fill_rule(shape, [&](const Shape& path) {
        const auto hit = hit_segments_of(shape, path, point);
        first = first ? first : hit;
        return hit.has_value();
    });
    return counts || !by_fill_rule ? first : std::nullopt;
}

static std::optional<SegmentHit> find_segment(FixedPoint point, bool by_fill_rule)
{
    for (Shape* shape : editable_shapes()) {
        if (const auto hit = hit_shape_segments(*shape, point, by_fill_rule))
            return hit;
    }
    return std::nullopt;
}

std::optional<SegmentHit> find_segment_at(FixedPoint point) { return find_segment(point, false); }
std::optional<SegmentHit> find_segment_at_by_fill_rule(FixedPoint point) { return find_segment(point, true); }

Shape* find_filled_shape_at(FixedPoint point)
{
    const std::vector<Shape*> shapes = editable_shapes();
    const auto found = std::find_if(shapes.rbegin(), shapes.rend(), [&](const Shape* shape) {
        return shape->flags & shape_filled && fixed_rect_contains_point(point, shape->fixed_bounds) &&
               shape_contains_point_by_rule(point, *shape);
    });
    return found == shapes.rend() ? nullptr : *found;
}

bool shape_outline_hit(FixedPoint point, Shape& shape)
{
    return hit_points_of(shape, shape, point, false) ||
           (!(shape.flags & (object_hidden | object_locked)) && hit_shape_segments(shape, point, true));
}

}  // namespace canvora
