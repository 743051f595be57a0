#include "brush/register_brush.h"

#include "brush/brush_tool.h"
#include "brush/brush_values.h"
#include "brush/expressions.h"
#include "brush/paper_library.h"
#include "brush/stroke_recording.h"
#include "brush/wet_layer.h"

namespace canvora {

void register_brush()
{
    register_expression_commands();
    register_stroke_commands();
    register_brush_tool();
    register_papers();
    register_wet_layer();
    (void)use_brush_variant({});
}

}  // namespace canvora
