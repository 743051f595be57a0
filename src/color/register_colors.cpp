#include "color/register_colors.h"

namespace canvora {

void register_colors()
{
    register_color_commands();
    register_color_scripts();
    register_dropper();
}

}  // namespace canvora
