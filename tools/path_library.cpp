/*
 * Turns each block of path text into a frisket and writes it by name into the output file. The
 * first line of points is the outer outline, and those after each `hole` become its children.
 * Points and their curve flags grow side by side while a block is read, and close_line needs both
 * to fill in the control points. A CompileError ends the run in main, which removes the half-made
 * file.
 */
#include "foundation/files/byte_order.h"
#include "platform/files/resources.h"
#include "resource_compiler/source.h"
#include "selection/library/path_library.h"
#include "selection/outlines/frisket_geometry.h"
#include "selection/outlines/packed_friskets.h"

#include <cstdio>
#include <filesystem>
#include <utility>

// path_library OUTPUT.FRS TEXT
//
// Makes a library of paths; the head of resources/libraries/paths.txt tells how they are written.

using namespace canvora;

static FixedPoint read_point(Words& words)
{
    // Braces evaluate from left to right, so the first number written becomes the first element.
    const auto coordinate = [&] { return Fixed(next_number(words, 0, 10'000) * fixed_one); };
    return {coordinate(), coordinate()};
}

// Straight ways have their control points on their ends.
static Frisket close_line(std::vector<PathPoint> points, const std::vector<bool>& curved, const Line& source)
{
    if (points.size() < 3)
        fail(source, "a line needs three points");
    // Both controls of a point shape the way to the next one. The last way leads back to the
    // start: of four points, point 3 takes the anchor of point 0 as its control2.
    for (size_t i = 0; i < points.size(); ++i) {
        if (!curved[i]) {
            points[i].control1 = points[i].anchor;
            points[i].control2 = points[(i + 1) % points.size()].anchor;
        }
    }
    return frisket_from_path(std::move(points));
}

static Frisket read_outline(const Block& block)
{
    FrisketList lines;
    std::vector<PathPoint> points;
    std::vector<bool> curved;
    for (const Line& line : block.body) {
        for (Words words(line); !at_end(words);) {
            if (take_word(words, "hole")) {
                lines.push_back(close_line(std::exchange(points, {}), std::exchange(curved, {}), line));
            } else if (!points.empty() && take_word(words, "curve")) {
                // The curve belongs to the way that leaves the last point read, so one written
                // after the final point bends the closing way.
                points.back().control1 = read_point(words);
                points.back().control2 = read_point(words);
                curved.back() = true;
            } else {
                points.emplace_back().anchor = read_point(words);
                curved.push_back(false);
            }
        }
    }
    // No `hole` follows the last line, so it is closed here. An empty block fails here too, which
    // is why front() below has an element.
    lines.push_back(close_line(points, curved, block.headline));
    Frisket outline = std::move(lines.front());
    lines.pop_front();
    outline.children = std::move(lines);
    alternate_frisket_orientation(outline, 0);
    return outline;
}

int main(int count, char** arguments)
{
    if (count != 3) {
        std::fprintf(stderr, "usage: path_library OUTPUT.FRS TEXT\n");
        return 2;
    }
    resource_byte_order = swap_resource_bytes;
    const std::string output = std::filesystem::absolute(arguments[1]).string();
    // Otherwise paths from an earlier run could stay in the library.
    std::remove(output.c_str());
    try {
        for (const Block& block : read_blocks(arguments[2])) {
            Words headline(block.headline);
            if (!take_word(headline, "path"))
                fail(block.headline, "a path begins with: path \"Name\"");
            Frisket outline = read_outline(block);
            outline.name = next_quoted(headline);
            if (!write_path_into_file(output, outline.name, pack_frisket(outline, Polygons::keep), true))
                fail(block.headline, "can't write " + output);
        }
    } catch (const CompileError& error) {
        std::fprintf(stderr, "%s\n", error.what());
        std::remove(output.c_str());
        return 1;
    }
    return 0;
}
