#include "foundation/basics/directions.h"

#include <algorithm>
#include <cstdlib>

namespace canvora {

const DirectionTables& direction_tables()
{
    static const DirectionTables tables = [] {
        DirectionTables made;
        for (size_t i = 0; i < made.turns.size(); ++i) {
            made.turns[i] = mtb_fixed_div(mtb_fixed_atan2(fixed_one, Fixed(i * 16)), radians_per_turn);
            made.secants[i] = mtb_fixed_div(fraction_one, mtb_fraction_cos(radians_per_turn / 8 * made.turns[i] >> 13));
        }
        return made;
    }();
    return tables;
}

uint16_t gradation_turn_angle(int dy, int dx)
{
    const int64_t width = std::abs(dx), height = std::abs(dy);
    const int64_t slope = (std::min(width, height) << 12) / std::max<int64_t>({width, height, 1});
    return uint16_t(unfold_turn(direction_tables().turns[size_t(slope)], dy, dx));
}

}  // namespace canvora
