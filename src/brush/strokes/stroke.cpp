#include "brush/strokes/stroke.h"

#include "brush/cloning/clone_dabs.h"
#include "brush/cloning/clone_markers.h"
#include "brush/dabs/methods.h"
#include "brush/nozzles/nozzle.h"
#include "brush/paper/wet_layer.h"
#include "brush/strokes/recorded_stroke.h"
#include "brush/strokes/stroke_tokens.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/object_drawing.h"
#include "picture/compositing/sampling.h"
#include "picture/document/masks.h"
#include "picture/document/picture.h"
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

static Picture* stroke_document = nullptr;      // shows the target
static FixedPoint stroke_origin;                // of the target in it
static bool is_open = false, painting = false;
static uint32_t own_step = 0;                   // undo_step_serial while the step is the stroke's
static bool paints_wet = false;                 // a step holds tiles of the image or of the wet layer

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

// The target

static const Mask* mask_of(const Picture* document)
{
    return document == brush_look_preview ? nullptr : get_current_mask(document);
}

// Wet paint and the masks of the document lie below its objects.
static bool paints_document(const Picture& document)
{
    const Mask* mask = mask_of(&document);
    const bool stored_mask = mask && mask->kind == MaskKind::stored;
    return &document == brush_look_preview || stored_mask || wet_brush_active || !document.current_cruiser;
}

Cruiser* get_stroke_target()
{
    return !current_picture || paints_document(*current_picture) ? current_picture : current_picture->current_cruiser;
}

FixedPoint stroke_target_origin()
{
    const Cruiser* target = get_stroke_target();
    if (target == current_picture)
        return {};
    return {target->bounds.left * fixed_one, target->bounds.top * fixed_one};
}

void begin_stroke_target()
{
    stroke_document = current_picture;
    stroke_target = image_of(get_stroke_target());
    stroke_origin = stroke_target_origin();
    stroke.mask = mask_of(current_picture);
    stroke.undo = nullptr;
    own_step = undo_step_serial;
    paints_wet = wet_brush_active;
}

// Such brushes change the top bytes where they paint.
static bool paints_selection()
{
    const BrushMethodSettings& method = current_brush.method;
    const MaskKind kind = stroke.mask ? stroke.mask->kind : MaskKind::image_selection;
    if (stroke_target == brush_look_preview || wet_brush_active)
        return false;
    if (kind != MaskKind::image_selection)
        return kind == MaskKind::floater;
    if (method.stroke_type == nozzle_stroke)
        return nozzle_add_to_mask;
    return is_clone_method(method.method) && method.clone_options & clone_copies_selection;
}

// Top bytes that were painted no longer follow from outlines.
static void adopt_painted_selection(const Rect& painted)
{
    Picture& target = *stroke_target;
    if (&target == stroke_document) {
        const Rect selected = find_selection_bounds(target.image, painted);
        if (mtb_empty_rect(selected))
            return;
        free_object_paths(target);
        retrace_selection_marquee(&selected);
        refresh_selection_controls();
        invalidate_picture_rect(target, target.selection.selection_bounds);
    } else {
        free_object_paths(target);
        target.selection.pixel_selection = true;
        target.selection.selection_bounds = whole_picture(target);
        invalidate_picture_rect(*stroke_document, target.bounds);
    }
}

void prepare_stroke_undo(int name_index)
{
    const bool stored_mask = stroke.mask && stroke.mask->plane;
    if (!stroke_target)
        return;
    stroke.undo = stroke_target == stroke_document
                      ? new_image_undo_record(*stroke_document, stored_mask, name_index)
                      : new_floater_undo_record(*stroke_document, stroke_target, stored_mask, name_index);
    if (paints_selection())
        keep_selection_in_undo(stroke.undo);
    own_step = undo_step_serial;
}

// Between its points a script may do anything: undo, begin other steps, take a wet brush. The
// record and the target of the stroke may then be gone.
static bool target_has_changed()
{
    return paints_wet != wet_brush_active || stroke_target != image_of(get_stroke_target()) ||
           stroke.mask != mask_of(current_picture);
}

static bool was_interrupted() { return own_step != undo_step_serial || target_has_changed(); }

// If the target went with the old frame, the next point finds the stroke interrupted.
void continue_stroke_on_new_frame()
{
    if (painting && !target_has_changed())
        prepare_stroke_undo();
}

// What appears on the screen

struct StrokeDamage {
    Rect unseen, all;                   // in the target
    int dabs = 0;                       // since it was drawn last
    uint32_t drawn_at = 0;
    bool points_wait = false;
};
static StrokeDamage damage;

