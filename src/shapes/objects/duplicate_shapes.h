#pragma once

// Duplicate Shape, and the dialog that sets how the copies are moved, scaled, turned and slanted.

namespace canvora {

void register_duplicate_shapes();

}  // namespace canvora
