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

struct ShapeDrawing {
    // Lays one part over the pixels of `rect`, a rectangle of the document of which every
    // step-th pixel of every step-th row is there.
    void (*draw)(const DrawnShape& shape, ShapePart part, const Rect& rect, int step, uint32_t* pixels,
                 int row_width) = nullptr;
    // Renders the shape's fill and stroke as floaters, in document coordinates. False when there is no room.
    bool (*render)(DrawnShape& shape, Owned<Picture>& fill, Owned<Picture>& stroke) = nullptr;
    bool (*contains)(const DrawnShape& shape, ShapePart part, FixedPoint point) = nullptr;
};
extern ShapeDrawing shape_drawing;

struct DrawnPluginFloater : Cruiser {
    DrawnPluginFloater() : Cruiser(ObjectKind::plugin_floater) {}

    Owned<Picture> picture;     // what it shows; its look says how it is laid
};

struct PluginFloaterDrawing {
    // Updates the plug-in floaters over `rect`, except `source`, after a change beneath them.
    void (*update)(Picture& document, const Picture* source, const Rect& rect) = nullptr;
    // Before a redraw. What they change beyond the area is added to it.
    void (*render)(Picture& document, Rect& area) = nullptr;
};
extern PluginFloaterDrawing plugin_floater_drawing;

}  // namespace canvora
