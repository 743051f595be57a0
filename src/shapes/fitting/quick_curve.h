#pragma once

// The quick curve tool and the lasso. Both follow the pen. When it is lifted, the first fits a path to its way, for
// a new shape or one that goes on; the second selects what the way encloses.

namespace canvora {

void register_quick_curve();

}  // namespace canvora
