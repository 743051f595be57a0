#pragma once
#include "picture/document/picture.h"

#include <cstdint>

// What composing needs of the objects that features own: shapes and plug-in floaters. The
// record of a feature begins with the one here, and the feature fills in the functions.

namespace canvora {

enum ShapeFlag : uint32_t {
    shape_filled = 0x2, shape_stroked = 0x4,
    drawn_as_pixels = 0x100,    // not as an outline; see mark_shape_render_caches. Floaters can have it too
};

enum class ShapePart { fill, stroke };

struct DrawnShape : Cruiser {
    DrawnShape() : Cruiser(ObjectKind::shape) {}

    uint32_t fill_color = 0, stroke_color = 0;              // 0x00RRGGBB
    uint16_t fill_opacity = 0xFFFF, stroke_opacity = 0xFFFF;
    Fixed stroke_width = 0;                                 // pixels
    int point_count = 0;                                    // one point alone draws nothing
    Owned<Picture> fill_render, stroke_render;              // the parts as floaters, kept for a while
};

inline bool has_stroke(const DrawnShape& shape) { return shape.flags & shape_stroked && shape.stroke_width > 0; }
inline bool is_painted(const DrawnShape& shape) { return shape.flags & shape_filled || has_stroke(shape); }
inline bool draws_anything(const DrawnShape& shape) { return is_painted(shape) && shape.point_count != 1; }

inline int composite_method_of(const DrawnShape& shape, ShapePart part)
{
    return shape.flags >> (part == ShapePart::fill ? 20 : 26) & 63;
}

struct DrawnPluginFloater : Cruiser {
    DrawnPluginFloater() : Cruiser(ObjectKind::plugin_floater) {}

    Owned<Picture> picture;     // what it shows; its look says how it is laid
};

}  // namespace canvora
