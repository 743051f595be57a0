#include "selection/library/path_library.h"

#include <algorithm>
#include <cmath>

namespace canvora {

template <typename Visit> static void for_each_polygon(const FrisketList& friskets, const Visit& visit)
{
    for (const Frisket& frisket : friskets) {
        visit(frisket.polygon);
        for_each_polygon(frisket.children, visit);
    }
}

FixedRect path_bounds(const FrisketList& path)
{
    FixedRect bounds;
    for_each_polygon(path, [&](const std::vector<FixedPoint>& polygon) {
        for (const FixedPoint point : polygon)
            fixed_rect_add_point(point, bounds);
    });
    return bounds;
}

std::vector<uint8_t> draw_path_preview(const FrisketList& path, int side)
{
    std::vector<uint8_t> covered(size_t(side * side));
    const FixedRect bounds = path_bounds(path);
    const double width = double(bounds.max.x) - bounds.min.x, height = double(bounds.max.y) - bounds.min.y;
    if (std::max(width, height) <= 0)
        return covered;
    const double scale = side / std::max(width, height);
    const auto across = [&](Fixed x) { return (side - scale * width) / 2 + (double(x) - bounds.min.x) * scale; };
    const auto down = [&](Fixed y) { return (side - scale * height) / 2 + (double(y) - bounds.min.y) * scale; };

    std::vector<std::vector<double>> crossings(static_cast<size_t>(side));
    for_each_polygon(path, [&](const std::vector<FixedPoint>& polygon) {
        for (size_t i = 1; i < polygon.size(); ++i) {
            const double x0 = across(polygon[i - 1].x), y0 = down(polygon[i - 1].y);
            const double x1 = across(polygon[i].x), y1 = down(polygon[i].y);
            const int first = int(std::floor(std::min(y0, y1))) + 1;
            for (int y = std::max(first, 0); y < side && y <= std::max(y0, y1); ++y)
                crossings[size_t(y)].push_back(x0 + (x1 - x0) * (y - y0) / (y1 - y0));
        }
    });
    for (int y = 0; y < side; ++y) {
        std::vector<double>& row = crossings[size_t(y)];
        std::ranges::sort(row);
        const auto pixel = [&](double x) { return covered.begin() + y * side + std::clamp(int(x + 0.5), 0, side); };
        for (size_t i = 1; i < row.size(); i += 2)
            std::fill(pixel(row[i - 1]), pixel(row[i]), 1);
    }
    return covered;
}

}  // namespace canvora
