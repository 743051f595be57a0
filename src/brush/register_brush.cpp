#include "brush/register_brush.h"

#include "brush/brush_choice.h"
#include "brush/brush_controls.h"
#include "brush/brush_sliders.h"
#include "brush/brush_state.h"
#include "brush/brush_tool.h"
#include "brush/brush_values.h"
#include "brush/expressions.h"
#include "brush/method_choice.h"
#include "brush/paper_library.h"
#include "brush/pen_ends.h"
#include "brush/stroke_recording.h"
#include "brush/wet_layer.h"

namespace canvora {

void register_brush()
{
    register_expression_commands();
    register_brush_sliders();
    register_brush_controls();
    register_method_choice();
    register_brush_choice();
    register_variant_scripts();
    register_brush_state();
    register_pen_ends();
    register_stroke_commands();
    register_brush_tool();
    register_papers();
    register_wet_layer();
    (void)use_brush_variant({});
}

}  // namespace canvora
