#pragma once
#include "picture/compositing/object_drawing.h"

#include <cstdint>
#include <memory>
#include <vector>

// A shape is an object made of cubic curves, filled and stroked whenever it is drawn. Its
// sub-paths (holes and islands) are shapes too. They are painted with the attributes of the
// top-level shape and are never the current object.
//
// Call the functions of shape_changes.h before and after every change of a shape in a document.

namespace canvora {

struct ShapeCoverage;

// Besides ShapeFlag and ObjectFlag. Bits 20 to 31 are the composite methods.
enum PathFlag : uint32_t { shape_open = 0x1, shape_even_odd = 0x8 };

// The numbers of these four are stored in files and scripts.
enum class ShapeType : int16_t { path = 100, rectangle = 101, oval = 102 };
enum class LineCap : uint8_t { butt, round, square };
enum class LineJoin : uint8_t { miter, round, bevel };
enum PointFlag : uint32_t {
    segment_kind = 0xF0000,         // the mask of cubic_segment
    cubic_segment = 0x10000,        // a segment leaves this point; clear at the end of an open path
    corner_point = 0x100000,        // its two handles move independently
    point_selected = 0x200000,
    point_touched = 0x400000,
    handles_shown = 0x800000,       // of the segment that leaves this point
};

constexpr size_t max_shape_points = 32767;      // of one path
constexpr int max_shape_levels = 64;            // a shape, its sub-paths, their sub-paths, and so on

// An anchor, and the two control points of the segment that runs to the next anchor. A straight
// segment has them on its ends.
struct ControlPoint {
    uint32_t flags = 0;             // PointFlag
    FixedPoint anchor, control1, control2;
    uint32_t stored[3] = {};        // unused; carried from file to file
    bool operator==(const ControlPoint&) const = default;
};

inline bool has_segment(const ControlPoint& point) { return (point.flags & segment_kind) == cubic_segment; }
inline void set_segment(ControlPoint& point, bool on) { point.flags = (point.flags & ~segment_kind) | on * cubic_segment; }

// The plain values that a Shape adds to DrawnShape.
struct ShapePath {
    ShapeType type = ShapeType::path;
    LineCap cap = LineCap::butt;
    LineJoin join = LineJoin::miter;
    Fixed miter_limit = 7 * fixed_one;      // in stroke widths
    int16_t flatness = 1;                   // 0 to 100; edited and stored, but not used for drawing
    uint8_t stored_bytes[2] = {1, 0};       // unused; carried from file to file
    std::vector<ControlPoint> points;       // the first is not repeated: the last one's segment leads back to it
    FixedRect fixed_bounds;                 // with the stroke; see compute_shape_bounds
};

struct Shape : DrawnShape, ShapePath {
    Shape() = default;
    ~Shape();                               // disposes of its sub-paths

    ListLink sub_paths;                     // of Shape; the note_cruiser_ functions of Undo work on it
    mutable std::shared_ptr<ShapeCoverage> coverage[2];     // by ShapePart; kept from one redraw to the next
};

// The object as a shape, or null if it is something else.
inline Shape* shape_of(Cruiser* object)
{
    return object && object->kind == ObjectKind::shape ? static_cast<Shape*>(object) : nullptr;
}

inline bool is_open(const Shape& shape) { return shape.flags & shape_open; }
inline void set_shape_flag(Shape& shape, uint32_t flag, bool on) { shape.flags = on ? shape.flags | flag : shape.flags & ~flag; }

// The attributes that new shapes begin with. It has no points and is in no list.
extern Shape default_shape;
void load_default_shape();                  // from shape_prefs

Owned<Shape> alloc_shape();                 // blank
// A named copy of default_shape. A rectangle or an oval gets the points and bounds of `rect`, a
// path has no points yet. `flags` are added to the default fill, stroke and fill rule.
Owned<Shape> new_shape(Picture& document, ShapeType type, uint32_t flags = 0, const Rect& rect = {});
void make_shape_name(Picture& document, Shape& shape, ShapeType type);     // "Oval 7"

Owned<Shape> copy_shape(const Shape& shape);                // deep; not selected
void copy_shape_values(const Shape& from, Shape& to);       // all but the sub-paths, the note and `selected`
void append_sub_path(Shape& shape, Owned<Shape> sub_path);
int count_shape_levels(const Shape& shape);                 // 1 without sub-paths
void drop_shape_caches(Shape& shape);                       // its coverage and its renders

}  // namespace canvora
