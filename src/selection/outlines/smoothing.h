#pragma once
#include "picture/document/frisket.h"

namespace canvora {

// Rounds the corners of an outline and its holes with a radius of 10 pixels. What is left is a
// polygon without a path.
void smooth_frisket(Frisket& frisket);

}  // namespace canvora
