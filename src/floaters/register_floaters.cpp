#include "floaters/register_floaters.h"

#include "floaters/canvas/canvas_size.h"
#include "floaters/canvas/crop_tool.h"
#include "floaters/canvas/resize.h"
#include "floaters/geometry/distortion.h"
#include "floaters/geometry/flip.h"
#include "floaters/geometry/rotate.h"
#include "floaters/list/annotations.h"
#include "floaters/list/floater_attributes.h"
#include "floaters/list/floater_commands.h"
#include "floaters/list/floater_settings.h"
#include "floaters/list/mask_choice.h"
#include "floaters/list/object_tree.h"
#include "floaters/pages/floater_list_page.h"
#include "floaters/pages/mask_list_page.h"
#include "floaters/transforms/transform_commands.h"

namespace canvora {

void register_floaters()
{
    register_floater_commands();
    register_floater_settings();
    register_floater_attributes();
    register_annotations();
    register_mask_choice();
    register_object_tree_commands();
    register_floater_list_page();
    register_mask_list_page();
    register_transforms();
    register_rotate();
    register_distort();
    register_flip();
    register_canvas_size();
    register_resize();
    register_crop_tool();
}

}  // namespace canvora
