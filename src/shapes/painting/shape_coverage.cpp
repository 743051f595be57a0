#include "shapes/painting/shape_coverage.h"

#include "shapes/painting/stroke_outliner.h"
#include "shapes/paths/path_walk.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace canvora {

constexpr int band_rows = 60, samples = 4, band_lines = band_rows * samples;

namespace {

// A line is a row of samples. Positions are 16.16 samples from the grid's top left.
struct Edge {
    int64_t x = 0, step = 0;        // at its first line, and from line to line
    int first = 0, end = 0;         // the lines that it crosses
    int direction = 0;              // 1 downward, -1 upward
};

struct Band {
    std::vector<Edge> edges;            // until the runs are made
    std::vector<CoverageRun> runs;
    std::vector<uint32_t> row_starts;   // in `runs`, and their end; empty until they are made
};

// Numbers along a row, most of them 0. Reading the others in order needs no sorting.
struct SparseRow {
    std::vector<int> values;
    std::vector<uint64_t> marks;        // a bit for each value that was added to
    size_t words = 0;                   // of `marks`, in use

    void prepare(size_t size)
    {
        words = size / 64 + 1;
        values.resize(std::max(values.size(), size));
        marks.resize(std::max(marks.size(), words));
    }
    void add(size_t index, int value)
    {
        values[index] += value;
        marks[index / 64] |= uint64_t(1) << index % 64;
    }
    // Leaves the row all zeros.
    template <class Visit> void take_each(Visit visit)
    {
        for (size_t word = 0; word < words; ++word) {
            if (marks[word] == 0)
                continue;
            for (uint64_t bits = std::exchange(marks[word], 0); bits != 0; bits &= bits - 1) {
                const int index = int(word * 64) + std::countr_zero(bits);
                visit(index, std::exchange(values[size_t(index)], 0));
            }
        }
    }
};

}  // namespace

struct ShapeCoverage {
    CoverageGrid grid;
    bool even_odd = false;
    std::vector<Band> bands;
};

CoverageGrid coverage_grid(const Shape& shape, const Rect& rect, int step)
{
    const auto block_start = [&](int side, int block) { return side - ((side - block) % step + step) % step; };
    const int top = block_start(shape.bounds.top, rect.top), left = block_start(shape.bounds.left, rect.left);
    return {step, top, left, (shape.bounds.bottom - top + step - 1) / step, (shape.bounds.right - left + step - 1) / step};
}

static int64_t round_up(int64_t fixed) { return (fixed + 0xFFFF) >> 16; }

static void add_polygon(ShapeCoverage& coverage, const Polygon& polygon)
{
    struct Position {
        int64_t x, y;
    };
    const CoverageGrid& grid = coverage.grid;
    const auto on_grid = [&](FixedPoint point) {
        const int64_t x = point.x - int64_t(grid.left) * fixed_one, y = point.y - int64_t(grid.top) * fixed_one;
        return grid.step == 1 ? Position{x * samples, y * samples} : Position{x / grid.step * samples, y / grid.step * samples};
    };
    Position before = on_grid(polygon.back());
    for (const FixedPoint point : polygon) {
        const Position to = on_grid(point), from = std::exchange(before, to);
        const Position &upper = from.y < to.y ? from : to, &lower = from.y < to.y ? to : from;
        int first = int(std::max<int64_t>(round_up(upper.y), 0));
        const int end = int(std::min<int64_t>(round_up(lower.y), grid.rows * samples));
        if (first >= end)
            continue;
        const int64_t step = (lower.x - upper.x) * fixed_one / (lower.y - upper.y);
        int64_t x = upper.x + ((step * (int64_t(first) * fixed_one - upper.y) + 0x8000) >> 16);
        while (first < end) {
            const int band = first / band_lines, band_end = std::min(end, (band + 1) * band_lines);
            coverage.bands[size_t(band)].edges.push_back({x, step, first, band_end, from.y < to.y ? 1 : -1});
            x += step * (band_end - first);
            first = band_end;
        }
    }
}

static void add_fill(ShapeCoverage& coverage, const Shape& path)
{
    if (path.points.size() < 2)
        return;
    static std::vector<CurvePoint> curve;
    Polygon polygon = {path.points[0].anchor};
    for (size_t i = 0; i < path.points.size() - is_open(path); ++i) {
        flatten_curve_segment(segment_of(path, i), painting_flatness, curve);
        for (size_t k = 1; k < curve.size(); ++k)
            polygon.push_back(curve[k].at);
    }
    add_polygon(coverage, polygon);
}

