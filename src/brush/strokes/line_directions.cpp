/*
 * Holds lines to eight directions: constrain_line_point judges its line afresh at each call, while
 * a StraightStroke keeps the angle that its first moved point gave and projects later points onto
 * it.
 */
#include "brush/strokes/line_directions.h"

#include "foundation/basics/fixed_math.h"

#include <cmath>
#include <numbers>

namespace canvora {

Point constrain_line_point(Point start, Point end)
{
    constexpr Fixed level_below = 25'558, steep_above = 77'331, steep_below = 128'450, level_above = 180'223;    // radians
    const int dh = end.h - start.h, dv = end.v - start.v;
    const auto place = [&](int h, int v) { return Point{to_coordinate(start.v + v), to_coordinate(start.h + h)}; };
    if (dh == 0 || dv == 0)
        return end;
    const Fixed angle = std::abs(mtb_fixed_atan2(dh, dv));
    if (angle <= level_below || angle > level_above)
        return place(dh, 0);
    if (angle >= steep_above && angle <= steep_below)
        return place(0, dv);
    // Half the sum is the nearest point on the diagonal: 10 across and 6 down become 8 and 8.
    const int falling = (dh + dv) / 2, rising = (dh - dv) / 2;
    return (dh > 0) == (dv > 0) ? place(falling, falling) : place(rising, -rising);
}

FixedPoint constrain_stroke_direction(StraightStroke& stroke, FixedPoint point)
{
    constexpr double step = std::numbers::pi / 4;
    const double dx = (double(point.x) - stroke.start.x) / fixed_one, dy = (double(point.y) - stroke.start.y) / fixed_one;
    if (!stroke.angle) {
        if (dx == 0 && dy == 0)
            return point;
        // Rounds to the nearest step, with y negated as it grows downwards: 3 right and 4 up is 53
        // degrees and becomes 45.
        stroke.angle = std::floor((std::atan2(-dy, dx) + step / 2) / step) * step;
    }
    // The length is negative when the pen goes back past the start, so the line runs both ways.
    const double c = std::cos(*stroke.angle), s = std::sin(*stroke.angle), length = c * dx - s * dy;
    return {fixed_add(stroke.start.x, std::llround(c * length * fixed_one)),
            fixed_add(stroke.start.y, -std::llround(s * length * fixed_one))};
}

}  // namespace canvora
