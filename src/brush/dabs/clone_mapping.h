#pragma once
#include "brush/dabs/methods.h"

namespace canvora {

// Returns the pixel of the clone source for a pixel of the painted picture. Without clone
// points it is the same place.
DabPlace map_clone_point(DabPlace place);

}  // namespace canvora
