/*
 * Registers the brush features one after another, each through its own function, and then makes a
 * first brush current. The library commands and the pen ends, for instance, act only later, when
 * their commands or hook are called. The brush loaded here comes from an empty argument, not from
 * a library.
 */
#include "brush/register_brush.h"

#include "brush/automatic/auto_painting.h"
#include "brush/cloning/clone_commands.h"
#include "brush/cloning/clone_markers.h"
#include "brush/dabs/captured_dab.h"
#include "brush/dabs/expressions.h"
#include "brush/looks/look_library.h"
#include "brush/nozzles/nozzle_commands.h"
#include "brush/paper/paper_library.h"
#include "brush/paper/wet_layer.h"
#include "brush/saving/library_commands.h"
#include "brush/settings/brush_choice.h"
#include "brush/settings/brush_controls.h"
#include "brush/settings/brush_sliders.h"
#include "brush/settings/brush_state.h"
#include "brush/settings/method_choice.h"
#include "brush/settings/variant_loading.h"
#include "brush/strokes/brush_tool.h"
#include "brush/strokes/brush_tracking.h"
#include "brush/strokes/pen_ends.h"
#include "brush/strokes/size_drag.h"
#include "brush/strokes/stroke_tokens.h"

namespace canvora {

// load_brush_variant runs after the register calls, so what they have set up is in place when the
// first brush is loaded. Its result is dropped.
void register_brush()
{
    register_expression_commands();
    register_brush_sliders();
    register_brush_controls();
    register_method_choice();
    register_brush_choice();
    register_capture_brush();
    register_library_commands();
    register_variant_scripts();
    register_brush_state();
    // This one adds no command, only the hook for turning the pen over.
    register_pen_ends();
    register_stroke_commands();
    register_brush_tool();
    register_size_drag();
    register_clone_commands();
    register_clone_markers();
    register_clone_point_tool();
    register_nozzle_commands();
    register_auto_clone();
    register_auto_swirlen();
    register_stroke_playback();
    register_papers();
    register_paper_making();
    register_paper_scripts();
    register_brush_tracking();
    register_look_library();
    register_look_editor();
    register_wet_layer();
    (void)load_brush_variant({});
}

}  // namespace canvora
