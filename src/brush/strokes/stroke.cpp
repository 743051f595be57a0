#include "brush/strokes/stroke.h"

#include "brush/cloning/clone_dabs.h"
#include "brush/cloning/clone_markers.h"
#include "brush/paper/wet_layer.h"
#include "brush/strokes/recorded_stroke.h"
#include "brush/strokes/stroke_dabs.h"
#include "brush/strokes/stroke_tokens.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/masks.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/undo/undo.h"
#include "picture/view/canvas_overlays.h"
#include "picture/view/canvas_redraw.h"
#include "platform/base/time.h"
#include "platform/windows/windows.h"
#include "script/recorder/playback.h"
#include "selection/outlines/contour_cells.h"
#include "selection/state/frisket_rendering.h"
#include "selection/state/selection_changes.h"
#include "shell/preferences/preferences.h"

#include <utility>

namespace canvora {

using Keeping = StrokeState::Keeping;

// The undo step that a stroke left unfinished for the next one.
struct SharedStep {
    UndoRecord* record = nullptr;
    const Picture* target = nullptr;
    const Mask* mask = nullptr;
    uint32_t serial = 0;
    bool wet = false;
    bool operator==(const SharedStep&) const = default;
};
static std::optional<SharedStep> shared_step;

// Top bytes that were painted no longer follow from outlines.
static void adopt_painted_selection(const Rect& painted)
{
    Picture& target = *stroke.target;
    if (&target == stroke.document) {
        const Rect selected = find_selection_bounds(target.image, painted);
        if (mtb_empty_rect(selected))
            return;
        refresh_selection_controls();       // where nothing was selected, it waits for Reselect
        free_object_paths(target);
        retrace_selection_marquee(&selected);
        refresh_selection_controls();
        invalidate_picture_rect(target, target.selection.selection_bounds);
    } else {
        free_object_paths(target);
        target.selection.pixel_selection = true;
        target.selection.selection_bounds = whole_picture(target);
        invalidate_picture_rect(*stroke.document, target.bounds);
    }
}

// Between its points a script may do anything: undo, begin other steps, take a wet brush. The
// record and the target of the stroke may then be gone.
static bool was_interrupted() { return stroke.undo_step != undo_step_serial || stroke_target_has_changed(); }

// If the target went with the old frame, the next point finds the stroke interrupted.
void continue_stroke_on_new_frame()
{
    if (stroke.is_open && stroke.target && !stroke_target_has_changed())
        prepare_stroke_undo();
}

// What appears on the screen

struct StrokeNoise {
    NoisePlace others = noise_place();
    StrokeNoise() { set_noise_place(stroke.noise); }
    ~StrokeNoise()
    {
        stroke.noise = noise_place();
        set_noise_place(others);
    }
};

void flush_stroke_damage()
{
    stroke.damage.dabs = 0;
    stroke.damage.drawn_at = mtb_tick_count();
    Rect rect = std::exchange(stroke.damage.unseen, {});
    if (mtb_empty_rect(rect))
        return;
    Picture &document = *stroke.document, *target = stroke.target;
    offset_rect(rect, stroke.origin.x >> 16, stroke.origin.y >> 16);
    plugin_hooks.update_floaters(document, target == &document ? nullptr : target, rect);
    const NoisePlace place = noise_place();
    draw_changed_rect(document, rect);
    set_noise_place(place);
}

void set_stroke_points_waiting(bool waiting) { stroke.damage.points_wait = waiting; }

// What holds wet paint is shown as such, and dries.
static void note_wet_paint(WetLayer& wet, const Rect& rect)
{
    if (!wet.plane.table)
        return;
    wet.active_rect = wet.holds_paint ? wet.active_rect : Rect{};
    mtb_union_rect(wet.active_rect, rect, wet.active_rect);
    wet.holds_paint = true;
}

static void add_dab_damage(const Rect& rect, int factor)
{
    constexpr int dabs_unseen = 7, ticks_unseen = 5;
    if (stroke.paints_wet)
        note_wet_paint(stroke.target->wet, rect);
    StrokeDamage& damage = stroke.damage;
    mtb_union_rect(damage.all, rect, damage.all);
    mtb_union_rect(damage.unseen, rect, damage.unseen);
    const bool many = ++damage.dabs > dabs_unseen * factor && !damage.points_wait;
    if (many || mtb_tick_count() - damage.drawn_at > ticks_unseen)
        flush_stroke_damage();
}

// The stroke

static bool lacks_clone_source() { return current_brush.method.use_clone_color && !clone_source_picture; }

static StrokePoint record_point(StrokePoint point)
{
    point.x = fixed_add(point.x, -int64_t(stroke.origin.x));
    point.y = fixed_add(point.y, -int64_t(stroke.origin.y));
    return record_stroke_point(point);
}

static SharedStep step_of_stroke(UndoRecord* record)
{
    return {record, stroke.target, stroke.mask, undo_step_serial, stroke.paints_wet};
}

static void begin_painting(int undo_name = stroke_undo_name)
{
    const std::optional<SharedStep> offered = std::exchange(shared_step, std::nullopt);
    begin_stroke_target();
    if (lacks_clone_source())
        stroke.target = nullptr;
    if (!stroke.target)
        return;
    stroke.damage = {};
    stroke.damage.drawn_at = mtb_tick_count();
    stroke.painted = add_dab_damage;
    // Between two strokes a script may have done anything, so all must be as the first one left it.
    if (offered && *offered == step_of_stroke(offered->record))
        stroke.undo = offered->record;
    else if (stroke.document != brush_look_preview)
        prepare_stroke_undo(undo_name);
}

// What was painted before an interruption stays as it is.
static void give_up_painting()
{
    stroke.target = nullptr;
    invalidate_picture_rect(*stroke.document, whole_picture(*stroke.document));
}

// While a script is paused, strokes are the user's.
static bool script_paints() { return token_is_being_played() || (current_playback() && !playback_control.paused); }

// A multiple stroke is painted at its end. Until then dots show its way.
static void plot_point(const StrokePoint& point)
{
    const Picture& document = *stroke.document;
    if (!document.window || script_paints())
        return;
    const Point at = picture_fixed_to_window_point(document.view,
                                                   {fixed_add(point.x, stroke.origin.x), fixed_add(point.y, stroke.origin.y)});
    Rect dot;
    if (!mtb_intersect_rect(make_rect(at.v - 1, at.h - 1, at.v + 2, at.h + 2), picture_area(document), dot))
        return;
    const PortScope port(document.window);
    fill_rect(dot, 0xFFFFFF);
    mtb_union_rect(stroke.dotted, dot, stroke.dotted);
    mtb_inset_rect(dot, 1, 1);
    fill_rect(dot, 0x000000);
}

static void take_point(const StrokePoint& point, void (*paint)(const StrokePoint&))
{
    if (stroke.keeping != Keeping::none)
        keep_stroke_point(point);
    if (stroke.keeping == Keeping::for_copies) {
        plot_point(point);
    } else {
        const StrokeNoise own_noise;
        paint(point);
    }
    track_clone_source_marker({point.x, point.y});
}

static void paint_copies()
{
    if (!mtb_empty_rect(stroke.dotted)) {
        const PortScope port(stroke.document->window);
        mtb_invalidate_rect(stroke.dotted);
    }
    if (recorded_stroke.points.empty())
        return;
    set_stroke_points_waiting(true);
    replay_multi_stroke({}, {recorded_stroke.points[0].x, recorded_stroke.points[0].y});
    set_stroke_points_waiting(false);
}

static void begin_named_stroke(const StrokePoint& document_point, int undo_name)
{
    end_stroke();                       // one that a script left open
    record_stroke_start();
    stroke.is_open = true;
    begin_painting(undo_name);
    const StrokePoint point = record_point(document_point);
    if (!stroke.target)
        return;
    const int seed = int(uint32_t(point.x >> 8) + 7 * uint32_t(point.y >> 8) + 31 * uint32_t(point.time));
    stroke.noise = {seed, seed};
    const bool is_multi = current_brush.method.stroke_type == multi_stroke;
    stroke.keeping = is_multi ? Keeping::for_copies : record_stroke_mode ? Keeping::for_playback : Keeping::none;
    if (stroke.keeping != Keeping::none)
        clear_stroke_buffer();
    if (is_multi)
        begin_clone_stroke({point.x, point.y});
    take_point(point, stroke_first_point);
}

void begin_stroke(const StrokePoint& document_point) { begin_named_stroke(document_point, stroke_undo_name); }

void continue_stroke(const StrokePoint& document_point)
{
    if (!stroke.is_open)
        return;
    if (stroke.target && was_interrupted()) {
        give_up_painting();
        begin_painting();               // the rest is a step of its own
    }
    const StrokePoint point = record_point(document_point);
    if (!stroke.target)
        return;
    set_brush_method_procs();           // a script may have chosen another method
    take_point(point, stroke_to_point);
}

// The user paints where the selection lets nothing through.
static bool missed_selection()
{
    constexpr int nearby = 10;
    const Picture& target = *stroke.target;
    const Rect &drawn = stroke.damage.all, &selected = target.selection.selection_bounds;
    const bool near = selected.right + nearby >= drawn.left && selected.left - nearby <= drawn.right &&
                      selected.bottom + nearby >= drawn.top && selected.top - nearby <= drawn.bottom;
    const int method = current_brush.method.method;
    return general_prefs.warn_when_stroke_misses && frisket_draw_mode_value(&target) == MaskMode::inside &&
           !target.selection.pixel_selection && !script_paints() && !is_mask_method(method) && !near;
}

void leave_stroke()
{
    if (!stroke.is_open)
        return;
    record_stroke_end(shared_step.has_value());
    end_clone_marker();
    if (stroke.keeping == Keeping::for_playback) {
        center_recorded_stroke();
        record_stroke_mode = false;
    } else if (stroke.keeping == Keeping::for_copies) {
        clear_stroke_buffer();
    }
    stroke = {};
    adjust_menus();
}

void spread_wet_paint()
{
    if (!stroke.paints_wet)
        return;
    const Rect spread = diffuse_wet_stroke(*stroke.target, std::exchange(stroke.damage.all, {}), stroke.undo);
    mtb_union_rect(stroke.damage.unseen, spread, stroke.damage.unseen);
}

static void finish_painting()
{
    flush_stroke_damage();
    if (stroke_paints_selection() && !mtb_empty_rect(stroke.damage.all))
        adopt_painted_selection(stroke.damage.all);
    reset_clone_offset();
    if (!shared_step)
        finish_undo_step();
}

static void finish_stroke(bool shares_step, bool may_warn)
{
    constexpr int16_t stroke_is_outside = 29;
    if (!stroke.is_open)
        return;
    if (stroke.target && was_interrupted())
        give_up_painting();
    bool missed = false;
    if (stroke.target) {
        set_brush_method_procs();
        if (shares_step)
            shared_step = step_of_stroke(stroke.undo);
        const StrokeNoise own_noise;
        if (stroke.keeping == Keeping::for_copies) {
            paint_copies();
        } else {
            paint_tap();
            missed = may_warn && missed_selection();
        }
        spread_wet_paint();
        finish_painting();
    }
    leave_stroke();
    if (missed)
        show_caution_alert(stroke_is_outside);
}

void end_stroke() { finish_stroke(false, true); }
void end_stroke_within_step() { finish_stroke(true, false); }

// Without the pen

void paint_strokes(const std::vector<std::vector<StrokePoint>>& strokes, int undo_name)
{
    end_stroke();
    for (const std::vector<StrokePoint>& points : strokes) {
        if (points.empty())
            continue;
        begin_named_stroke(points.front(), undo_name);
        set_stroke_points_waiting(true);
        for (size_t i = 1; i < points.size(); ++i)
            continue_stroke(points[i]);
        set_stroke_points_waiting(false);
        finish_stroke(&points != &strokes.back(), false);
    }
    finish_undo_step();
}

bool begin_automatic_painting(int undo_name)
{
    end_stroke();
    begin_painting(undo_name);
    if (!stroke.target) {
        stroke = {};
        return false;
    }
    set_stroke_points_waiting(true);
    // Replays must not depend on what was painted before.
    stroke.noise_of_others = noise_place();
    set_noise_place({});
    stroke.direction = no_direction;
    stroke.dab_size = current_brush.dab.max_size;
    reset_clone_offset();
    return true;
}

void end_automatic_painting()
{
    finish_painting();
    set_noise_place(stroke.noise_of_others);
    stroke = {};
    adjust_menus();
}

}  // namespace canvora
