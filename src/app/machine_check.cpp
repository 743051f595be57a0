#include "app/machine_check.h"

namespace canvora {

static constexpr int64_t least_memory = 0x200000;

int check_display_and_memory(const Machine& machine)
{
    const int depth = machine.depth * machine.planes;
    if (depth == 8 && !machine.has_palette)
        return 101;
    if (depth != 8 && depth < 15)
        return 100;
    return machine.free_memory < least_memory ? 102 : 0;
}

}  // namespace canvora
