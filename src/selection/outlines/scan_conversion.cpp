/*
 * Turns an outline and its holes into coverage per pixel and blends that into the bytes of a
 * plane, towards 0, or towards 255 with `subtract`. The sides of the polygons become edges, which
 * a sweep from the top down keeps in an active list while they cross the current line. The sorted
 * crossings of a line become spans, and those of four lines add up to steps of coverage along one
 * row. `RunWriter` cuts the row into runs and holds them until the sweep reaches another row of
 * tiles, so rows must come in ascending order.
 */
#include "selection/outlines/scan_conversion.h"

#include "picture/tiles/tiled_buffer.h"
#include "platform/base/cpu.h"

#include <algorithm>
#include <cstring>

// The outline is sampled along four lines in each row of pixels. Coordinates here are quarter
// pixels as 16.16 numbers in 64 bits.

namespace canvora {

namespace {

constexpr int samples = 4, full_coverage = samples * samples;

struct Edge {
    int first_line = 0, end_line = 0;
    int64_t x = 0, step = 0;            // on the current line, and from one line to the next
    int direction = 0;                  // 1 downwards, -1 upwards
};

struct Crossing {
    int x = 0, direction = 0;           // in samples
};

// From this pixel on, the row has `change` more samples inside.
struct CoverageStep {
    int column = 0, change = 0;
};

// Pixels of equal coverage in one row of one tile.
struct Run {
    int offset = 0, count = 0, coverage = 0;
};

int64_t ceiling(int64_t value) { return (value + 0xFFFF) >> 16; }

void collect_edges(const Frisket& frisket, Point origin, int lines, std::vector<Edge>& edges)
{
    const auto x_of = [&](FixedPoint p) { return (p.x - int64_t(origin.h) * fixed_one) * samples; };
    const auto y_of = [&](FixedPoint p) { return (p.y - int64_t(origin.v) * fixed_one) * samples; };
    for (size_t i = 0; i + 1 < frisket.polygon.size(); ++i) {
        FixedPoint top = frisket.polygon[i], bottom = frisket.polygon[i + 1];
        const int direction = bottom.y < top.y ? -1 : 1;
        if (direction < 0)
            std::swap(top, bottom);
        const int64_t first = std::max<int64_t>(ceiling(y_of(top)), 0);
        const int64_t end = std::min<int64_t>(ceiling(y_of(bottom)), lines);
        if (first >= end)
            continue;
        const int64_t across = (x_of(bottom) - x_of(top)) * fixed_one, down = y_of(bottom) - y_of(top);
        // Rounded to the nearest by adding half of `down` with the sign of `across`. Then `x` is
        // moved from the top point to the first line, which may lie far below it after clipping.
        const int64_t step = (across + (across < 0 ? -down : down) / 2) / down;
        const int64_t x = x_of(top) + ((step * (first * fixed_one - y_of(top)) + 0x8000) >> 16);
        edges.push_back({int(first), int(end), x, step, direction});
    }
    // Holes go into the same list, so the fill rule alone decides what they cut out.
    for (const Frisket& hole : frisket.children)
        collect_edges(hole, origin, lines, edges);
}

// The sorted crossings of one line open and close its spans.
void add_spans(std::span<const Crossing> crossings, bool winding_rule, std::vector<CoverageStep>& steps)
{
    int winding = 0;
    for (const Crossing& crossing : crossings) {
        const bool was_inside = winding != 0;
        // Without the winding rule this flips between 0 and 1. With it the directions are summed,
        // and only a change from or to 0 opens or closes a span.
        winding = winding_rule ? winding + crossing.direction : !winding;
        if (was_inside == (winding != 0))
            continue;
        // A span that opens at sample 6 has column 1 and part 2: two more samples from pixel 1 on
        // and another two from pixel 2 on, which makes the full four of this line.
        const int sign = was_inside ? -1 : 1, column = crossing.x / samples, part = crossing.x % samples;
        steps.push_back({column, sign * (samples - part)});
        if (part != 0)
            steps.push_back({column + 1, sign * part});
    }
}

uint8_t blend_coverage(uint32_t selection, int coverage, bool subtract)
{
    // Full coverage stands apart because 16 * 16 exceeds 255. At coverage 8 `keep` is 127, so a
    // byte of 255 becomes 127, and with `subtract` a byte of 0 becomes 128.
    const uint32_t keep = coverage == full_coverage ? 0 : 255 - 16 * coverage;
    return uint8_t(subtract ? 255 - ((255 - selection) * keep + 127) / 255 : (selection * keep + 127) / 255);
}

CANVORA_WIDE_LOOPS void write_top_bytes(uint32_t* tile, std::span<const Run> runs, bool subtract)
{
    for (const auto [offset, count, coverage] : runs) {
        uint32_t* pixels = tile + offset;
        if (coverage == full_coverage) {
            const uint32_t top = subtract ? 0xFF000000 : 0;
            for (int i = 0; i < count; ++i)
                pixels[i] = (pixels[i] & 0xFFFFFF) | top;
        } else {
            for (int i = 0; i < count; ++i)
                pixels[i] = (pixels[i] & 0xFFFFFF) | uint32_t(blend_coverage(pixels[i] >> 24, coverage, subtract)) << 24;
        }
    }
}

void write_plane_bytes(uint8_t* tile, std::span<const Run> runs, bool subtract)
{
    for (const auto [offset, count, coverage] : runs) {
        uint8_t* bytes = tile + offset;
        if (coverage == full_coverage)
            std::memset(bytes, subtract ? 255 : 0, count);
        else
            std::transform(bytes, bytes + count, bytes, [&](uint8_t old) { return blend_coverage(old, coverage, subtract); });
    }
}

// Gathers the runs of one row of tiles, so that each tile is visited once.
struct RunWriter {
    const BytePlane& plane;
    bool subtract = false;
    int tile_width = plane.top_bytes ? tile_side : tile_row_bytes;
    std::vector<std::vector<Run>> runs = std::vector<std::vector<Run>>(plane.tiles.columns);
    int tile_row = 0;
    Rect written = {};

