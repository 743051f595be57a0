#pragma once
#include "foundation/basics/rects.h"

#include <cstdint>

// The color of a dab: varied, taken from the clone source, or mixed with what lies beneath.

namespace canvora {

struct DabPlace;
struct DabState;

// Returns the luminance of the clone source at the point; 1.0 without a clone source.
Fixed clone_source_luminance(FixedPoint point);
// Returns the mean color of the clone source under a dab. Needs a clone source.
uint32_t clone_source_color(FixedPoint point);

// Carried by a brush without a color of its own until it meets a visible pixel.
constexpr uint32_t no_color_yet = 0xFF000000;

// Returns the color, mixed with as much of the target as the brush takes up there.
uint32_t color_dipped_at(DabPlace place, uint32_t color);
// Returns the color that a brush carries when its stroke begins: the clone source's if the brush
// uses clone color, else its own, dipped there.
uint32_t sample_clone_color(FixedPoint point);

// Changes the paint color at random by the brush's variabilities. Returns false if it has none.
bool vary_dab_color();
uint32_t varied_color(uint32_t color);  // the same for any color
// For brushes without variability: mixes the paint color with the second color by the brush's color expression.
void mix_expression_color(const DabState& dab);

// Before a dab, a brush that runs dry mixes the color that it carries into the paint color; without one the dab gets
// no opacity. After the dab, it takes up some of the color that lay under it.
void apply_color_expressions(const DabState& dab, DabPlace place);
void mix_color_toward_source(const DabState& dab);

}  // namespace canvora
