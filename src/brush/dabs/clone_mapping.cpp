/*
 * Hands back the place it is given, row and column unchanged.
 */
#include "brush/dabs/clone_mapping.h"

namespace canvora {

DabPlace map_clone_point(DabPlace place) { return place; }

}  // namespace canvora
