#include "brush/strokes/pen_ends.h"

#include "brush/cloning/clone_commands.h"
#include "brush/cloning/clone_mapping.h"
#include "brush/dabs/dab_set.h"
#include "brush/settings/brush_choice.h"
#include "brush/settings/brush_controls.h"
#include "brush/settings/brush_state.h"
#include "brush/settings/method_choice.h"
#include "foundation/dialogs/messages.h"
#include "picture/feature_hooks.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "shell/events/idle_steps.h"
#include "shell/preferences/preferences.h"
#include "shell/preferences/saved_folders.h"
#include "shell/tools/tools.h"

#include <optional>
#include <string>
#include <vector>

namespace canvora {

struct BrushIdentity {
    Tool tool = brush_tool;
    BrushName brush;
    BrushSettings settings;             // with the user's changes to the variant
    CloneSets cloning;
};

static std::optional<BrushIdentity> other_end;         // none until the pen is first turned over
static bool eraser_in_use = false, eraser_is_down = false;

// Restores the brush even if another tool is current: else the tip would get the eraser's brush later.
static void restore_brush_identity(const BrushIdentity& end)
{
    if (!end.brush.brush.empty())
        select_brush_variant_by_names(end.brush, false);
    if (current_brush != end.settings) {
        current_brush = end.settings;
        use_clone_type(current_brush.method.clone_type);
        (void)build_dab_set(current_brush.dab);
        push_brush_to_controls();
        record_brush_state();
        ensure_wet_layer();
    }
    if (bring_back_clone_sets(end.cloning))
        record_in_each(put_clone_points);
    select_tool(end.tool);
}

// Where no library has it, the eraser end begins with the brush of the tip.
static void take_up_first_eraser()
{
    constexpr int16_t names = 29, eraser_brush = 1, eraser_variant = 2;
    std::vector<FileSpec> libraries = {brush_library.file};
    for (const std::string& name : {general_prefs.brush_library, mtb_get_indexed_string(file_name_strings, own_brush_library)}) {
        if (const std::optional<FileSpec> file = find_library_at_start(name))
            libraries.push_back(*file);
    }
    for (const FileSpec& library : libraries) {
        const BrushName eraser{library, mtb_get_indexed_string(names, eraser_brush),
                               mtb_get_indexed_string(names, eraser_variant)};
        if (library_has_variant(eraser) && select_brush_variant_by_names(eraser, false))
            return;
    }
}

// Not while a script plays: it would go on with the brush of the pen.
static void follow_pen_end()
{
    if (eraser_is_down == eraser_in_use || playback_is_running())
        return;
    eraser_in_use = eraser_is_down;
    const BrushIdentity before{current_tool, {brush_library.file, brush_choice.brush, current_variant_name()}, current_brush,
                               clone_state};
    if (other_end)
        restore_brush_identity(*other_end);
    else
        take_up_first_eraser();
    other_end = before;
}

void register_pen_ends()
{
    brush_hooks.switch_tablet_end = [](bool eraser) {
        eraser_is_down = eraser;
        follow_pen_end();
    };
    register_idle_step({0, [] {
        follow_pen_end();
        return false;
    }});
}

}  // namespace canvora
