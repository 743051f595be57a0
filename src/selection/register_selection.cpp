#include "selection/register_selection.h"

#include "selection/state/selection_commands.h"
#include "selection/state/selection_scripts.h"
#include "selection/tools/path_adjuster.h"
#include "selection/tools/rectangle_selection.h"

namespace canvora {

void register_selection()
{
    register_selection_commands();
    register_selection_scripts();
    register_rectangle_selection();
    register_path_adjuster();
}

}  // namespace canvora
