#pragma once
#include "brush/dabs/methods.h"

namespace canvora {

// Where a pixel of the picture that is painted lies in the clone source. Without clone
// points, at the same place.
DabPlace map_clone_point(DabPlace place);

}  // namespace canvora
