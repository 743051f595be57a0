/*
 * Lays the dabs of a brush with many bristles. begin_rake_stroke must come first: it fills the
 * shared `rake` with bristles spaced evenly round a cylinder. Each rake_stroke_to then rolls the
 * cylinder if the brush asks for it, works out where the bristles are and which of them touch, and
 * paints their ways with begin_bristle and advance_bristle. A bristle keeps its last state, so its
 * dabs and colour run on from one segment to the next. With one `rake` for all, only one stroke
 * can be under way.
 */
#include "brush/strokes/rake.h"

#include "brush/cloning/clone_dabs.h"
#include "brush/cloning/clone_mapping.h"
#include "brush/dabs/dab_colors.h"
#include "brush/strokes/stroke_dabs.h"
#include "foundation/basics/fixed_math.h"
#include "picture/compositing/sampling.h"
#include "picture/document/picture.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace canvora {

namespace {

constexpr Fixed quarter_turn = 102'944, half_turn = 205'888, full_turn = 411'776;

// A bristle at one moment. A segment is painted by moving the previous state towards the new one.
struct BristleState {
    StrokePoint point;
    bool in_contact = false;
    Fixed velocity = 0;
    BristleDab dab;
};

struct RakeBristle {
    Fixed angle = 0;                    // its place round the cylinder
    uint32_t color = 0;                 // that it was loaded with
    bool started = false;               // it has laid a dab since it last came into contact
    std::optional<Fixed> until_next;    // pixels; unknown until it moves
    BristleState previous;
};

struct Rake {
    std::array<RakeBristle, max_bristles> bristles;
    size_t count = 0;
    StrokePoint last_point;
    Fixed direction = 0, turn = 0;
};
Rake rake;

Fixed way(Fixed from, Fixed to) { return fixed_add(to, -int64_t(from)); }
Fixed distance(const StrokePoint& a, const StrokePoint& b) { return fixed_hypot(way(a.x, b.x), way(a.y, b.y)); }

// Corrects by one full turn at most, so the angle must lie within one and a half turns of 0.
Fixed within_half_turn(Fixed angle)
{
    return angle > half_turn ? angle - full_turn : angle < -half_turn ? angle + full_turn : angle;
}

// Where the point is painted.
DabPlace nearest_pixel(const StrokePoint& point)
{
    return {round_fixed(int64_t(point.y) + stroke.playback_offset.y), round_fixed(int64_t(point.x) + stroke.playback_offset.x)};
}

// A clone brush without a source loads paint like any other. The average spans the whole rake, as
// all bristles start from this one colour.
uint32_t color_to_load(const StrokePoint& point, Fixed width)
{
    if (!current_brush.method.use_clone_color || !clone_source_picture)
        return color_dipped_at(nearest_pixel(point), dab_params.paint_color);
    const DabPlace place = map_clone_point(place_for_cloning(nearest_pixel(point)));
    return average_picture_pixels(*clone_source_picture, place.column, place.row, width,
                                  clone_source_picture == stroke.target) & 0xFFFFFF;
}

// The first dab lies where the bristle was still in the air, so it has neither grain nor opacity.
void begin_bristle(RakeBristle& bristle)
{
    BristleState& state = bristle.previous;
    const DabPlace place = nearest_pixel(state.point), in_source = place_for_cloning(place);
    // Coming down again, a bristle gets a full step to its next dab, whatever was left when it
    // lifted.
    bristle.until_next.reset();
    if (!current_brush.method.use_clone_color)
        state.dab.carried_color = color_dipped_at(place, bristle.color);
    else if (clone_source_picture)
        state.dab.carried_color = get_picture_pixel(*clone_source_picture, in_source.column, in_source.row) & 0xFFFFFF;
    else
        return;
    lay_rake_dab({state.point}, state.dab.carried_color, state.dab);
}

// Walks the previous state towards `to` and lays dabs on the way. Grain and opacity change along
// with the position, which fades a bristle in as it lands and out as it lifts.
void advance_bristle(RakeBristle& bristle, BristleState& to)
{
    BristleState& at = bristle.previous;
    Fixed length = distance(at.point, to.point);
    if (length == 0)
        return;
    const int64_t ticks = int64_t(to.point.time) - at.point.time;
    to.velocity = ticks > 0 ? Fixed(length / ticks) : at.velocity;
    // The bearing goes the short way round: from 0xF000 to 0x1000 the start becomes -0x1000 and
    // the change 0x2000. This must come before the rates are worked out.
    const int32_t turn = way(at.point.bearing, to.point.bearing);
    at.point.bearing += turn > 0x8000 ? 0x10000 : turn < -0x8000 ? -0x10000 : 0;

    const auto per_pixel = [length](int32_t from, int32_t end) { return mtb_fixed_div(way(from, end), length); };
    const Fixed ux = per_pixel(at.point.x, to.point.x), uy = per_pixel(at.point.y, to.point.y);
    const Fixed acceleration = per_pixel(at.velocity, to.velocity);
    const struct { int32_t& value; Fixed rate; } changes[] = {
        {at.point.x, ux}, {at.point.y, uy},
        {at.point.pressure, per_pixel(at.point.pressure, to.point.pressure)},
        {at.point.tilt, per_pixel(at.point.tilt, to.point.tilt)},
        {at.point.bearing, per_pixel(at.point.bearing, to.point.bearing)},
        {at.dab.grain, per_pixel(at.dab.grain, to.dab.grain)},
        {at.dab.opacity, per_pixel(at.dab.opacity, to.dab.opacity)},
    };

    Fixed stretch = nib_stretch(ux, uy), step = dab_step(stretch, at.dab.size);
    Fixed until_next = bristle.until_next.value_or(step);
    while (length >= until_next && !stroke_is_stopped()) {
        for (const auto& [value, rate] : changes)
            value = fixed_add(value, fixed_mul(rate, until_next));
        at.velocity = fixed_add(at.velocity, acceleration);
        lay_rake_dab({at.point, at.velocity, ux, uy}, bristle.color, at.dab);
        if (dab_set.angle_steps > 1)
            stretch = nib_stretch(ux, uy);
        if (dab_set.nibs.size() > 1)
            step = dab_step(stretch, at.dab.size);
        length -= std::exchange(until_next, step);
    }
    // The rest carries over: with a length of 10, 3 until the next dab and steps of 4, dabs fall
    // at 3 and 7, and the next segment lays one after 1 pixel.
    bristle.until_next = until_next - length;
}

// From 170 to -170 degrees is a change of 20, not -340; a turn amount of 0.5 rolls the rake by 10.
void roll_rake(Fixed direction)
{
    const Fixed change = within_half_turn(direction - std::exchange(rake.direction, direction));
    rake.turn = within_half_turn(fixed_add(rake.turn, mtb_fixed_mul(current_brush.method.rake_turn_amount, change)) % full_turn);
}

}  // namespace

