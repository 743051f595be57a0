#include "shapes/register_shapes.h"

#include "shapes/fitting/quick_curve.h"
#include "shapes/fitting/selection_to_shape.h"
#include "shapes/fitting/stroke_selection.h"
#include "shapes/objects/align.h"
#include "shapes/objects/attribute_dialogs.h"
#include "shapes/objects/blend.h"
#include "shapes/objects/duplicate_shapes.h"
#include "shapes/objects/rect_oval_tools.h"
#include "shapes/objects/scale_selection.h"
#include "shapes/objects/shape_attributes.h"
#include "shapes/objects/shape_transforms.h"
#include "shapes/painting/conversions.h"
#include "shapes/painting/shape_drawing.h"
#include "shapes/paths/shape_changes.h"
#include "shapes/points/path_commands.h"
#include "shapes/points/path_drags.h"
#include "shapes/points/pen_tool.h"
#include "shapes/points/point_deletion.h"
#include "shapes/points/point_drawing.h"
#include "shapes/points/point_selection.h"
#include "shapes/text/text_fonts.h"
#include "shapes/text/text_tool.h"

namespace canvora {

void register_shapes()
{
    register_shape_objects();
    register_shape_drawing();
    register_shape_conversions();
    register_rect_oval_tools();
    register_shape_attributes();
    register_attribute_dialogs();
    register_shape_transforms();
    register_duplicate_shapes();
    register_align();
    register_blend();
    register_scale_selection();
    register_point_drawing();
    register_point_selection();
    register_point_deletion();
    register_path_drags();
    register_pen_tool();
    register_path_commands();
    register_quick_curve();
    register_selection_to_shape();
    register_stroke_selection();
    register_text_fonts();
    register_text_tool();
}

}  // namespace canvora
