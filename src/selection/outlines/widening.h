#pragma once
#include "picture/document/frisket.h"

// Moves outlines outwards and inwards. Corners stay sharp.

namespace canvora {

// Moves every edge of a clockwise outline out by `amount` pixels, or in if that is negative; its
// holes must run the other way. What is left is a polygon without a path, and without the holes
// that closed. Returns false when the outline itself vanishes; it is of no use then.
[[nodiscard]] bool widen_frisket(Frisket& frisket, Fixed amount);

// With `border`, each selected outline and its moved copy make a band between them; else the copy
// replaces it. The copy gets a fitted path. An outline that would vanish stays as it is.
void widen_selected_friskets(FrisketList& friskets, Fixed amount, bool border);

}  // namespace canvora
