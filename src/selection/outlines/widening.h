#pragma once
#include "picture/document/frisket.h"

namespace canvora {

// Moves the edge of the area that the selected outlines select together: out by `amount` pixels, or in if that is
// negative. With `border`, the band between the old edge and the new one is left instead. Distances are those of a ruler,
// so corners that move out become round. The outlines are replaced by those of the new area, which are polygons
// without paths. Returns false if nothing would be left, or when the user cancelled,
// which leaves user_abort set: they stay as they are then.
bool widen_selected_friskets(FrisketList& friskets, Fixed amount, bool border);
int64_t memory_to_widen(FrisketList& friskets);         // about as many bytes as that takes

}  // namespace canvora
