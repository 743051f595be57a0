#include "brush/automatic/auto_painting.h"
#include "brush/automatic/contours.h"
#include "brush/cloning/clone_commands.h"
#include "brush/dabs/point_sets.h"
#include "brush/nozzles/nozzle.h"
#include "brush/strokes/readiness.h"
#include "brush/strokes/stroke.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/basics/random.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "platform/files/resources.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shell/commands/commands.h"

#include <cmath>
#include <numbers>

// "Auto Swirlen" covers the canvas with the brush's smallest dabs, each turned along the nearest
// contour of the clone source.

namespace canvora {

namespace {

constexpr int painting_title = 4, contours_title = 833;
constexpr int wet_brush_cannot_clone = 215, needs_plain_area = 832;     // messages
constexpr int swirlen_undo_name = 106;
constexpr int16_t placement_set = 1;

struct Progress {
    explicit Progress(int title) { begin_progress(mtb_get_indexed_string(general_strings, title)); }
    ~Progress() { end_progress(); }
    bool cancelled_at(double done, double all) { return update_progress(int(done / all * 0xFFFF)); }
};

// Returns nothing if the user cancels.
std::optional<BrightnessPlane> blurred_brightness(const Rect& area)
{
    constexpr int passes = 4;
    Progress progress(contours_title);
    BrightnessPlane plane = clone_source_brightness(area);
    for (int pass = 0; pass < passes; ++pass) {
        if (progress.cancelled_at(pass, passes))
            return std::nullopt;
        blur_brightness(plane);
    }
    return plane;
}

// How often the set of points is laid across the area, and as often down.
int repetitions_for(const Rect& area, size_t points)
{
    constexpr double coverage = 2;
    constexpr int full_tip = 4;
    const BrushDabSettings& dab = current_brush.dab;
    const double radius = fixed_to_real(dab.min_size) * (dab.tip_profile == full_tip ? 0.75 : 0.5);
    const double covered = std::max(std::numbers::pi * radius * radius * dab.squeeze / fixed_one, 0.01);
    return std::max(int(std::ceil(std::sqrt(coverage * rect_width(area) * rect_height(area) / covered / double(points)))), 1);
}

// Returns false if the user cancels.
bool paint_along_contours(const Rect& area, const BrightnessPlane& plane, const std::vector<SetPoint>& points)
{
    const int side = repetitions_for(area, points.size());
    Progress progress(painting_title);
    AutoDab dab = {.size = 0, .angle_given = true};
    for (int row = 0; row < side; ++row) {
        for (int column = 0; column < side; ++column) {
            if (progress.cancelled_at(double(row) * side + column, double(side) * side))
                return false;
            for (const SetPoint& point : points) {
                const double x = plane.width * (point.x / side + double(column) / side);
                const double y = plane.height * (point.y / side + double(row) / side);
                dab.angle = contour_angle(plane, std::min(int(x), plane.width - 1), std::min(int(y), plane.height - 1));
                for (Fixed& rank : dab.ranks)
                    rank = random_u16();
                dab.time = (dab.time + 1) % INT32_MAX;
                paint_dab_at({real_to_fixed(area.left + x), real_to_fixed(area.top + y)}, dab);
            }
        }
    }
    return true;
}

// Returns true if the area was painted; otherwise the picture is as it was.
bool auto_swirlen_area(const Rect& area)
{
    const std::vector<SetPoint> points = load_point_set(mtb_get_resource_any(point_set_type, placement_set));
    const std::optional<BrightnessPlane> plane = points.empty() ? std::nullopt : blurred_brightness(area);
    if (!plane || !begin_automatic_painting(swirlen_undo_name))
        return false;
    const bool can_undo = stroke.undo, was_changed = current_picture->changed;
    const int32_t seed = random_seed();
    const std::array sequence = nozzle.sequence;
    const bool painted = can_undo && paint_along_contours(area, *plane, points);
    end_automatic_painting();
    if (!can_undo) {
        report_no_room_for_undo();
    } else if (!painted) {
        perform_undo(true);
        set_random_state(seed);         // nothing is recorded, so a replay draws no numbers here
        nozzle.sequence = sequence;
        current_picture->changed = was_changed;
        invalidate_picture_rect(*current_picture, whole_picture(*current_picture));
    }
    return painted;
}

void run_auto_swirlen()
{
    if (!current_picture)
        return;
    const EffectTarget target = get_effect_target(*current_picture);
    if (!clone_source_picture) {
        show_stop_alert(no_clone_source_alert);
    } else if (is_wet_method(current_brush.method.method)) {
        show_message(wet_brush_cannot_clone);
    } else if (target.floating || !target.unmasked || mtb_empty_rect(target.rect)) {
        show_message(needs_plain_area);
    } else if (prepare_brush(Painter::automatic) == Readiness::ready && auto_swirlen_area(target.rect)) {
        record_command("auto_swirlen");
        current_picture->changed = true;
    }
}

}  // namespace

void register_auto_swirlen()
{
    static constexpr Command commands[] = {{"Auto Swirlen", [](const CommandArgs&) {
        run_auto_swirlen();
        user_abort = false;
    }}};
    register_commands(commands);
    static constexpr ScriptCommand script_commands[] = {{"auto_swirlen", needs_document, "", {}, [](const PlayedToken&) {
        run_auto_swirlen();
        return !user_abort;
    }}};
    register_script_commands(script_commands);
}

}  // namespace canvora
