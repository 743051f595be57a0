#pragma once
#include "foundation/basics/rects.h"

#include <cstdint>

// The color of a dab: varied, taken from the clone source, or mixed with what lies beneath.

namespace canvora {

struct DabPlace;
struct DabState;

// Without a clone source: 1.0.
Fixed clone_source_luminance(FixedPoint point);
// Mean color under a dab there. Needs a clone source.
uint32_t clone_source_color(FixedPoint point);

// What a brush carries when its stroke begins: that of the clone source if it paints with its
// colors, else the paint color with as much of what lies beneath as it takes up.
uint32_t color_at_stroke_start(FixedPoint point);

// Changes the paint color at random by the brush's variabilities. False when it has none.
bool vary_paint_color();
// Or else mixes it with the second color by the brush's color expression.
void mix_paint_colors(const DabState& dab);

// Around painting: brushes that run dry mix in the color that they carry; then they take some
// of what lay under the dab along.
void mix_carried_color(const DabState& dab, DabPlace place);
void take_up_color(const DabState& dab);

}  // namespace canvora
