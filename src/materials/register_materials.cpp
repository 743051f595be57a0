/*
 * Brings the materials into the program in two steps. register_materials calls the registration
 * function of each kind and of the library movers, and open_default_materials then opens the
 * default libraries and reads the default color set.
 */
#include "materials/register_materials.h"

#include "materials/color_sets/color_set_commands.h"
#include "materials/color_sets/color_set_files.h"
#include "materials/gradations/gradation_library.h"
#include "materials/gradations/gradation_page.h"
#include "materials/images/floater_items.h"
#include "materials/images/nozzle_library.h"
#include "materials/images/pattern_capture.h"
#include "materials/images/patterns.h"
#include "materials/mover/mover_dialog.h"
#include "materials/weaves/weave_library.h"
#include "materials/weaves/weave_page.h"
#include "shell/preferences/preferences.h"

namespace canvora {

void register_materials()
{
    register_gradations();
    register_gradation_page();
    register_weaves();
    register_weave_page();
    register_color_sets();
    register_floater_items();
    register_patterns();
    register_pattern_capture();
    register_nozzle_library();
    register_library_movers();
}

// No result is looked at here, so one library that fails to open doesn't keep the next from being
// tried.
void open_default_materials()
{
    open_default_grad_library();
    open_default_weave_library();
    read_default_color_set();
    // Reads the preference at this moment, so general_prefs has to be filled in before the call.
    open_default_record_library(portfolio, general_prefs.floater_library);
    open_default_record_library(pattern_library);
    open_default_record_library(nozzle_library);
}

}  // namespace canvora
