#pragma once
#include "picture/document/frisket.h"

#include <vector>

// An area by the lines that run through it, a quarter of a pixel apart, upright and level. Each line keeps exactly where
// it enters and leaves the area. So areas are joined, cut and grown line by line, however their outlines cross, and
// then traced back into outlines.

namespace canvora {

// Where a line crosses the edge of an area. The edge's normal has a part along the line and one across it. A rough
// selection has millions of these.
struct AreaCrossing {
    Fixed at = 0;
    int16_t normal_along = 0, normal_across = 0;        // from -normal_one to normal_one
};
constexpr int normal_one = INT16_MAX;
using AreaLine = std::vector<AreaCrossing>;     // in order; the line enters the area at the first one

struct Area {
    Rect bounds;                        // pixels; nothing lies beyond them
    std::vector<AreaLine> rows, columns;
};

// What an area is joined from. `bounds` are those of the area.
struct AreaParts {
    explicit AreaParts(const Rect& bounds);

    struct Span {
        AreaCrossing from, to;
    };
    using Lines = std::vector<std::vector<Span>>;
    Rect bounds;
    Lines rows, columns;                // in any order, and they may overlap
};
// What the outline covers with its holes, by its own fill rule.
void add_outline(AreaParts& parts, const Frisket& outline);
// All that lies within `distance` pixels of the outline or of one of its holes, on either side.
void add_surroundings(AreaParts& parts, const Frisket& outline, double distance);

Area join_parts(AreaParts parts);
// `covers` tells whether a place belongs to the result that lies in the first area, and in the second.
Area combine_areas(Area first, Area second, bool (*covers)(bool, bool));

// One active outline for each part of the area, as a polygon with its holes. It lies within 1/32 pixel of the edge.
// Moves the progress from `start` to `end`. Returns nothing when the user cancelled, and leaves user_abort set.
FrisketList trace_area(const Area& area, int start, int end);

}  // namespace canvora
