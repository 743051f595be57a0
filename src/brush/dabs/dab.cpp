#include "brush/dabs/dab.h"

#include "brush/dabs/dab_colors.h"
#include "brush/dabs/dab_walk.h"
#include "brush/dabs/dab_writers.h"
#include "brush/dabs/expressions.h"
#include "brush/dabs/methods.h"
#include "brush/dabs/wrapped_copies.h"
#include "brush/nozzles/nozzle_dabs.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/basics/random.h"
#include "picture/document/picture.h"

#include <algorithm>
#include <bit>

namespace canvora {

DabPaintParams dab_params;
StrokeState stroke;

void set_paint_color(uint32_t color) { dab_params.paint_color = color & 0xFFFFFF; }
void set_paint_color2(uint32_t color) { dab_params.second_color = color & 0xFFFFFF; }

static FixedPoint moved(FixedPoint point, int64_t dx, int64_t dy) { return {fixed_add(point.x, dx), fixed_add(point.y, dy)}; }

// Settings of damaged variants and scripts may lie outside.
static ScaledLevel dab_level(Fixed value, Fixed setting)
{
    return scaled_level(std::clamp(mtb_fixed_mul(value, setting), 0, fixed_one));
}

// Returns the index of one of `steps` steps: the first for 0, the last for 1.0.
static int step_at(Fixed value, int steps)
{
    return std::clamp(int((int64_t(value) * (steps - 1) + 0x8000) >> 16), 0, steps - 1);
}

// The stroke's spacing follows the nib.
static const Nib& take_nib(int size_index, int angle_index)
{
    const Nib& nib = dab_set.nibs[size_t(angle_index) * dab_set.size_steps + size_index];
    stroke.dab_size = nib.size;
    if (dab_set.angle_steps > 1)
        stroke.axes = nib.axes;
    return nib;
}

// Returns null when there is no dab set, or no direction yet for a dab that follows it.
static const Nib* select_nib(const DabState& dab)
{
    const BrushMethodSettings& method = current_brush.method;
    if (dab_set.nibs.empty())
        return nullptr;
    int size_index = 0, angle_index = 0;
    if (dab_set.size_steps > 1) {
        const Fixed value = evaluate_expression(method.size_expression, ExpressionUse::magnitude, dab);
        size_index = step_at(value, dab_set.size_steps);
    }
    if (dab_set.angle_steps > 1) {
        if (method.angle_expression == ExpressionSource::direction && dab.ux == 0 && dab.uy == 0)
            return nullptr;
        const Fixed value = evaluate_expression(method.angle_expression, ExpressionUse::half_turn, dab);
        angle_index = step_at(value, dab_set.angle_steps);
    }
    return &take_nib(size_index, angle_index);
}

struct PlacedMask {
    const DabMask& mask;
    DabPlace place;                     // of its origin
};

// The mask made for where the point lies between pixels.
static PlacedMask place_nib(const Nib& nib, FixedPoint point)
{
    const int n = nib.phases, shift = std::countr_zero(unsigned(n));
    const auto steps = [n](Fixed position) { return int((int64_t(position) * n + 0x8000) >> 16); };
    const int across = steps(point.x), down = steps(point.y);
    return {nib.masks[size_t((down & (n - 1)) * n + (across & (n - 1)))], {down >> shift, across >> shift}};
}

static FixedPoint jitter_dab_position(FixedPoint point, const DabState& dab)
{
    constexpr Fixed full_turn = 411'776;
    const BrushMethodSettings& method = current_brush.method;
    const Fixed angle = mtb_fixed_mul(random_u16(), full_turn);
    Fixed radius = mtb_fixed_mul(mtb_fixed_mul(random_u16(), method.jitter), stroke.dab_size);
    radius = mtb_fixed_mul(radius, evaluate_expression(method.jitter_expression, ExpressionUse::magnitude, dab));
    return moved(point, mtb_fixed_mul(radius, mtb_fraction_cos(angle) >> 14),
                 mtb_fixed_mul(radius, mtb_fraction_sin(angle) >> 14));
}

// Returns what changed of the picture; empty when the dab lies outside.
static Rect write_dab_copy(const PlacedMask& dab, FixedPoint point, Picture& target)
{
    const int top = dab.place.row - dab.mask.origin_row, left = dab.place.column - dab.mask.origin_column;
    const int bottom = top + dab.mask.height, right = left + dab.mask.width;
    if (top >= target.height || left >= target.width || bottom <= 0 || right <= 0)
        return {};
    dab_params.paper_color = current_picture ? uint32_t(current_picture->paper_color) : 0xFFFFFFFF;
    dab_params.clone_options = current_brush.method.clone_options;
    dab_params.pen.x = point.x;
    dab_params.pen.y = point.y;
    stroke.procs.write_dab(dab.mask, dab.place, target, dab_params);
    return make_rect(std::max(top, 0), std::max(left, 0), std::min(bottom, target.height),
                     std::min(right, target.width));
}

// `paint(offset, point, first)` for the dab and, on a picture that tiles, its copies. It returns what it changed.
template <typename Paint> static void paint_copies(FixedPoint point, int refresh_factor, Paint&& paint)
{
    for_each_wrapped_copy(*stroke.target, point.x >> 16, point.y >> 16, [&](CopyOffset offset, bool first) {
        const int64_t dx = int64_t(offset.columns) * fixed_one, dy = int64_t(offset.rows) * fixed_one;
        const Rect rect = paint(offset, moved(point, dx, dy), first);
        if (!mtb_empty_rect(rect))
            stroke.painted(rect, refresh_factor);
    });
}

static void paint_masks(const PlacedMask& dab, FixedPoint point, int refresh_factor)
{
    paint_copies(point, refresh_factor, [&](CopyOffset offset, FixedPoint at, bool) {
        const DabPlace place = {dab.place.row + offset.rows, dab.place.column + offset.columns};
        return write_dab_copy({dab.mask, place}, at, *stroke.target);
    });
}

static void paint_nozzle(FixedPoint point, const NozzleRanks& ranks, int refresh_factor)
{
    paint_copies(point, refresh_factor, [&](CopyOffset, FixedPoint at, bool first) {
        return draw_nozzle_element(*stroke.target, at, ranks, first);
    });
}

// Restores the colors that a dab has varied, for the next dab.
struct PaintColorScope {
    uint32_t color = dab_params.paint_color;
    ~PaintColorScope() { dab_params.paint_color = color; }
};

// Returns false if the brush takes its color from a clone source, and there is none.
static bool choose_dab_color(FixedPoint point)
{
    if (!current_brush.method.use_clone_color)
        return true;
    if (clone_source_picture)
        set_paint_color(clone_source_color(point));
    return clone_source_picture;
}

static DabState as_played(DabState dab)
{
    dab.point.x = fixed_add(dab.point.x, stroke.playback_offset.x);
    dab.point.y = fixed_add(dab.point.y, stroke.playback_offset.y);
    return dab;
}

// A wet brush lays nothing while a mask is current, and must not count as having laid wet paint.
static bool dabs_can_land() { return stroke.procs.write_dab && !(stroke.paints_wet && paints_a_mask()); }

// What the dabs of strokes and of bristles share, once nib, place and color are chosen. Returns false for a nozzle that
// can't choose its element before the stroke moves.
static bool lay_dab(const DabState& dab, const Nib& nib, FixedPoint point, Fixed grain, Fixed opacity, int refresh_factor)
{
    const BrushMethodSettings& method = current_brush.method;
    const auto value = [&](ExpressionSource source) {
        return evaluate_expression(source, ExpressionUse::magnitude, dab);
    };
    dab_params.grain = dab_level(value(method.grain_expression), grain);
    dab_params.opacity = dab_level(value(method.opacity_expression), opacity);
    dab_params.pen = dab.point;

    if (method.stroke_type == nozzle_stroke) {
        const std::optional<NozzleRanks> ranks = nozzle_ranks(dab);
        if (ranks)
            paint_nozzle(point, *ranks, refresh_factor);
        return ranks.has_value();
    }
    if (dabs_can_land()) {
        const PlacedMask placed = place_nib(nib, point);
        apply_color_expressions(dab, placed.place);
        // Some methods stain an image even without opacity. Smears and masks don't need the brush's color.
        if (stroke.mix_color != no_color_yet || stroke.procs.write_dab != write_dab_image)
            paint_masks(placed, point, refresh_factor);
        mix_color_toward_source(dab);
    }
    return true;
}

void paint_dab(const DabState& at)
{
    const BrushMethodSettings& method = current_brush.method;
    const PaintColorScope restore_color;
    const DabState dab = as_played(at);
    const Nib* nib = stroke.target ? select_nib(dab) : nullptr;
    if (!nib)
        return;
    FixedPoint point = {dab.point.x, dab.point.y};
    if (stroke.copy) {
        point = moved(point, mtb_fixed_mul(stroke.copy->offset.x, stroke.dab_size),
                      mtb_fixed_mul(stroke.copy->offset.y, stroke.dab_size));
        if (stroke.copy->color)
            set_paint_color(*stroke.copy->color);
    } else {
        if (!choose_dab_color(point))
            return;
        if (method.jitter > 0)
            point = jitter_dab_position(point, dab);
        if (!vary_dab_color())
            mix_expression_color(dab);
    }
    stroke.has_dab |= lay_dab(dab, *nib, point, method.grain, method.opacity, 1);
}

void lay_rake_dab(const DabState& at, uint32_t color, BristleDab& bristle)
{
    const PaintColorScope restore_color;
    const DabState dab = as_played(at);
    const Nib* nib = stroke.target ? select_nib(dab) : nullptr;
    if (!nib)
        return;
    bristle.size = nib->size;
    set_paint_color(color);
    mix_expression_color(dab);
    stroke.mix_color = bristle.carried_color;
    const auto fraction = [](Fixed level) { return std::clamp(level, 0, 0xFFFF); };
    lay_dab(dab, *nib, {dab.point.x, dab.point.y}, fraction(bristle.grain), fraction(bristle.opacity),
            current_brush.method.bristle_count);
    stroke.has_dab |= bristle.opacity > 0;      // the first one only shows where the bristle was in the air
    bristle.carried_color = stroke.mix_color;
}

// Settings that follow the clone source do so here too.
static AutoDab by_clone_source(AutoDab dab, FixedPoint point)
{
    const BrushMethodSettings& method = current_brush.method;
    const auto follows = [](ExpressionSource source) { return source == ExpressionSource::clone_source; };
    const std::array sources = {method.size_expression, method.angle_expression, method.grain_expression,
                                method.opacity_expression};
    if (!clone_source_picture ||
        !(std::ranges::any_of(sources, follows) || std::ranges::any_of(method.rank_expressions, follows)))
        return dab;
    const Fixed luminance = clone_source_luminance(point);
    if (follows(method.size_expression))
        dab.size = luminance;
    if (follows(method.angle_expression) && !dab.angle_given)
        dab.angle = luminance;
    if (follows(method.grain_expression))
        dab.grain = mtb_fixed_mul(dab.grain, luminance);
    if (follows(method.opacity_expression))
        dab.opacity = mtb_fixed_mul(dab.opacity, luminance);
    for (size_t i = 0; i < dab.ranks.size(); ++i)
        if (follows(method.rank_expressions[i]))
            dab.ranks[i] = mtb_fixed_mul(dab.ranks[i], luminance);
    return dab;
}

void paint_dab_at(FixedPoint point, const AutoDab& values)
{
    const BrushMethodSettings& method = current_brush.method;
    const PaintColorScope restore_color;
    if (!stroke.target || dab_set.nibs.empty())
        return;
    const AutoDab dab = by_clone_source(values, point);
    const Nib& nib = take_nib(step_at(dab.size, dab_set.size_steps), step_at(dab.angle, dab_set.angle_steps));
    if (!choose_dab_color(point))
        return;
    vary_dab_color();
    dab_params.grain = dab_level(dab.grain, method.grain);
    dab_params.opacity = dab_level(dab.opacity, method.opacity);
    dab_params.pen = {.time = dab.time, .pressure = fixed_one};

    if (method.stroke_type == nozzle_stroke)
        paint_nozzle(point, nozzle_ranks_from(dab.ranks), 1);
    else if (dabs_can_land())
        paint_masks(place_nib(nib, point), point, 1);
}

}  // namespace canvora
