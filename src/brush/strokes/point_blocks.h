#pragma once
#include "brush/dabs/dab.h"
#include "script/tokens/tokens.h"

#include <span>
#include <vector>

// The points of a stroke as tokens: one alone in full, up to 20 together as differences.

namespace canvora {

constexpr size_t max_block_points = 20;

// For 1 to max_block_points of them. The body is good until the next call.
Token point_token(std::span<const StrokePoint> points);
// False when the token is damaged or holds no points.
bool read_point_token(const Token& token, std::vector<StrokePoint>& points);

// What a block keeps of them.
Fixed stored_pressure(Fixed pressure);
int32_t stored_turn(int32_t value);             // of tilt and bearing
constexpr int32_t longest_point_time = 255;     // ticks from one point to the next

}  // namespace canvora
