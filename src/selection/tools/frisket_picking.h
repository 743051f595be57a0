#pragma once
#include "picture/document/frisket.h"

// What the path adjuster finds under the pointer. It picks outlines and closed groups, at the top
// level or in open groups. Points are picture pixels.

namespace canvora {

// The first handle of a selected outline there, or -1. `pixel` is the size of a window pixel.
int handle_at_point(FrisketList& friskets, FixedPoint point, Fixed pixel);
// The one whose outline, or that of a hole or member, is nearest and within `tolerance`; or null.
Frisket* hit_frisket_outline(FrisketList& friskets, FixedPoint point, Fixed tolerance);
Frisket* frisket_at_point(FrisketList& friskets, FixedPoint point);    // the topmost that contains it, or null

void toggle_frisket_selected(Frisket& frisket);
void toggle_friskets_touching(FrisketList& friskets, const FixedRect& band);

}  // namespace canvora
