#pragma once
#include "brush/dabs/dab.h"
#include "script/tokens/tokens.h"

#include <span>
#include <vector>

// The points of a stroke as tokens: one alone in full, up to 20 together as differences.

namespace canvora {

constexpr size_t max_block_points = 20;

// Returns the token for 1 to max_block_points points. Its body is valid until the next call.
Token point_token(std::span<const StrokePoint> points);
// Returns false when the token is damaged or holds no points.
bool read_point_token(const Token& token, std::vector<StrokePoint>& points);

// Return the values as they are read back from a block.
Fixed stored_pressure(Fixed pressure);
int32_t stored_turn(int32_t value);             // for tilt and bearing
constexpr int32_t longest_point_time = 255;     // ticks from one point to the next

}  // namespace canvora
