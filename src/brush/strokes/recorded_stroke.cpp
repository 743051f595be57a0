#include "brush/strokes/recorded_stroke.h"

#include "brush/cloning/clone_dabs.h"
#include "brush/dabs/dab_colors.h"
#include "brush/dabs/methods.h"
#include "brush/strokes/rake.h"
#include "brush/strokes/stroke.h"
#include "brush/strokes/stroke_dabs.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/basics/random.h"
#include "picture/document/picture.h"

namespace canvora {

RecordedStroke recorded_stroke;
bool record_stroke_mode = false, stroke_playback_mode = false;

static FixedPoint minus(FixedPoint a, FixedPoint b) { return {fixed_add(a.x, -int64_t(b.x)), fixed_add(a.y, -int64_t(b.y))}; }
static FixedPoint place_of(const StrokePoint& point) { return {point.x, point.y}; }

void clear_stroke_buffer()
{
    recorded_stroke = {};
    recorded_stroke.points.reserve(max_recorded_points);
}

void keep_stroke_point(const StrokePoint& point)
{
    if (stroke.keeping == StrokeState::Keeping::for_copies || recorded_stroke.points.size() < max_recorded_points)
        recorded_stroke.points.push_back(point);
}

void center_recorded_stroke()
{
    if (recorded_stroke.points.empty())
        return;
    FixedRect bounds;
    for (const StrokePoint& point : recorded_stroke.points)
        fixed_rect_add_point(place_of(point), bounds);
    const FixedPoint center = {Fixed((int64_t(bounds.min.x) + bounds.max.x) / 2),
                               Fixed((int64_t(bounds.min.y) + bounds.max.y) / 2)};
    for (StrokePoint& point : recorded_stroke.points) {
        const FixedPoint centered = minus(place_of(point), center);
        point.x = centered.x;
        point.y = centered.y;
    }
    recorded_stroke.center = center;
    recorded_stroke.bounds = {minus(bounds.min, center), minus(bounds.max, center)};
}

Rect recorded_stroke_bounds()
{
    const auto [min, max] = recorded_stroke.bounds;
    return make_rect(round_fixed(min.y) - 1, round_fixed(min.x) - 1, round_fixed(max.y) + 1, round_fixed(max.x) + 1);
}

static bool can_replay()
{
    return !recorded_stroke.points.empty() && (!current_brush.method.use_clone_color || clone_source_picture);
}

void replay_recorded_stroke(FixedPoint position, const std::optional<DabCopy>& copy)
{
    replay_stroke_points(recorded_stroke.points, position, copy);
}

void replay_stroke_points(std::span<const StrokePoint> points, FixedPoint position, const std::optional<DabCopy>& copy)
{
    if (points.empty() || !can_replay())
        return;
    struct Replay {
        ~Replay()
        {
            stroke.playback_offset = {};
            stroke.copy.reset();
        }
    } replay;
    stroke.playback_offset = position;
    stroke.copy = copy;
    stroke_first_point(points.front());
    for (const StrokePoint& point : points.subspan(1))
        stroke_to_point(point);
    paint_tap();
}

void replay_multi_stroke(FixedPoint position, FixedPoint color_point)
{
    constexpr Fixed full_turn = 411'776;
    const BrushMethodSettings& method = current_brush.method;
    if (!can_replay())
        return;
    begin_clone_stroke(color_point);
    stroke.dab_size = current_brush.dab.max_size;
    const uint32_t color = method.use_clone_color ? clone_source_color(color_point) & 0xFFFFFF : dab_params.paint_color;
    for (int i = 0; i < std::min<int>(method.bristle_count, max_bristles); ++i) {
        const Fixed angle = mtb_fixed_mul(random_u16(), full_turn);
        const Fixed radius = mtb_fixed_mul(random_deviation(), method.jitter);
        const FixedPoint offset = {mtb_fixed_mul(radius, mtb_fraction_cos(angle) >> 14),
                                   mtb_fixed_mul(radius, mtb_fraction_sin(angle) >> 14)};
        replay_recorded_stroke(position, DabCopy{offset, varied_color(color)});
    }
}

void stamp_recorded_stroke(FixedPoint point, bool centered)
{
    if (!can_replay())
        return;
    const FixedPoint position = centered ? point : minus(point, place_of(recorded_stroke.points.front()));
    if (current_brush.method.stroke_type == multi_stroke)
        replay_multi_stroke(position, point);
    else
        replay_recorded_stroke(position);
    spread_wet_paint();
}

void play_recorded_stroke(FixedPoint point, bool centered)
{
    if (!can_replay() || !begin_automatic_painting(stroke_undo_name))
        return;
    stamp_recorded_stroke(minus(point, stroke.origin), centered);
    end_automatic_painting();
}

}  // namespace canvora
