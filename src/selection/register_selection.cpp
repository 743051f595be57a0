#include "selection/register_selection.h"

#include "selection/fills/fill_command.h"
#include "selection/fills/paint_bucket.h"
#include "selection/floating/floater_adjuster.h"
#include "selection/floating/floating_commands.h"
#include "selection/floating/selection_paths.h"
#include "selection/library/path_library.h"
#include "selection/masks/mask_commands.h"
#include "selection/state/selection_commands.h"
#include "selection/state/selection_scripts.h"
#include "selection/tools/path_adjuster.h"
#include "selection/tools/pattern_shift.h"
#include "selection/tools/rectangle_dialog.h"
#include "selection/tools/rectangle_selection.h"
#include "selection/tools/selection_pages.h"
#include "selection/wand/magic_wand.h"

namespace canvora {

void register_selection()
{
    register_selection_commands();
    register_selection_scripts();
    register_rectangle_selection();
    register_path_adjuster();
    register_fill_command();
    register_paint_bucket();
    register_magic_wand();
    register_path_library();
    register_mask_commands();
    register_floating_commands();
    register_selection_paths();
    register_floater_adjuster();
    register_rectangle_dialog();
    register_pattern_shift();
    register_selection_pages();
}

}  // namespace canvora