// With a scale of 2.0 and a size of 10, the rake is 20 wide, or 10 at half pressure if its
// bristles spread.
Fixed rake_width(Fixed pressure)
{
    const BrushMethodSettings& method = current_brush.method;
    const Fixed width = mtb_fixed_mul(method.rake_brush_scale, current_brush.dab.max_size);
    return method.spread_bristles ? mtb_fixed_mul(width, pressure) : width;
}

void begin_rake_stroke(const StrokePoint& point)
{
    const Fixed width = rake_width(point.pressure);
    const uint32_t color = color_to_load(point, width);
    const int count = std::clamp<int>(current_brush.method.bristle_count, 0, max_bristles);
    rake.count = size_t(count);
    rake.last_point = point;
    rake.direction = rake.turn = 0;
    for (int i = 0; i < count; ++i) {
        // Eight bristles stand 45 degrees apart. All start at the pen's point, not in their
        // places, so an outer one can miss the first segment: at an offset of 10 and a pen way of
        // 3 it moves 10.4 pixels, over the limit of 6.
        rake.bristles[size_t(i)] = {.angle = mtb_fraction_mul(full_turn, mtb_fraction_div(i, count)),
                                    .color = varied_color(color),
                                    .until_next = {},
                                    .previous = {.point = point, .dab = {.size = width}}};
    }
}

void rake_stroke_to(const StrokePoint& point, Fixed direction)
{
    const BrushMethodSettings& method = current_brush.method;
    const int64_t pen_way = distance(std::exchange(rake.last_point, point), point);
    if (method.rake_turn_amount != 0)
        roll_rake(direction);
    // Pressure either spreads the bristles or brings more of them down.
    const Fixed width = rake_width(point.pressure);
    const Fixed contact = method.spread_bristles ? method.rake_contact_angle
                                                 : mtb_fixed_mul(method.rake_contact_angle, point.pressure);
    // stops below 2, so that an eighth of a turn always touches
    const Fraction widening = mtb_fraction_div(quarter_turn, contact);
    const Fraction sine = mtb_fraction_sin(direction), cosine = mtb_fraction_cos(direction);

    for (RakeBristle& bristle : std::span(rake.bristles).first(rake.count)) {
        // Stretches the contact angle to a quarter turn. With a contact of 60 degrees the widening
        // is 1.5: a bristle at 40 gets 60 and can touch, one at 70 gets 105 and can't.
        const Fixed angle = within_half_turn(bristle.angle - rake.turn), side = mtb_fraction_mul(angle, widening);
        const Fixed offset = mtb_fixed_mul(width, method.spread_bristles ? side : angle);
        BristleState now = {.point = point, .velocity = bristle.previous.velocity, .dab = {}};
        // The row stands at right angles to the stroke: at direction 0, along x, the offset is all
        // in y.
        now.point.x = fixed_add(point.x, -int64_t(mtb_fraction_mul(offset, sine)));
        now.point.y = fixed_add(point.y, mtb_fraction_mul(offset, cosine));
        // A bristle that a sharp turn swings round leaves the paper.
        now.in_contact = std::abs(side) <= quarter_turn && distance(bristle.previous.point, now.point) <= 2 * pen_way;
        if (now.in_contact) {
            // A soft edge follows the cosine: full at the underside, half at a side of 60 degrees,
            // nothing at a quarter turn.
            const Fraction part = method.flags & method_soft_bristle_edge ? mtb_fraction_cos(side) : fraction_one;
            now.dab.grain = mtb_fraction_mul(method.grain, part);
            now.dab.opacity = mtb_fraction_mul(method.opacity, part);
        }
        // One end in contact is enough, so that landing and lifting are painted too.
        const bool paints = now.in_contact || bristle.previous.in_contact;
        if (paints && !bristle.started)
            begin_bristle(bristle);
        if (paints)
            advance_bristle(bristle, now);
        bristle.started = paints;
        // `now` began with an empty dab: without this the bristle would lose the colour it
        // carries.
        now.dab.carried_color = bristle.previous.dab.carried_color;
        bristle.previous = now;
    }
}

}  // namespace canvora
