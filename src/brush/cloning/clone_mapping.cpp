#include "brush/cloning/clone_mapping.h"

#include "brush/cloning/clone_commands.h"
#include "brush/cloning/clone_markers.h"
#include "brush/settings/brush_settings.h"
#include "foundation/basics/fixed_math.h"
#include "picture/document/picture.h"
#include "picture/view/canvas_overlays.h"
#include "selection/fills/fill_source.h"
#include "shell/documents/documents.h"
#include "shell/tools/clone_source.h"

#include <algorithm>

namespace canvora {

CloneState clone_state;

// What is not a number lies far outside.
static int16_t cut_to_short(double value) { return value > -32768 ? int16_t(std::min(value, 32767.0)) : int16_t(-32768); }

static PlanePoint plane_point(Point point) { return {double(point.h), double(point.v)}; }
static ClonePoint clone_point_at(Point point) { return {point, plane_point(point)}; }

static PlaneQuad quad_of(const ClonePoints& points)
{
    return {points[0].exact, points[1].exact, points[2].exact, points[3].exact};
}

static double length_or_one(PlanePoint way)
{
    const double length = std::hypot(way.x, way.y);
    return length < 0.01 ? 1 : length;
}

// A point, and two more at the ends of `way` and of its perpendicular, which is mirrored by a `side` of -1.
static PlaneTriangle corner_at(PlanePoint point, PlanePoint way, double side = 1)
{
    return {point, point + way, point + side * PlanePoint{way.y, -way.x}};
}

static std::optional<AffineMap> affine_of_points(const CloneState& state)
{
    const auto triangle = [](const ClonePoints& points) {
        return PlaneTriangle{plane_point(points[0].whole), plane_point(points[1].whole), plane_point(points[2].whole)};
    };
    const PlaneTriangle source = triangle(state.source), destination = triangle(state.destination);
    const PlanePoint source_way = source[1] - source[0], way = destination[1] - destination[0];
    const double source_length = length_or_one(source_way), length = length_or_one(way);
    const PlaneTriangle from = corner_at(destination[0], way, state.type == clone_mirror ? -1 : 1);
    switch (state.type) {
    case clone_turn_and_scale: return solve_affine3(from, corner_at(source[0], source_way));
    case clone_scale: return solve_affine3(from, corner_at(source[0], source_length / length * way));
    case clone_turn: case clone_mirror: return solve_affine3(from, corner_at(source[0], length / source_length * source_way));
    default: return solve_affine3(destination, source);
    }
}

// The mapping of four points stays as it was.
static void reset_clone_mapping()
{
    clone_state.offset = clone_state.base_offset = {};
    clone_state.affine = {};
}

static void map_by_points(CloneState& state)
{
    if (state.type == clone_offset) {
        const Point source = state.source[0].whole, destination = state.destination[0].whole;
        state.offset = state.base_offset = {source.v - destination.v, source.h - destination.h};
    } else if (state.type == clone_bend) {
        state.bent_destination = bilinear_coefficients(quad_of(state.destination));
        state.bent_source = bilinear_coefficients(quad_of(state.source));
    } else if (state.type == clone_perspective) {
        state.to_square = quad_to_square(quad_of(state.destination));
        state.from_square = square_to_quad(quad_of(state.source));
    } else if (state.type != clone_normal) {
        state.affine = affine_of_points(state).value_or(AffineMap{});
    }
}

void build_clone_mapping()
{
    reset_clone_mapping();
    if (clone_state.destination_pending == 0 && clone_state.source_entered >= clone_state.point_count)
        map_by_points(clone_state);
    redraw_clone_source_previews();
    redraw_clone_points();
}

void restart_clone_points()
{
    clone_state.source_entered = 0;
    clone_state.destination_pending = clone_state.point_count;
}

// The last column or row of a source of that size.
static std::pair<int16_t, double> far_edge(int size)
{
    if (clone_source_picture != clone_state.pattern)
        return {int16_t(size - 1), size - 1};
    const int64_t unscaled = fixed_div((size - 1) * fixed_one, clone_state.pattern_scale);
    return {cut_to_short(double(((unscaled + 0x8000) >> 16) - 1)), fixed_to_real(unscaled) - 1};
}

ClonePoints clone_source_corners()
{
    const auto [right, exact_right] = far_edge(clone_source_picture->width);
    const auto [bottom, exact_bottom] = far_edge(clone_source_picture->height);
    return {{{}, {{0, right}, {exact_right, 0}}, {{bottom, right}, {exact_right, exact_bottom}},
                     {{bottom, 0}, {0, exact_bottom}}}};
}

void reset_clone_points()
{
    CloneState& state = clone_state;
    if (clone_source_picture) {
        state.source = clone_source_corners();
        state.source_entered = state.point_count;
        if (std::exchange(state.destination_pending, 0) > 0)
            state.destination = state.source;
    } else {
        restart_clone_points();
    }
    build_clone_mapping();
}

void use_clone_type(int wanted)
{
    constexpr int point_counts[] = {0, 1, 2, 2, 2, 2, 3, 4, 4};
    const CloneType type = wanted >= clone_offset && wanted <= clone_perspective ? CloneType(wanted) : clone_normal;
    const bool in_place = type == clone_normal;
    if (std::exchange(clone_source_in_place, in_place) != in_place && tracing_paper_on)
        invalidate_document_windows();
    current_brush.method.clone_type = clone_state.type = type;
    if (std::exchange(clone_state.point_count, point_counts[type]) != point_counts[type]) {
        reset_clone_points();
        clone_state.destination = clone_state.source;
    }
    build_clone_mapping();
}

bool bring_back_clone_sets(const CloneSets& sets)
{
    CloneSets& now = clone_state;
    if (sets.type == clone_normal || sets.type != now.type || sets.source_changes != now.source_changes)
        return false;
    now = sets;
    build_clone_mapping();
    return true;
}

void add_clone_source_point(Point point)
{
    CloneState& state = clone_state;
    if (state.type == clone_normal)
        set_clone_type(clone_offset);
    // Taking the source anew would end a set of destination points that is half given.
    const bool begins_set = state.source_entered == 0 || state.source_entered >= state.point_count;
    const bool destination_unfinished = state.destination_pending > 0 && state.type != clone_offset;
    if (begins_set && !destination_unfinished && clone_source_picture && clone_source_picture->window)
        set_clone_source_image(clone_source_picture);
    if (state.type == clone_offset)
        state.destination_pending = 1;  // the next stroke begins there
    if (begins_set)
        state.source_entered = 0;
    state.source[size_t(state.source_entered++)] = clone_point_at(point);
    build_clone_mapping();
}

void add_clone_dest_point(Point point)
{
    CloneState& state = clone_state;
    if (state.type == clone_normal) {
        restart_clone_points();
        return reset_clone_mapping();
    }
    const int left = state.destination_pending > 0 ? state.destination_pending : state.point_count;
    state.destination[size_t(state.point_count - left)] = clone_point_at(point);
    state.destination_pending = left - 1;
    build_clone_mapping();
}

void move_clone_point(ClonePoint& point, PlanePoint way)
{
    point.exact = point.exact + way;
    point.whole = {cut_to_short(point.exact.y), cut_to_short(point.exact.x)};
}

bool clone_tiles() { return current_brush.method.clone_options & clone_four_point_tiling; }

DabPlace map_clone_point(DabPlace place)
{
    const CloneState& state = clone_state;
    if (state.point_count == 0)
        return place;
    if (state.point_count == 1)
        return {place.row + state.offset.row, place.column + state.offset.column};
    const PlanePoint point = {double(place.column), double(place.row)};
    const PlanePoint mapped = state.type == clone_bend          ? map_bent(state, point, clone_tiles())
                              : state.type == clone_perspective ? map_in_perspective(state, point, clone_tiles())
                                                                : state.affine(point);
    // A whole result that rounding left just short of its value must not be cut to the one below.
    const auto cut = [](double value) { return cut_to_short(value + std::copysign(1e-9, value)); };
    return {cut(mapped.y), cut(mapped.x)};
}

}  // namespace canvora
