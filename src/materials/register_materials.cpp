#include "materials/register_materials.h"

#include "materials/color_sets/color_set_commands.h"
#include "materials/color_sets/color_set_files.h"
#include "materials/gradations/gradation_library.h"
#include "materials/gradations/gradation_page.h"
#include "materials/weaves/weave_library.h"
#include "materials/weaves/weave_page.h"

namespace canvora {

void register_materials()
{
    register_gradations();
    register_gradation_page();
    register_weaves();
    register_weave_page();
    register_color_sets();
}

void open_default_materials()
{
    open_default_grad_library();
    open_default_weave_library();
    read_default_color_set();
}

}  // namespace canvora
