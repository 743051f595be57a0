#pragma once

// The quick curve tool and the lasso. Both follow the pen, and fit a path to its way when it is
// lifted: the first makes a shape of it or continues one, the second a selection.

namespace canvora {

void register_quick_curve();

}  // namespace canvora
