#include "selection/outlines/area.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "selection/outlines/area_lines.h"
#include "selection/outlines/closed_lines.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Traces the edge of an area through the cells between its lines. The corners of a cell, the nodes, lie inside the area or
// outside; between two that differ the edge passes at a place that the lines know exactly.

namespace canvora {

namespace {

struct EdgePoint {
    double x = 0, y = 0, normal_x = 0, normal_y = 0;
    int neighbors[2] = {-1, -1};
    bool entering = false;              // on a row: the area lies to the right
    int before = -1;                    // on a row: the point to the left of it
    int outline = -1;                   // that it belongs to
};

// Where a row changes sides: from this node on.
struct RowCrossing {
    int node = 0, point = 0;
};

struct CellSide {
    int cell = 0, side = 0, point = 0;          // sides: top, right, bottom, left
};

struct Tracing {
    const Area& area;
    std::vector<EdgePoint> points = {};
    std::vector<int> row_points = {};           // from the top down, each row from the left
    std::vector<size_t> passed = std::vector<size_t>(area.columns.size());      // crossings of each column above the row

    std::vector<RowCrossing> cross_row(int row)
    {
        std::vector<RowCrossing> found;
        const int index = row - area.bounds.top * lines_per_pixel;
        if (index < 0 || index >= int(area.rows.size()))
            return found;
        std::vector<std::pair<int, const AreaCrossing*>> changes;
        for (const AreaCrossing& crossing : area.rows[size_t(index)]) {
            const int node = first_line_after(crossing.at);
            if (!changes.empty() && changes.back().first == node)
                changes.pop_back();             // no node lies between the two
            else
                changes.push_back({node, &crossing});
        }
        for (const auto& [node, crossing] : changes) {
            const int number = int(points.size());
            points.push_back({crossing->at, place_of_line(row), crossing->normal_along, crossing->normal_across});
            points.back().entering = found.size() % 2 == 0;
            points.back().before = found.empty() ? -1 : found.back().point;
            row_points.push_back(number);
            found.push_back({node, number});
        }
        return found;
    }

    // Between a row and the one below it.
    int cross_column(int column, int row)
    {
        const double above = place_of_line(row), below = place_of_line(row + 1), x = place_of_line(column);
        EdgePoint point = {x, (above + below) / 2};
        const int index = column - area.bounds.left * lines_per_pixel;
        if (index >= 0 && index < int(area.columns.size())) {
            const AreaLine& line = area.columns[size_t(index)];
            size_t& next = passed[size_t(index)];
            while (next < line.size() && line[next].at < above)
                ++next;
            if (next < line.size() && line[next].at <= below)
                point = {x, line[next].at, line[next].normal_across, line[next].normal_along};
        }
        points.push_back(point);
        return int(points.size()) - 1;
    }

    void join(int a, int b)
    {
        points[size_t(a)].neighbors[points[size_t(a)].neighbors[0] >= 0] = b;
        points[size_t(b)].neighbors[points[size_t(b)].neighbors[0] >= 0] = a;
    }

    // Through one cell. Where the edge has a corner there, its two sides meet in it.
    void connect(int a, int b)
    {
        constexpr double sharp = 0.3, cell = 1.0 / lines_per_pixel;
        const EdgePoint &from = points[size_t(a)], &to = points[size_t(b)];
        const double turn = from.normal_x * to.normal_y - from.normal_y * to.normal_x;
        if (std::abs(turn) > sharp) {
            const double way = ((to.x - from.x) * to.normal_x + (to.y - from.y) * to.normal_y) / turn;
            const EdgePoint corner = {from.x - way * from.normal_y, from.y + way * from.normal_x};
            if (std::abs(corner.x - (from.x + to.x) / 2) < cell && std::abs(corner.y - (from.y + to.y) / 2) < cell) {
                points.push_back(corner);
                join(a, int(points.size()) - 1);
                join(int(points.size()) - 1, b);
                return;
            }
        }
        join(a, b);
    }

