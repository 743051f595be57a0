/*
 * Keeps a tool, sub-tool, brush and settings for each end of the tablet pen. The shell reports a
 * turn through a feature hook; switch_end then stores the current state for the end being left and
 * takes up what was stored for the other.
 */
#include "brush/pen_ends.h"

#include "brush/brush_choice.h"
#include "brush/brush_controls.h"
#include "brush/brush_state.h"
#include "brush/brush_values.h"
#include "brush/dab_set.h"
#include "brush/methods.h"
#include "shell/feature_hooks.h"
#include "shell/tools.h"

#include <optional>
#include <utility>

namespace canvora {

struct PenEnd {
    Tool tool = brush_tool;
    int sub_tool = 0;
    BrushName brush;
    BrushSettings settings;             // with what the user has changed since he chose it
};

static std::optional<PenEnd> tip, eraser;
static bool eraser_in_use = false;

static void take_up(const PenEnd& end)
{
    // With no brush name there is nothing to choose, and the settings alone are put back.
    const bool chosen = end.tool == brush_tool && (end.brush.brush.empty() || choose_brush_by_name(end.brush, false));
    if (chosen && current_brush != end.settings) {
        current_brush = end.settings;
        set_brush_method_procs();
        (void)build_dab_set(current_brush.dab);
        show_brush();
        record_brush_state();
    }
    select_tool(end.tool);
    select_sub_tool(end.sub_tool);
}

static void switch_end(bool to_eraser)
{
    // A repeated report would store this end's state as the other's.
    if (to_eraser == eraser_in_use)
        return;
    eraser_in_use = to_eraser;
    std::optional<PenEnd>& before = to_eraser ? tip : eraser;
    const std::optional<PenEnd>& now = to_eraser ? eraser : tip;
    const BrushName brush{brush_library.file, brush_choice.brush, current_variant_name()};
    before = PenEnd{current_tool, current_sub_tool(), brush, current_brush};
    // On the first turn nothing is stored yet, so tool and brush stay.
    if (now)
        take_up(*now);
}

void register_pen_ends() { feature_hooks.switch_tablet_end = switch_end; }

}  // namespace canvora
