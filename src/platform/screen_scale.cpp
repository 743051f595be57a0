/*
 * Rounds the host's scale to a whole factor from 1 to 4: 1.5 gives 2.
 */
#include "platform/drawing.h"
#include "platform/host.h"

#include <cmath>

namespace canvora {

int screen_scale()
{
    return std::clamp(int(std::lround(host::scale())), 1, 4);
}

}  // namespace canvora
