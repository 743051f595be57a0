#include "shapes/register_shapes.h"

#include "shapes/paths/shape_changes.h"

namespace canvora {

void register_shapes()
{
    register_shape_objects();
}

}  // namespace canvora
