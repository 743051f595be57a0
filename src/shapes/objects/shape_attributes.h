#pragma once
#include "shapes/paths/shape.h"

#include <array>
#include <string>

// The attributes of shapes as the dialog and scripts handle them: numbered, each a 32-bit value.

namespace canvora {

struct Recording;

// In the order of tokens. Width, miter limit and flatness are 16.16; opacities 0 to 0xFFFF.
enum ShapeAttribute {
    attr_stroke, attr_stroke_color, attr_stroke_width, attr_stroke_opacity, attr_cap, attr_join, attr_miter_limit,
    attr_fill, attr_fill_color, attr_fill_opacity, attr_even_odd_fill, attr_flatness,
    attr_shape_name,            // the only one that is no number
    shape_attribute_count
};

struct ShapeAttributes {
    std::array<int32_t, attr_shape_name> values = {};
    std::string name;
};
using AttributeSet = std::array<bool, shape_attribute_count>;

ShapeAttributes attributes_of(const Shape& shape);
void set_attribute(Shape& shape, int attribute, const ShapeAttributes& from);      // limits the value; doesn't redraw

// For the selected shapes of the current document.
ShapeAttributes gather_shape_attributes(AttributeSet& uniform);     // those of the first, and where all agree
UndoRecord* note_selected_shape_attributes();                       // begins the undo step
void apply_shape_attribute(int attribute, const ShapeAttributes& from);
void finish_shape_attributes(const AttributeSet& changed, const ShapeAttributes& values);  // records them

void store_default_shape_attributes(const ShapeAttributes& values);    // also in the preferences; recorded

void put_default_shape_attributes(Recording& recording);

void register_shape_attributes();

}  // namespace canvora