ShapeCoverage& shape_coverage(const Shape& shape, ShapePart part, const CoverageGrid& grid)
{
    std::shared_ptr<ShapeCoverage>& kept = shape.coverage[int(part)];
    if (kept && kept->grid == grid)
        return *kept;
    auto coverage = std::make_shared<ShapeCoverage>();
    coverage->grid = grid;
    coverage->bands.resize(size_t(grid.rows / band_rows + 1));
    if (part == ShapePart::fill) {
        coverage->even_odd = shape.flags & shape_even_odd;
        walk_shape(shape, [&](const Shape& path) { add_fill(*coverage, path); });
    } else {
        for (const Polygon& polygon : outline_stroke(shape, painting_flatness))
            add_polygon(*coverage, polygon);
    }
    kept = std::move(coverage);
    return *kept;
}

// Adds the spans of one line to `changes`, which tells for each pixel how its coverage differs from
// that of the pixel before it. The edges move on to the next line.
static void scan_line(const ShapeCoverage& coverage, int line, std::vector<Edge>& active, SparseRow& crossings,
                      SparseRow& changes)
{
    const int64_t width = coverage.grid.columns * samples;
    for (size_t i = 0; i < active.size();) {
        Edge& edge = active[i];
        crossings.add(size_t(std::clamp<int64_t>(round_up(edge.x), 0, width)), edge.direction);
        edge.x += edge.step;
        if (edge.end > line + 1) {
            ++i;
        } else {
            edge = active.back();
            active.pop_back();
        }
    }
    const int rule = coverage.even_odd ? 1 : ~0;
    int winding = 0;
    crossings.take_each([&](int x, int turns) {
        const int entering = (((winding + turns) & rule) != 0) - ((winding & rule) != 0);
        winding += turns;
        changes.add(size_t(x / samples), entering * (samples - x % samples));
        changes.add(size_t(x / samples + 1), entering * (x % samples));
    });
}

static void scan_band(const ShapeCoverage& coverage, Band& band, int first_row)
{
    const int first_line = first_row * samples, rows = std::min(band_rows, coverage.grid.rows - first_row);
    // The edges that begin on each line, as chains.
    std::vector<int> next(band.edges.size());
    std::array<int, band_lines> beginning;
    beginning.fill(-1);
    for (size_t i = 0; i < band.edges.size(); ++i)
        next[i] = std::exchange(beginning[size_t(band.edges[i].first - first_line)], int(i));

    // Everything that can fail is allocated first: the two rows must be left all zeros.
    static SparseRow crossings, changes;
    static std::vector<Edge> active;
    static std::vector<CoverageRun> row_runs;
    crossings.prepare(size_t(coverage.grid.columns) * samples + 1);
    changes.prepare(size_t(coverage.grid.columns) + 2);
    row_runs.reserve(size_t(coverage.grid.columns));
    active.clear();
    active.reserve(band.edges.size());
    std::vector<uint32_t> row_starts = {0};
    band.runs.clear();
    for (int row = 0; row < rows; ++row) {
        for (int line = row * samples; line < (row + 1) * samples; ++line) {
            for (int i = beginning[size_t(line)]; i >= 0; i = next[size_t(i)])
                active.push_back(band.edges[size_t(i)]);
            scan_line(coverage, first_line + line, active, crossings, changes);
        }
        int start = 0, covered = 0;
        row_runs.clear();
        changes.take_each([&](int x, int change) {
            if (change == 0)
                return;
            if (covered != 0)
                row_runs.push_back({uint16_t(start), uint16_t(x), uint16_t(covered)});
            start = x;
            covered += change;
        });
        band.runs.insert(band.runs.end(), row_runs.begin(), row_runs.end());
        row_starts.push_back(uint32_t(band.runs.size()));
    }
    band.row_starts = std::move(row_starts);
    band.edges = std::vector<Edge>();
}

std::span<const CoverageRun> coverage_of_row(ShapeCoverage& coverage, int row)
{
    Band& band = coverage.bands[size_t(row / band_rows)];
    const size_t in_band = size_t(row % band_rows);
    if (band.row_starts.empty())
        scan_band(coverage, band, row - row % band_rows);
    return {band.runs.data() + band.row_starts[in_band], band.runs.data() + band.row_starts[in_band + 1]};
}

}  // namespace canvora
