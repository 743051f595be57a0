#pragma once
#include "foundation/basics/rects.h"

#include <array>
#include <optional>

// A nozzle stroke lays a small picture where others lay a dab. Up to three ranks choose which
// of the nozzle's pictures it is.

namespace canvora {

struct DabState;
struct Picture;

constexpr Fixed next_in_sequence = INT32_MIN;
using NozzleRanks = std::array<Fixed, 3>;           // each below 1.0, or next_in_sequence

// Returns nothing for a first dab that would follow the direction of the stroke.
std::optional<NozzleRanks> nozzle_ranks(const DabState& dab);
NozzleRanks nozzle_ranks_from(const NozzleRanks& values);   // the same from given values, up to 1.0

// Draws an element of the loaded nozzle around the point, as dab_params tell. Returns what it changed
// of the target. With `advance` sequences first go on to their next element.
Rect draw_nozzle_element(Picture& target, FixedPoint point, const NozzleRanks& ranks, bool advance);

}  // namespace canvora
