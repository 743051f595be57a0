#pragma once
#include "brush/cloning/plane_maps.h"
#include "brush/dabs/methods.h"
#include "platform/base/geometry.h"

// Which pixel of the clone source belongs to a pixel of the painted picture. The user gives up to
// four points in each; the clone type tells what follows from them. Until both sets are complete,
// nothing is moved. Nothing here records, unless it says so.

namespace canvora {

enum CloneType : uint8_t {              // stored in variants and scripts; the items of menu 526
    clone_normal, clone_offset, clone_turn_and_scale, clone_scale, clone_turn, clone_mirror, clone_shear,
    clone_bend, clone_perspective,
};

// The whole form counts for up to three points, the exact one for four.
struct ClonePoint {
    Point whole;
    PlanePoint exact;
};
using ClonePoints = std::array<ClonePoint, 4>;      // top left, top right, bottom right, bottom left

// What the user has given. It is good for one clone source.
struct CloneSets {
    CloneType type = clone_normal;      // that the mapping was built for: see use_clone_type
    int point_count = 0;                // that each set needs for the type
    ClonePoints source, destination;
    int source_entered = 0;
    int destination_pending = 0;
    uint32_t source_changes = 0;        // how often another clone source was chosen until then
};

struct CloneState : CloneSets {
    bool record_destination = false;    // a recording began while the source point waited for a stroke

    // The mapping. Strokes let the offset stray from its base.
    DabPlace offset, base_offset;       // of one point
    AffineMap affine;                   // of two or three
    BilinearMap bent_destination, bent_source;
    ProjectiveMap to_square, from_square;

    // The current pattern, which is kept scaled; its clone points count in unscaled pixels.
    const Picture* pattern = nullptr;
    Fixed pattern_scale = fixed_one;
};
extern CloneState clone_state;

inline bool clone_is_transformed() { return clone_state.point_count > 1; }

// Makes it the current brush's type; an unknown one counts as clone_normal. With another number
// of points, both sets become the corners of the source.
void use_clone_type(int type);
// Call when the clone source changes: its corners become the source points.
void reset_clone_points();
ClonePoints clone_source_corners();     // needs a clone source
void restart_clone_points();            // both sets have to be given anew
// After another type was used in between. Returns false if there is nothing to bring back, or the clone source is another one.
bool bring_back_clone_sets(const CloneSets& sets);

// After the last point of a set, the next one is its first again. The first function records
// what it changes besides the point: the clone type, and the source being taken anew.
void add_clone_source_point(Point point);
void add_clone_dest_point(Point point);
void move_clone_point(ClonePoint& point, PlanePoint way);
void build_clone_mapping();

// The result is cut off towards zero, and limited to 16 bits.
DabPlace map_clone_point(DabPlace place);
bool clone_tiles();                     // four points repeat the source's quadrilateral in every direction

// The exact mappings of four points.
inline PlanePoint map_bent(const CloneState& state, PlanePoint point, bool tiles)
{
    const PlanePoint unit = bilinear_inverse(state.bent_destination, point);
    return bilinear_forward(state.bent_source, tiles ? wrap_unit_square(unit) : unit);
}
inline PlanePoint map_in_perspective(const CloneState& state, PlanePoint point, bool tiles)
{
    const PlanePoint unit = apply_projective(state.to_square, point);
    return apply_projective(state.from_square, tiles ? wrap_unit_square(unit) : unit);
}

}  // namespace canvora
