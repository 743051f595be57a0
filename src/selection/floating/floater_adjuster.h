#pragma once
#include "platform/base/geometry.h"

// The tool that picks objects, floats the selection, and drags both: within the document, into
// another one, or into the floater library.

namespace canvora {

// Whether a global point lies over the items of the library's open drawer. Filled by the library.
extern bool (*is_over_floater_library)(Point global);

void register_floater_adjuster();

}  // namespace canvora
