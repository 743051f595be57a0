#pragma once
#include "platform/base/fixed.h"

#include <array>
#include <cstdint>

// Directions of whole-number vectors, from tables. A turn is 65,536; it begins along +x and
// grows towards +y, which is clockwise on the screen.

namespace canvora {

constexpr Fixed radians_per_turn = 411776;

// Both by a vector's slope: its shorter side over its longer one, in 1/4,096.
struct DirectionTables {
    std::array<int32_t, 4097> turns;    // 0 to an eighth of a turn
    std::array<Fixed, 4097> secants;    // the vector's length over its longer side
};
const DirectionTables& direction_tables();

// Turns the table's entry for the vector into its direction. Only the low 16 bits count.
constexpr int32_t unfold_turn(int32_t turn, int32_t dy, int32_t dx)
{
    turn = (dx < 0 ? -dx : dx) >= (dy < 0 ? -dy : dy) ? turn : 0x4000 - turn;
    turn = dx < 0 ? 0x8000 - turn : turn;
    return dy < 0 ? -turn : turn;
}

uint16_t gradation_turn_angle(int dy, int dx);

}  // namespace canvora
