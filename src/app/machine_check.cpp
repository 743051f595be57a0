#include "app/machine_check.h"

namespace canvora {

static constexpr int64_t least_memory = 0x200000;

int check_display_and_memory(const Machine& machine)
{
    const int depth = machine.depth * machine.planes;
    if (depth == 8 && !machine.has_palette)
        return no_color_palette;
    if (depth != 8 && depth < 15)
        return unusable_depth;
    return machine.free_memory < least_memory ? too_little_memory : 0;
}

}  // namespace canvora
