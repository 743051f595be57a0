#include "selection/outlines/closed_lines.h"

#include "foundation/basics/fixed_math.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace canvora {

// From `start` one straight step leads to the point that is returned: each point between them says in which directions it
// may go, and the farthest one that lies in all of them wins.
static size_t end_of_step(const std::vector<FixedPoint>& points, size_t start, double tolerance)
{
    size_t end = start + 1;
    double first_angle = 0, lowest = -std::numbers::pi, highest = std::numbers::pi, farthest = 0;
    for (size_t i = start + 1; i < points.size(); ++i) {
        const double x = (double(points[i].x) - points[start].x) / fixed_one, y = (double(points[i].y) - points[start].y) / fixed_one;
        const double away = std::hypot(x, y);
        if (away < farthest - tolerance)        // the line turns back
            break;
        if (away > tolerance) {
            if (farthest == 0)
                first_angle = std::atan2(y, x);
            const double angle = std::remainder(std::atan2(y, x) - first_angle, 2 * std::numbers::pi);
            if (angle < lowest || angle > highest)
                break;
            lowest = std::max(lowest, angle - std::asin(tolerance / away));
            highest = std::min(highest, angle + std::asin(tolerance / away));
            farthest = std::max(farthest, away);
        }
        end = i;
    }
    return end;
}

void simplify_closed_line(std::vector<FixedPoint>& points, double tolerance)
{
    if (points.empty())
        return;
    // The top left point always stays, since the line turns there.
    std::ranges::rotate(points, std::ranges::min_element(points, {}, [](FixedPoint p) { return int64_t(p.x) + p.y; }));
    points.push_back(points.front());
    std::vector<FixedPoint> kept;
    for (size_t at = 0; at + 1 < points.size(); at = end_of_step(points, at, tolerance))
        kept.push_back(points[at]);
    if (kept.size() < 3)
        kept.clear();
    points = std::move(kept);
}

}  // namespace canvora
