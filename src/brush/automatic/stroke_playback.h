#pragma once
#include "foundation/basics/rects.h"

namespace canvora {

// A press of the brush in playback mode: stamps the recorded stroke at that point of the current
// document, and records it. Call prepare_brush before.
void stamp_stroke_at(FixedPoint point, bool centered);

}  // namespace canvora