// The noise of a stroke follows from its first point alone, so that a replay has the same.
static NoisePlace noise;

struct StrokeNoise {
    NoisePlace others = noise_place();
    StrokeNoise() { set_noise_place(noise); }
    ~StrokeNoise()
    {
        noise = noise_place();
        set_noise_place(others);
    }
};

void flush_stroke_damage()
{
    damage.dabs = 0;
    damage.drawn_at = mtb_tick_count();
    if (mtb_empty_rect(damage.unseen))
        return;
    Rect rect = damage.unseen;
    damage.unseen = {};
    offset_rect(rect, stroke_origin.x >> 16, stroke_origin.y >> 16);
    if (plugin_floater_drawing.update)
        plugin_floater_drawing.update(*stroke_document, stroke_target == stroke_document ? nullptr : stroke_target, rect);
    const NoisePlace place = noise_place();
    draw_picture_rect(*stroke_document, &rect);
    set_noise_place(place);
    if (Rect seen; stroke_document->current_cruiser && changed_rect_to_window(*stroke_document, rect, seen))
        redraw_object_frames(*stroke_document, seen);
}

void set_stroke_points_waiting(bool waiting) { damage.points_wait = waiting; }

void add_dab_damage(const Rect& rect, int factor)
{
    constexpr int dabs_unseen = 7, ticks_unseen = 5;
    if (mtb_empty_rect(rect))
        return;
    note_wet_paint(rect);
    mtb_union_rect(damage.all, rect, damage.all);
    mtb_union_rect(damage.unseen, rect, damage.unseen);
    const bool many = ++damage.dabs > dabs_unseen * factor && !damage.points_wait;
    if (many || mtb_tick_count() - damage.drawn_at > ticks_unseen)
        flush_stroke_damage();
}

// The stroke

static bool lacks_clone_source() { return current_brush.method.use_clone_color && !clone_source_picture; }

static StrokePoint recorded(StrokePoint point)
{
    point.x = fixed_add(point.x, -int64_t(stroke_origin.x));
    point.y = fixed_add(point.y, -int64_t(stroke_origin.y));
    return record_stroke_point(point);
}

static SharedStep step_of_stroke(UndoRecord* record)
{
    return {record, stroke_target, stroke.mask, undo_step_serial, paints_wet};
}

static void begin_painting(int undo_name = stroke_undo_name)
{
    const std::optional<SharedStep> offered = std::exchange(shared_step, std::nullopt);
    begin_stroke_target();
    painting = stroke_target && !lacks_clone_source();
    if (!painting)
        return;
    damage = {};
    damage.drawn_at = mtb_tick_count();
    stroke.painted = add_dab_damage;
    // Between two strokes a script may have done anything, so all must be as the first one left it.
    if (offered && *offered == step_of_stroke(offered->record))
        stroke.undo = offered->record;
    else if (stroke_target != brush_look_preview)
        prepare_stroke_undo(undo_name);
}

// What was painted before an interruption stays as it is.
static void give_up_painting()
{
    painting = false;
    invalidate_picture_rect(*stroke_document, whole_picture(*stroke_document));
}

// What becomes of the points of the open stroke besides being painted.
enum class Keeping { none, for_playback, for_copies };
static Keeping keeping = Keeping::none;
static Rect dotted;                     // in the window

// While a script is paused, strokes are the user's.
static bool script_paints() { return token_is_being_played() || (current_playback() && !playback_control.paused); }

// A multiple stroke is painted at its end. Until then dots show its way.
static void plot_point(const StrokePoint& point)
{
    const Picture& document = *stroke_document;
    if (!document.window || script_paints())
        return;
    const Point at = picture_fixed_to_window_point(document.view,
                                                   {fixed_add(point.x, stroke_origin.x), fixed_add(point.y, stroke_origin.y)});
    Rect dot;
    if (!mtb_intersect_rect(make_rect(at.v - 1, at.h - 1, at.v + 2, at.h + 2), picture_area(document), dot))
        return;
    const PortScope port(document.window);
    fill_rect(dot, 0xFFFFFF);
    mtb_union_rect(dotted, dot, dotted);
    mtb_inset_rect(dot, 1, 1);
    fill_rect(dot, 0x000000);
}

