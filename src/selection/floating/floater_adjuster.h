#pragma once

// The tool that picks objects, floats the selection, and drags both: within the document, into
// another one, or into the floater library.

namespace canvora {

void register_floater_adjuster();

}  // namespace canvora
