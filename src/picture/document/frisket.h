#pragma once
#include "foundation/basics/rects.h"

#include <cstdint>
#include <list>
#include <string>
#include <vector>

// A frisket is a selection outline. Those of a picture that are active are rendered into
// the top bytes of its pixels. Plain values: copying a list makes a deep copy.

namespace canvora {

enum FrisketFlag : uint16_t {
    frisket_selected = 0x0002,
    frisket_inverted = 0x0004,          // subtracts from the selection
    frisket_polygon_stale = 0x0008,     // the polygon must be rebuilt from the path
    frisket_reserved = 0x0200,          // only carried from file to file
    frisket_never_hit = 0x0400,
    frisket_winding = 0x0800,           // nonzero winding rule instead of even-odd
    frisket_excluded = 0x1000,
    frisket_active = 0x2000,            // takes part in the selection
    frisket_path_closed = 0x8000,
};

struct PathPoint {
    int32_t flags = 0;
    FixedPoint anchor, control1, control2;      // of the segment that leaves this point
    bool operator==(const PathPoint&) const = default;
};

struct Frisket {
    uint16_t flags = 0;
    std::vector<FixedPoint> polygon;    // closed: the last point is the first again
    std::vector<PathPoint> path;        // what the polygon was made from; may be empty
    std::list<Frisket> children;        // holes, or the members of a group
    FixedRect bounds;
    Fixed feather = 0;                  // pixels
    uint16_t opacity = 0xFFFF;
    int16_t group_level = 0;            // depth among the groups, 1 at the top; 0 if not known
    bool group = false;                 // has members and no points
    bool open = false;                  // a group shown with its members
    std::string name;                   // at most 63 bytes
};

using FrisketList = std::list<Frisket>;         // the last one lies on top

// Recomputes the bounds from the points and the children. Returns true if there are none; the
// bounds are meaningless then.
bool update_frisket_bounds(Frisket& frisket);

void set_feather(FrisketList& friskets, Fixed feather);     // includes holes and group members

// Whether one of them, or a member of a group, has the flag.
bool any_frisket_has(const FrisketList& friskets, FrisketFlag flag);
inline bool has_active_frisket(const FrisketList& friskets) { return any_frisket_has(friskets, frisket_active); }
inline bool has_selected_frisket(const FrisketList& friskets) { return any_frisket_has(friskets, frisket_selected); }

}  // namespace canvora
