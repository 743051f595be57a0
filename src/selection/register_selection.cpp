#include "selection/register_selection.h"

namespace canvora {

void register_selection()
{
}

}  // namespace canvora
