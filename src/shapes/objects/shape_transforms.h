#pragma once

// Scales, turns and skews the selected shapes by their handles, and by scripts.

namespace canvora {

void register_shape_transforms();       // also fills shape_geometry

}  // namespace canvora
