#include "floaters/register_floaters.h"

#include "floaters/geometry/shape_geometry.h"

namespace canvora {

ShapeGeometry shape_geometry;

void register_floaters()
{
}

}  // namespace canvora
