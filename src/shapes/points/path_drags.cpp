/*
 * Moves handles and segments by dragging, live or from a script. drag_handle, pull_corner_handles
 * and drag_curve_segment each build a PointDrag from a move and a finish function that capture the
 * state at the press. A move writes the captured points back before it applies the whole offset
 * since the press, so steps don't add up, and finish records at most one command for the drag. In
 * playback a handle change finds its point by a stored reference, while the other two hit the
 * recorded press position again, in a view of the recorded pixel size.
 */
#include "shapes/points/path_drags.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_selection.h"
#include "platform/windows/events.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "selection/floating/selection_paths.h"
#include "shapes/paths/shape_changes.h"
#include "shapes/points/curve_solver.h"
#include "shapes/points/point_geometry.h"
#include "shapes/points/point_scripts.h"

namespace canvora {

namespace {

constexpr int handle_step = 191, curve_step = 193, corner_step = 194;       // names of undo steps

// Handles

FixedPoint& control_of(const PointHit& handle)
{
    return handle.part == PointPart::first_control ? handle.point().control1 : handle.point().control2;
}

// The anchor that a handle belongs to, or the anchor itself.
PathPlace owner_of(const PointHit& hit)
{
    // A second control belongs to the next point. The remainder wraps round a closed path: with 4
    // points, the one stored at index 3 belongs to point 0.
    return {hit.shape, hit.path, (hit.index + (hit.part == PointPart::second_control)) % hit.path->points.size()};
}

// The other handle of a smooth point keeps pointing the opposite way.
void move_handle(const PointHit& handle, FixedPoint to, bool keeps_length)
{
    const PathPlace place = owner_of(handle);
    ControlPoint& owner = place.point();
    ControlPoint* previous = previous_point(*place.path, place.index);
    const bool incoming = handle.part == PointPart::second_control;
    FixedPoint* opposite = incoming ? &owner.control1 : previous ? &previous->control2 : nullptr;
    // The end of an open path starts no segment, so its control1 just holds the mirror image of
    // the incoming handle, whatever the corner flag or keeps_length says.
    if (incoming && !has_segment(owner))
        *opposite = mirrored(to, owner.anchor);
    else if (opposite && !(owner.flags & corner_point))
        *opposite = keeps_length ? turned_handle(*opposite, owner.anchor, offset_between(to, owner.anchor))
                                 : mirrored(to, owner.anchor);
    control_of(handle) = to;
}

struct WingChange {
    FixedPoint delta;
    bool corner = false;            // a smooth point becomes a corner, and a corner smooth
    bool preserve = true;           // the opposite handle keeps its length
    std::string reference = {};     // see point_path
};

void apply_wing_change(const PointHit& handle, const WingChange& change)
{
    // The flag has to change first, because move_handle reads it: a smooth point that becomes a
    // corner leaves its opposite handle alone, and a corner that becomes smooth takes it along.
    // Without `corner` the product is 0 and the flag stays.
    owner_of(handle).point().flags ^= change.corner * corner_point;
    move_handle(handle, moved_by(control_of(handle), change.delta), change.preserve);
}

void write_wing_change_token(Recording* only_or_null, const WingChange& change)
{
    // read_wing_change and describe_wing_change depend on this order: the offset, the two flags,
    // the length of the text, then the text without an end mark.
    ByteWriter body;
    write_field(body, FieldType::fixed, change.delta.x);
    write_field(body, FieldType::fixed, change.delta.y);
    write_field(body, FieldType::byte, change.corner);
    write_field(body, FieldType::byte, change.preserve);
    write_u32(body, uint32_t(change.reference.size()));
    body.bytes.insert(body.bytes.end(), change.reference.begin(), change.reference.end());
    const Token token = {TokenName("control_point_wing_change").code, 0, body.bytes};
    if (only_or_null)
        put_token(*only_or_null, token);
    else
        record_token(token);
}

// The reference is empty when the token is damaged.
WingChange read_wing_change(const Token& token)
{
    ByteReader in{token.body};
    // Braces evaluate their items from left to right, which these reads need; the arguments of a
    // function call have no such order.
    WingChange change = {{Fixed(read_u32(in)), Fixed(read_u32(in))}, read_u8(in) != 0, read_u8(in) != 0};
    const std::span<const uint8_t> text = read_bytes(in, read_u32(in));
    change.reference.assign(text.begin(), text.end());
    return change;
}

bool parse_wing_change(TextCursor& line, TokenName, Recording& out)
{
    constexpr double longest_reference = 100'000'000;
    WingChange change;
    int16_t corner = 0, preserve = 0;
    int32_t size = 0;
    if (!parse_fixed_param(line, "delta_x", change.delta.x) || !parse_fixed_param(line, "delta_y", change.delta.y) ||
        !parse_short_param(line, "corner", corner, {0, 1}) || !parse_short_param(line, "preserve", preserve, {0, 1}) ||
        !parse_long_param(line, "size", size, {0, longest_reference}) || !parse_string_data(line, size_t(size), change.reference))
        return false;
    change.corner = corner;
    change.preserve = preserve;
    write_wing_change_token(&out, change);
    return true;
}

bool write_wing_change(const Token& token, std::string& lines)
{
    const WingChange change = read_wing_change(token);
    std::string head = "control_point_wing_change delta_x ";
    write_number(head, fixed_to_real(change.delta.x), 8, 5);
    write_number(head += " delta_y ", fixed_to_real(change.delta.y), 8, 5);
    head += " corner " + std::to_string(change.corner) + " preserve " + std::to_string(change.preserve) + " size ";
    return write_string_data(lines, head, change.reference);
}

bool describe_wing_change(const Token& token, DescribeRows& rows)
{
    constexpr int16_t path_label = 121, across_label = 154, down_label = 155, corner_label = 725, preserve_label = 726;
    return describe_field(rows, FieldType::fixed, value_row(across_label)) &&
           describe_field(rows, FieldType::fixed, value_row(down_label))
        && describe_field(rows, FieldType::byte, on_off_row(corner_label))
        && describe_field(rows, FieldType::byte, on_off_row(preserve_label)) && describe_field(rows, FieldType::whole, {})
        && describe_data(rows, path_label, read_wing_change(token).reference.size());
}

bool play_wing_change(const PlayedToken& token)
{
    WingChange change = read_wing_change(token);
    // From here on the offset is in the playback's coordinates, and the token recorded below keeps
    // it that way.
    change.delta = played_way(token.playback, change.delta);
    const std::optional<PointPath> found = parse_point_path(change.reference);
    if (!found)
        return false;
    const PointHit handle = {{found->shape, found->path, size_t(found->first)}, PointPart(found->second)};
    // The reference comes from the script, so the handle is checked before it is used. A negative
    // index turns into a huge size_t and fails the first test, an anchor is refused, and a second
    // control needs a next point to belong to.
    const bool exists = handle.index < handle.path->points.size() &&
                        (handle.part == PointPart::first_control ||
                         (handle.part == PointPart::second_control && next_point(*handle.path, handle.index)));
    if (!exists) {
        show_message(no_such_object);
        return false;
    }
    begin_point_edit(handle_step, *handle.shape);
    select_only_point(owner_of(handle));
    change_shape(*handle.shape, [&] { apply_wing_change(handle, change); });
    write_wing_change_token(nullptr, change);
    finish_object_change(*current_picture);
    return true;
}

// The corner tool

void pull_handles_out(const PathPlace& place, FixedPoint to)
{
    // Under three view pixels in both directions, the handle snaps back to the anchor. With a
    // pixel of 0.5 the limit is 1.5: a pull of 1.4 by 1.0 retracts it, one of 1.4 by 1.6 doesn't.
    // An anchor mirrored in itself stays put, so the incoming handle retracts too.
    const double retracts_within = 3.0 * view_pixel();
    ControlPoint& point = place.point();
    const Offset pulled = offset_between(point.anchor, to);
    point.control1 = std::abs(pulled.x) < retracts_within && std::abs(pulled.y) < retracts_within ? point.anchor : to;
    if (ControlPoint* previous = previous_point(*place.path, place.index))
        previous->control2 = mirrored(point.control1, point.anchor);
}

std::optional<PointDrag> pull_corner_handles(FixedPoint press)
{
    const std::optional<PointHit> hit = hit_point_or_handle(press);
    if (!hit)
        return std::nullopt;
    const bool on_anchor = hit->part == PointPart::anchor;
    // Begun at the press, unlike in the other drags, because a click on a handle already switches
    // the corner flag.
    begin_point_edit(corner_step, *hit->shape);
    select_only_point(owner_of(*hit));
    owner_of(*hit).point().flags ^= !on_anchor * corner_point;
    // `before` is copied after the selection and the flag have changed, so writing it back keeps
    // both.
    const auto move = [=, hit = *hit, before = hit->path->points](FixedPoint to) {
        change_shape(*hit.shape, [&] {
            hit.path->points = before;
            if (to != press)
                on_anchor ? pull_handles_out(hit, to) : move_handle(hit, to, false);
        });
        return true;
    };
    const ControlPoint* previous = previous_point(*hit->path, hit->index);
    // Here the point's control1 belongs to no segment. Its final value comes from the incoming
    // handle as it was at the press, so it is worked out before any move.
    const bool at_end = on_anchor && previous && !has_segment(hit->point());
    const FixedPoint end_handle = at_end ? mirrored(previous->control2, hit->point().anchor) : FixedPoint{};
    const auto finish = [=, hit = *hit](FixedPoint end) {
        change_shape(*hit.shape, [&] {
            if (at_end)
                hit.point().control1 = end_handle;
        });
        // The pixel size goes along because playback needs it for the same hit and the same
        // retracting distance.
        record_command("corner_click", {press.x, press.y, end.x, end.y, view_pixel()});
    };
    return PointDrag{press, move, finish, true};
}

// Segments

std::optional<SegmentHit> find_segment_inside(FixedPoint press)
{
    // A t of 0 or fixed_one is an anchor, not the inside of a segment.
    const std::optional<SegmentHit> hit = find_segment_at(press);
    return hit && hit->t > 0 && hit->t < fixed_one && next_point(*hit->path, hit->index) ? hit : std::nullopt;
}

// The mark also keeps the shape of a straight segment selected, whose handles lie hidden on its anchors.
void mark_only_segment(const SegmentHit& hit)
{
    clear_all_point_marks(*current_picture);
    hit.point().flags |= handles_shown;
    update_shape_bounds(*current_picture, *hit.shape);
}

// `before` are the path's points at the press. Returns false when the curve can't follow so far.
bool move_curve_segment(const SegmentHit& hit, const std::vector<ControlPoint>& before, FixedPoint offset)
{
    const size_t next = (hit.index + 1) % before.size();
    const ControlPoint& from = before[hit.index];
    const CurveSegment curve = {from.anchor, from.control1, from.control2, before[next].anchor};
    const bool straight = curve.control1 == curve.start && curve.control2 == curve.end;
    // A straight segment skips the solver, which would have no handle to stretch, and is shifted
    // whole with its two anchors below. A zero offset skips it too and gives back the curve as it
    // was at the press.
    const std::optional<CurveSegment> bent = straight || offset == FixedPoint{} ? curve : solve_curve_drag(curve, hit.t, offset);
    // Nothing has been changed yet, so the segment stays as the last step that worked left it.
    if (!bent)
        return false;
    change_shape(*hit.shape, [&] {
        hit.path->points = before;
        hit.point().control1 = bent->control1;
        hit.point().control2 = bent->control2;
        if (straight) {
            move_anchor(*hit.path, hit.index, offset_between({}, offset));
            move_anchor(*hit.path, next, offset_between({}, offset));
        }
    });
    return true;
}

bool play_curve_move(const PlayedToken& token)
{
    // Has to live until the end, since the hit and the recorded view_pixel() both depend on the
    // recorded view.
    const RecordedView view(played_length(token.playback, token.number(4)));
    const FixedPoint from = played_point(token, 0), to = played_point(token, 2);
    if (const std::optional<SegmentHit> hit = find_segment_inside(from)) {
        begin_point_edit(curve_step, *hit->shape);
        mark_only_segment(*hit);
        // A copy, because the function writes into these same points. When the curve can't follow,
        // the shape stays as it was and the command is still recorded.
        move_curve_segment(*hit, std::vector(hit->path->points), fixed_offset(from, to));
        record_command("curve_move", {from.x, from.y, to.x, to.y, view_pixel()});
        finish_object_change(*current_picture);
    }
    return true;
}

constexpr ScriptCommand script_commands[] = {
    {"control_point_wing_change", needs_document, "", {}, play_wing_change, parse_wing_change, write_wing_change,
     describe_wing_change},
    {"corner_click", needs_document, "start_x %8.5f start_y %8.5f end_x %8.5f end_y %8.5f view_pixel %8.5f",
     {press_x_field, press_y_field, x_field, y_field, pixel_field},
     [](const PlayedToken& token) {
         const RecordedView view(played_length(token.playback, token.number(4)));
         play_point_drag(pull_corner_handles(played_point(token, 0)), played_point(token, 2));
         return true;
     }},
    {"curve_move", needs_document, "fromx %8.5f fromy %8.5f tox %8.5f toy %8.5f view_pixel %8.5f",
     {press_x_field, press_y_field, x_field, y_field, pixel_field}, play_curve_move},
};

}  // namespace

PointDrag drag_handle(const PointHit& handle, const Event& press)
{
    select_only_point(owner_of(handle));
    record_point_selection();
    const FixedPoint start = control_of(handle);
    const bool corner = press.modifiers & control_key, preserve = !(press.modifiers & shift_key);
    // Shared by move and finish, which are copied into the drag. The undo step waits for the first
    // move, so a click without Control leaves neither a step nor a token.
    const auto begun = std::make_shared<bool>();
    const auto move = [=, before = handle.path->points](FixedPoint to) {
        if (!std::exchange(*begun, true))
            begin_point_edit(handle_step, *handle.shape);
        change_shape(*handle.shape, [&] {
            handle.path->points = before;
            apply_wing_change(handle, {fixed_offset(start, to), corner, preserve});
        });
        return true;
    };
    const auto finish = [=](FixedPoint end) {
        if (*begun)
            write_wing_change_token(nullptr, {fixed_offset(start, end), corner, preserve,
                                              point_path(*handle.path, int(handle.index), int(handle.part))});
    };
    // A Control press switches the corner at once, with a zero offset. Later moves start from
    // `before`, which still has the old flag, so it is switched once and not back and forth at
    // every step.
    if (corner)
        move(start);
    // Offsets count from the handle's own position, not from the press.
    return {start, move, finish, true};
}

std::optional<PointDrag> drag_curve_segment(FixedPoint press)
{
    const std::optional<SegmentHit> hit = find_segment_inside(press);
    if (!hit)
        return std::nullopt;
    // Marked before the points are copied for `move`; otherwise each step would write the mark
    // away.
    mark_only_segment(*hit);
    record_point_selection();
    const auto begun = std::make_shared<bool>();
    const auto move = [=, before = hit->path->points](FixedPoint to) {
        if (!std::exchange(*begun, true))
            begin_point_edit(curve_step, *hit->shape);
        return move_curve_segment(*hit, before, fixed_offset(press, to));
    };
    const auto finish = [=](FixedPoint end) {
        if (*begun)
            record_command("curve_move", {press.x, press.y, end.x, end.y, view_pixel()});
    };
    return PointDrag{press, move, finish};
}

void register_path_drags()
{
    register_script_commands(script_commands);
    // A press that hits neither an anchor nor a handle hands an empty drag to track_point_drag.
    set_point_tool(reshape_segment_tool, [](Event& event) {
        return track_point_drag(event, pull_corner_handles(pointer_in_picture(event)));
    });
}

}  // namespace canvora
