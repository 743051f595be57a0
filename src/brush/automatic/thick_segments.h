#pragma once
#include "foundation/basics/rects.h"
#include "picture/tiles/tiled_buffer.h"

#include <optional>
#include <span>

// Paints a line of segments as one soft band with round ends and joints, in the paint color and with
// the brush's tip profile. Each pixel keeps the highest coverage that it got, so a band that crosses
// itself doesn't build up. A segment is painted when the next one is known. Made for strokes without
// dabs and for effects that grow branches, on a canvas or in a preview.

namespace canvora {

struct Picture;
struct UndoRecord;

struct ThickSegment {
    FixedPoint start, end;
    Fixed start_radius = 0, end_radius = 0;
};

struct SegmentStyle {
    bool hard_edge = false;             // solid but for one pixel at the rim
    bool gray = false;                  // without `accumulate`: the coverage itself is painted, in all four bytes
};

struct SegmentRenderer {
    int height = 0, width = 0;
    Picture* target = nullptr;          // null: `buffer` is painted
    std::span<uint32_t> buffer;
    UndoRecord* undo = nullptr;

    // With `accumulate`, coverage is collected here. With `composite` too, the paint color is laid by
    // it over the pixels as they were before. Without, the target's top bytes hold the coverage.
    bool accumulate = false, composite = false;
    TiledBuffer coverage;               // 8 bits
    int tip_profile = 0;                // shapes the coverage that is accumulated

    std::optional<ThickSegment> pending;
    double edge_x = 0, edge_y = 0;      // the pending segment begins at the line across this direction
};

// Changed tiles are saved into the record, which compositing needs. Returns nothing without room or
// without that record. The target and the record must outlive the renderer.
std::optional<SegmentRenderer> begin_segment_renderer(Picture& target, UndoRecord* undo, bool accumulate, bool composite);
SegmentRenderer begin_plain_segment_buffer(std::span<uint32_t> buffer, int width, int height);     // makes it white

// All return a rectangle within the target, which may be empty: what the segment can reach, and what was painted.
Rect get_segment_bounds(const SegmentRenderer& renderer, const ThickSegment& segment, bool add_half);
Rect paint_thick_segment(SegmentRenderer& renderer, const ThickSegment& segment, SegmentStyle style);
Rect finish_thick_stroke(SegmentRenderer& renderer, SegmentStyle style);

}  // namespace canvora