    void cross_cells(const std::vector<RowCrossing>& above, const std::vector<RowCrossing>& below, int row)
    {
        std::vector<CellSide> sides;
        std::vector<int> changes;               // nodes from which on the two rows differ, or no longer do
        for (const auto [node, point] : above) {
            sides.push_back({node - 1, 0, point});
            changes.push_back(node);
        }
        for (const auto [node, point] : below) {
            sides.push_back({node - 1, 2, point});
            changes.push_back(node);
        }
        std::ranges::sort(changes);
        for (size_t i = 0; i + 1 < changes.size(); i += 2) {
            for (int node = changes[i]; node < changes[i + 1]; ++node) {
                const int point = cross_column(node, row);
                sides.push_back({node - 1, 1, point});
                sides.push_back({node, 3, point});
            }
        }
        std::ranges::sort(sides, {}, [](const CellSide& side) { return std::pair(side.cell, side.side); });
        for (size_t i = 0; i < sides.size();) {
            const bool saddle = i + 3 < sides.size() && sides[i + 3].cell == sides[i].cell;
            const auto point = [&](int index) { return sides[i + size_t(index)].point; };
            if (!saddle) {
                connect(point(0), point(1));
                i += 2;
                continue;
            }
            // Parts of the area that touch with their corners stay apart.
            const bool top_left_outside = points[size_t(point(0))].entering;
            connect(point(0), point(top_left_outside ? 1 : 3));
            connect(point(2), point(top_left_outside ? 3 : 1));
            i += 4;
        }
    }
};

std::vector<FixedPoint> follow_edge(std::vector<EdgePoint>& points, int start, int outline)
{
    std::vector<FixedPoint> line;
    int at = start;
    for (int before = -1; at != start || before < 0;) {
        EdgePoint& point = points[size_t(at)];
        point.outline = outline;
        line.push_back({real_to_fixed(point.x), real_to_fixed(point.y)});
        const int next = point.neighbors[point.neighbors[0] == before];
        before = std::exchange(at, next);
    }
    return line;
}

}  // namespace

FrisketList trace_area(const Area& area, int start, int end)
{
    constexpr double tolerance = 1.0 / 32;
    Tracing tracing{area};
    std::vector<RowCrossing> above;
    const int first_row = area.bounds.top * lines_per_pixel - 1, end_row = area.bounds.bottom * lines_per_pixel;
    for (int row = first_row; row < end_row; ++row) {
        const double part = double(row - first_row) / (end_row - first_row);
        if ((row - first_row) % 64 == 0 && update_progress(start + int((end - start) * part)))
            return {};
        std::vector<RowCrossing> below = tracing.cross_row(row + 1);
        tracing.cross_cells(above, below, row);
        above = std::move(below);
    }
    FrisketList outlines;
    std::vector<Frisket*> around;       // by number of the edge: the outline that it is, or of which it is a hole
    for (const int number : tracing.row_points) {
        const EdgePoint& first = tracing.points[size_t(number)];
        if (first.outline >= 0)
            continue;
        // Seen from above, a hole begins where the row leaves the area. To the left lies the edge of what is around it.
        const bool hole = !first.entering;
        Frisket* const outer = hole ? around[size_t(tracing.points[size_t(first.before)].outline)] : nullptr;
        std::vector<FixedPoint> line = follow_edge(tracing.points, number, int(around.size()));
        simplify_closed_line(line, tolerance);
        around.push_back(outer);
        if (line.empty() || (hole && !outer))
            continue;
        line.push_back(line.front());
        Frisket& outline = (hole ? outer->children : outlines).emplace_back();
        outline.flags = frisket_active;
        outline.polygon = std::move(line);
        if (!hole)
            around.back() = &outline;
    }
    for (Frisket& outline : outlines)
        update_frisket_bounds(outline);
    return outlines;
}

}  // namespace canvora