    void flush()
    {
        for (int column = 0; column < plane.tiles.columns; ++column) {
            Tile* tile = runs[column].empty() ? nullptr : load_tile_to_change(plane.tiles, column, tile_row);
            if (tile && plane.top_bytes)
                write_top_bytes(tile->pixels, runs[column], subtract);
            else if (tile)
                write_plane_bytes(reinterpret_cast<uint8_t*>(tile->pixels), runs[column], subtract);
            runs[column].clear();
        }
    }

    void add_row(int row, std::vector<CoverageStep>& steps)
    {
        if (row / tile_side != tile_row) {
            flush();
            tile_row = row / tile_side;
        }
        std::ranges::sort(steps, {}, &CoverageStep::column);
        int coverage = 0;
        for (size_t i = 0; i + 1 < steps.size(); ++i) {
            coverage += steps[i].change;
            const int left = steps[i].column, right = steps[i + 1].column;
            // Several steps may share a column; the coverage holds only once the last of them is
            // added.
            if (coverage == 0 || left == right)
                continue;
            mtb_union_rect(written, make_rect(row, left, row + 1, right), written);
            for (int x = left, count; x < right; x += count) {
                count = std::min(right - x, tile_width - x % tile_width);
                runs[x / tile_width].push_back({row % tile_side * tile_width + x % tile_width, count, coverage});
            }
        }
    }
};

}  // namespace

Rect scan_convert_frisket(const Frisket& outline, const BytePlane& plane, Point origin, bool subtract)
{
    std::vector<Edge> edges, active;
    collect_edges(outline, origin, plane.height * samples, edges);
    std::ranges::sort(edges, std::greater(), &Edge::first_line);       // the next one stands last

    RunWriter writer{plane, subtract};
    std::vector<Crossing> crossings;
    std::vector<CoverageStep> steps;
    for (int row = 0; !edges.empty() || !active.empty(); ++row) {
        // Skips rows that no edge reaches. The loop's condition ensures that `edges` is not empty
        // here.
        if (active.empty())
            row = edges.back().first_line / samples;
        steps.clear();
        for (int line = row * samples; line < (row + 1) * samples; ++line) {
            for (; !edges.empty() && edges.back().first_line == line; edges.pop_back())
                active.push_back(edges.back());
            crossings.clear();
            for (Edge& edge : active) {
                // Clamped rather than dropped, so that a span which begins left of the plane still
                // opens, at column 0, and none runs past the right side.
                crossings.push_back({int(std::clamp<int64_t>(ceiling(edge.x), 0, plane.width * samples)), edge.direction});
                edge.x += edge.step;
            }
            std::erase_if(active, [&](const Edge& edge) { return edge.end_line == line + 1; });
            // Sorted anew on each line, since edges may cross each other.
            std::ranges::sort(crossings, {}, &Crossing::x);
            add_spans(crossings, outline.flags & frisket_winding, steps);
        }
        writer.add_row(row, steps);
    }
    // No later row pushes out the runs of the last row of tiles.
    writer.flush();
    return writer.written;
}

}  // namespace canvora