static void take_point(const StrokePoint& point, void (*paint)(const StrokePoint&))
{
    if (keeping != Keeping::none)
        keep_stroke_point(point);
    if (keeping == Keeping::for_copies) {
        plot_point(point);
    } else {
        const StrokeNoise own_noise;
        paint(point);
    }
    track_clone_source_marker({point.x, point.y});
}

static void paint_copies()
{
    if (!mtb_empty_rect(dotted)) {
        const PortScope port(stroke_document->window);
        mtb_invalidate_rect(std::exchange(dotted, {}));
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
    is_open = true;
    begin_painting(undo_name);
    const StrokePoint point = recorded(document_point);
    if (!painting)
        return;
    const int seed = int(uint32_t(point.x >> 8) + 7 * uint32_t(point.y >> 8) + 31 * uint32_t(point.time));
    noise = {seed, seed};
    const bool is_multi = current_brush.method.stroke_type == multi_stroke;
    keeping = is_multi ? Keeping::for_copies : record_stroke_mode ? Keeping::for_playback : Keeping::none;
    dotted = {};
    if (keeping != Keeping::none)
        clear_stroke_buffer();
    if (is_multi)
        begin_clone_stroke({point.x, point.y});
    take_point(point, stroke_first_point);
}

void begin_stroke(const StrokePoint& document_point) { begin_named_stroke(document_point, stroke_undo_name); }

void continue_stroke(const StrokePoint& document_point)
{
    if (!is_open)
        return;
    if (painting && was_interrupted()) {
        give_up_painting();
        begin_painting();               // the rest is a step of its own
    }
    const StrokePoint point = recorded(document_point);
    if (painting)
        take_point(point, stroke_to_point);
}

// The user paints where the selection lets nothing through.
static bool missed_selection()
{
    constexpr int nearby = 10;
    const Picture& target = *stroke_target;
    const Rect &drawn = damage.all, &selected = target.selection.selection_bounds;
    const bool near = selected.right + nearby >= drawn.left && selected.left - nearby <= drawn.right &&
                      selected.bottom + nearby >= drawn.top && selected.top - nearby <= drawn.bottom;
    const int method = current_brush.method.method;
    return general_prefs.warn_when_stroke_misses && frisket_draw_mode_value(&target) == MaskMode::inside &&
           !target.selection.pixel_selection && !script_paints() && !is_mask_method(method) && !near;
}

static void forget_target()
{
    painting = false;
    damage.unseen = {};
    stroke_target = stroke_document = nullptr;
    stroke.undo = nullptr;
    stroke.mask = nullptr;
    adjust_menus();
}

void leave_stroke()
{
    if (!std::exchange(is_open, false))
        return;
    record_stroke_end(shared_step.has_value());
    end_clone_marker();
    if (keeping == Keeping::for_playback) {
        center_recorded_stroke();
        record_stroke_mode = false;
    } else if (keeping == Keeping::for_copies) {
        clear_stroke_buffer();
    }
    keeping = Keeping::none;
    forget_target();
}

void spread_wet_paint()
{
    if (!wet_brush_active)
        return;
    const Rect spread = diffuse_wet_stroke(*stroke_target, std::exchange(damage.all, {}), stroke.undo);
    mtb_union_rect(damage.unseen, spread, damage.unseen);
}

static void finish_painting()
{
    flush_stroke_damage();
    if (paints_selection() && !mtb_empty_rect(damage.all))
        adopt_painted_selection(damage.all);
    reset_clone_offset();
    if (!shared_step)
        finish_undo_step();
}

static void finish_stroke(bool shares_step, bool may_warn)
{
    constexpr int16_t stroke_is_outside = 29;
    bool missed = false;
    if (painting && was_interrupted())
        give_up_painting();
    if (painting) {
        if (shares_step)
            shared_step = step_of_stroke(stroke.undo);
        const StrokeNoise own_noise;
        if (keeping == Keeping::for_copies)
            paint_copies();
        else
            missed = may_warn && missed_selection();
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

static NoisePlace noise_of_others;

bool begin_automatic_painting(int undo_name)
{
    end_stroke();
    begin_painting(undo_name);
    if (!std::exchange(painting, false))
        return false;
    set_stroke_points_waiting(true);
    // Replays must not depend on what was painted before.
    noise_of_others = noise_place();
    set_noise_place({});
    stroke.direction = no_direction;
    current_dab_size = current_brush.dab.max_size;
    reset_clone_offset();
    return true;
}

void end_automatic_painting()
{
    set_stroke_points_waiting(false);
    finish_painting();
    set_noise_place(noise_of_others);
    forget_target();
}

}  // namespace canvora
