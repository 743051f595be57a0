#include "shapes/fitting/stroke_selection.h"

#include "brush/dabs/dab_set.h"
#include "brush/dabs/methods.h"
#include "brush/nozzles/nozzle_commands.h"
#include "brush/settings/brush_controls.h"
#include "brush/strokes/brush_tool.h"
#include "brush/strokes/stroke.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/sampling.h"
#include "picture/document/picture.h"
#include "selection/outlines/mask_tracing.h"
#include "shell/commands/commands.h"
#include "shell/documents/committing.h"
#include "shell/tools/brush_alerts.h"

#include <utility>

namespace canvora {

constexpr int stroke_selection_step = 151;

// Asks what a press of the brush asks, but goes on when the user accepts the cure.
static bool prepare_brush(Picture& document)
{
    if (dab_set_is_stale()) {
        if (show_caution_alert(brush_is_stale) != 1)
            return false;
        rebuild_brush();
    }
    if (brush_clones() && !clone_source_picture) {
        show_stop_alert(no_clone_source);
        return false;
    }
    if (brush_paints_wet() && (!document.wet.plane.table || document.current_cruiser)) {
        show_stop_alert(document.wet.plane.table ? wet_brush_on_floater : no_wet_layer);
        return false;
    }
    if (!ask_for_missing_nozzle() || dab_set_is_stale())
        return false;
    if (Cruiser* object = document.current_cruiser; object && (group_of(object) || !confirm_commit_before_edit(*object)))
        return false;
    set_brush_method_procs();
    return !brush_is_refused();
}

// The selection stays as it is: tracing would remove excluded outlines and widen its bounds.
static FrisketList trace_contours(Picture& document)
{
    SelectionState kept = document.selection;
    std::optional<Frisket> group = trace_mask_to_frisket(document, kept.selection_bounds);
    document.selection = std::move(kept);
    user_abort = false;
    return group ? std::move(group->children) : FrisketList{};
}

// Outlines run along the edges of pixels, and dabs are placed by the pixels' corners.
static std::vector<StrokePoint> stroke_along(const Frisket& contour)
{
    std::vector<StrokePoint> points;
    for (const FixedPoint corner : contour.polygon)
        points.push_back({corner.x - fixed_one / 2, corner.y - fixed_one / 2, int32_t(points.size()), fixed_one});
    return points;
}

void stroke_selection()
{
    if (!query_selection(current_picture) || current_picture->selection.friskets.empty())
        return;
    std::vector<std::vector<StrokePoint>> strokes;
    for (const Frisket& contour : trace_contours(*current_picture))
        strokes.push_back(stroke_along(contour));
    if (!strokes.empty() && prepare_brush(*current_picture))
        paint_strokes(strokes, stroke_selection_step);
}

void register_stroke_selection()
{
    static constexpr Command commands[] = {{"Stroke Selection", [](const CommandArgs&) { stroke_selection(); }}};
    register_commands(commands);
}

}  // namespace canvora
