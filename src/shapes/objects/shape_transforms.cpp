#include "shapes/objects/shape_transforms.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/basics/scaling.h"
#include "palettes/rulers/snapping.h"
#include "picture/document/object_selection.h"
#include "picture/undo/undo.h"
#include "platform/windows/events.h"
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shapes/paths/shape_changes.h"
#include "shell/commands/announce_bounds.h"

#include <utility>

namespace canvora {

namespace {

// The numbers name the undo steps.
enum TransformKind { scaling = 203, rotating = 204, skewing = 205 };

// x' = anchor.x + (x - anchor.x) xx + (y - anchor.y) xy, and y' likewise with yx and yy.
struct ShapeTransform {
    TransformKind kind = scaling;
    int32_t xx = fixed_one, xy = 0, yx = 0, yy = fixed_one;     // 16.16; of a rotation 2.30
    FixedPoint anchor = {};
    bool operator==(const ShapeTransform&) const = default;
};

FixedPoint map_point(const ShapeTransform& transform, FixedPoint point)
{
    const FixedPoint anchor = transform.anchor;
    if (transform.kind == scaling)
        return {scaled_place(point.x, anchor.x, transform.xx), scaled_place(point.y, anchor.y, transform.yy)};
    const int shift = transform.kind == rotating ? 30 : 16;
    // Each factor has at most 32 bits besides its sign, and one of them 31.
    const auto times = [&](int64_t distance, int64_t factor) { return ((distance * factor >> (shift - 1)) + 1) >> 1; };
    const int64_t x = int64_t(point.x) - anchor.x, y = int64_t(point.y) - anchor.y;
    return {fixed_add(anchor.x, times(x, transform.xx) + times(y, transform.xy)),
            fixed_add(anchor.y, times(x, transform.yx) + times(y, transform.yy))};
}

void record_transform(const ShapeTransform& t, bool scales_x = true, bool scales_y = true)
{
    if (t.kind == scaling)
        record_command("adjust_shape_handles", {scales_x, scales_y, t.xx, t.yy, t.anchor.x, t.anchor.y});
    else if (t.kind == rotating)        // its token has the matrix turned over
        record_command("rotate_shapes", {t.xx, t.yx, t.xy, t.yy, t.anchor.x, t.anchor.y});
    else
        record_command("skew_shapes", {t.xx, t.xy, t.yx, t.yy, t.anchor.x, t.anchor.y});
}

void map_shape_points(Shape& shape, const ShapeTransform& transform)
{
    for_each_shape_point(shape, [&](FixedPoint& point) { point = map_point(transform, point); });
    refresh_shape_bounds(*current_picture, shape);
}

bool play_transform(const PlayedToken& token, ShapeTransform transform)
{
    transform.anchor = played_corner(token.playback, transform.anchor);
    UndoRecord* record = begin_object_undo(*current_picture, transform.kind);
    for_each_selected_shape([&](Shape& shape) {
        note_shape_change(record, shape);
        update_shape_bounds(*current_picture, shape);
        map_shape_points(shape, transform);
    });
    finish_object_change(*current_picture);
    record_transform(transform);
    return true;
}

// Dragging. The undo step begins with the first move, and every move maps the points as they were at the press.

struct DraggedShape {
    Shape* shape;
    std::vector<std::vector<ControlPoint>> paths = {};      // in the order of walk_shape
};

struct Drag {
    const Picture* document = nullptr;
    uint32_t serial = 0;                // undo_step_serial; when that changes, the shapes may be gone
    int across = 0, down = 0;           // where the handle lies: -1 left or top, 0 middle, 1 right or bottom
    FixedRect bounds = {};
    FixedPoint press = {};
    Point pointer = {};                 // in the window
    ShapeTransform transform = {};
    std::vector<DraggedShape> shapes = {};      // empty until the first move
} drag;

Fixed ratio(int64_t a, int64_t b, Fixed otherwise) { return b == 0 ? otherwise : fixed_add(0, a * fixed_one / b); }

// None when the pointer's place gives no usable transform.
std::optional<ShapeTransform> transform_for(FixedPoint pointer, bool keeps_proportions)
{
    ShapeTransform transform = drag.transform;
    const FixedPoint anchor = transform.anchor;
    const int64_t width = int64_t(drag.bounds.max.x) - drag.bounds.min.x, height = int64_t(drag.bounds.max.y) - drag.bounds.min.y;
    const auto from_anchor = [&](FixedPoint p) { return FixedPoint{fixed_add(p.x, -int64_t(anchor.x)),
                                                                   fixed_add(p.y, -int64_t(anchor.y))}; };
    const FixedPoint now = from_anchor(pointer), before = from_anchor(drag.press);
    if (transform.kind == skewing) {
        const int64_t dx = int64_t(pointer.x) - drag.press.x, dy = int64_t(pointer.y) - drag.press.y;
        transform.xx = fixed_add(fixed_one, ratio(dx * drag.across, width, 0));
        transform.yx = ratio(dy * drag.across, width, 0);
        transform.xy = ratio(dx * drag.down, height, 0);
        transform.yy = fixed_add(fixed_one, ratio(dy * drag.down, height, 0));
        if (mtb_fixed_mul(transform.xx, transform.yy) == mtb_fixed_mul(transform.xy, transform.yx))
            return std::nullopt;
    } else if (pointer == anchor) {
        return std::nullopt;
    } else if (transform.kind == rotating) {
        const Fixed angle = mtb_fixed_atan2(now.x, now.y) - mtb_fixed_atan2(before.x, before.y);
        transform.xx = transform.yy = mtb_fraction_cos(angle);
        transform.yx = mtb_fraction_sin(angle);
        transform.xy = -transform.yx;
    } else {
        transform.xx = drag.across ? ratio(now.x, before.x, fixed_one) : fixed_one;
        transform.yy = drag.down ? ratio(now.y, before.y, fixed_one) : fixed_one;
        if (keeps_proportions && drag.across && drag.down) {
            Fixed& follower = width > height ? transform.yy : transform.xx;
            const int64_t size = std::abs(int64_t(width > height ? transform.xx : transform.yy));
            follower = fixed_add(0, follower < 0 ? -size : size);
        }
    }
    return transform;
}

void begin_step()
{
    UndoRecord* record = begin_object_undo(*current_picture, drag.transform.kind);
    drag.serial = undo_step_serial;
    for_each_selected_shape([&](Shape& shape) {
        note_shape_change(record, shape);
        DraggedShape& dragged = drag.shapes.emplace_back(DraggedShape{&shape});
        walk_shape(shape, [&](Shape& path) { dragged.paths.push_back(path.points); });
    });
}

bool drag_is_alive() { return current_picture && current_picture == drag.document && drag.serial == undo_step_serial; }

constexpr int16_t x_label = 591, y_label = 592, x_factor_label = 593, y_factor_label = 594, matrix_label = 597;
constexpr int16_t center_x_label = 595, center_y_label = 596;
constexpr ScriptField anchor_x = {FieldType::fixed, {}, value_row(center_x_label)};
constexpr ScriptField anchor_y = {FieldType::fixed, {}, value_row(center_y_label)};
constexpr ScriptField turn_entry = {FieldType::fraction, {-2, 1.99999}, value_row(matrix_label)};
constexpr ScriptField skew_entry = {FieldType::fixed, {}, value_row(matrix_label)};
constexpr std::string_view matrix_line =
    "matrix_xx %8.5f matrix_xy %8.5f matrix_yx %8.5f matrix_yy %8.5f anchor_x %8.5f anchor_y %8.5f";

constexpr ScriptCommand script_commands[] = {
    {"adjust_shape_handles", needs_document,
     "x_apply %d y_apply %d x_factor %8.5f y_factor %8.5f anchor_x %8.5f anchor_y %8.5f",
     {{FieldType::word, {0, 1}, on_off_row(x_label)}, {FieldType::word, {0, 1}, on_off_row(y_label)},
      {FieldType::fixed, {}, value_row(x_factor_label)}, {FieldType::fixed, {}, value_row(y_factor_label)}, anchor_x, anchor_y},
     [](const PlayedToken& t) {
         return play_transform(t, {scaling, t.number(0) ? t.number(2) : fixed_one, 0, 0, t.number(1) ? t.number(3) : fixed_one,
                                 {t.number(4), t.number(5)}});
     }},
    {"rotate_shapes", needs_document, matrix_line,
     {turn_entry, turn_entry, turn_entry, turn_entry, anchor_x, anchor_y},
     [](const PlayedToken& t) {
         return play_transform(t, {rotating, t.number(0), t.number(2), t.number(1), t.number(3), {t.number(4), t.number(5)}});
     }},
    {"skew_shapes", needs_document, matrix_line,
     {skew_entry, skew_entry, skew_entry, skew_entry, anchor_x, anchor_y},
     [](const PlayedToken& t) {
         return play_transform(t, {skewing, t.number(0), t.number(1), t.number(2), t.number(3), {t.number(4), t.number(5)}});
     }},
};

}  // namespace

bool press_shape_handle(Event& event, int handle)
{
    constexpr int across[] = {-1, -1, -1, 0, 1, 1, 1, 0}, down[] = {1, 0, -1, -1, -1, 0, 1, 1};
    drag = {current_picture, undo_step_serial, across[handle], down[handle]};
    for_each_selected_shape([](Shape& shape) { fixed_rect_union_into(shape.fixed_bounds, drag.bounds); });
    drag.press = window_point_to_picture_fixed(current_picture->view, event.where);
    drag.pointer = event.where;
    const auto [min, max] = drag.bounds;
    const TransformKind kind = !(event.modifiers & command_key) ? scaling : handle % 2 ? skewing : rotating;
    const auto opposite = [&](Fixed low, Fixed high, int side) {
        const Fixed middle = Fixed((int64_t(low) + high) / 2);
        return kind == rotating || (side == 0 && kind == scaling) ? middle : side < 0 ? high : low;
    };
    drag.transform = {.kind = kind, .anchor = {opposite(min.x, max.x, drag.across), opposite(min.y, max.y, drag.down)}};
    return drag.bounds != FixedRect{};
}

void drag_shape_handle(Event& event)
{
    if (!drag_is_alive() || std::exchange(drag.pointer, event.where) == event.where)
        return;
    Picture& document = *current_picture;
    const FixedPoint to = drag.transform.kind == rotating ? window_point_to_picture_fixed(document.view, event.where)
                                                          : snapped_picture_place(event.where);
    const auto transform = transform_for(to, event.modifiers & shift_key);
    if (!transform)
        return;
    if (drag.shapes.empty())
        begin_step();
    drag.transform = *transform;
    Rect covered;
    for (DraggedShape& dragged : drag.shapes) {
        update_shape_bounds(document, *dragged.shape);
        size_t index = 0;
        walk_shape(*dragged.shape, [&](Shape& path) { path.points = dragged.paths[index++]; });
        map_shape_points(*dragged.shape, drag.transform);
        mtb_union_rect(covered, dragged.shape->bounds, covered);
    }
    settle_object_bounds(document);
    announce_floater_bounds(covered);
}

void release_shape_handle(Event& event)
{
    drag_shape_handle(event);
    if (drag_is_alive() && !drag.shapes.empty())
        record_transform(drag.transform, drag.across != 0, drag.down != 0);
    drag = {};
    load_object_settings();
}

void register_shape_transforms()
{
    register_script_commands(script_commands);
}

}  // namespace canvora
