#pragma once
#include "platform/base/fixed.h"

// How the selected objects of the current document lie on what is beneath them. Each operation
// opens its undo steps, marks the document, shows the new value in the palettes and records itself.

namespace canvora {

struct Picture;

enum class MaskingMode : int16_t { off = 0, inverted = 1, on = 2 };     // scripts carry one more

MaskingMode get_item_masking_mode(const Picture& floater);          // by its own transparency
MaskingMode get_background_masking_mode(const Picture& floater);    // by the document's selection
void set_item_masking(MaskingMode mode);                // of the current image floater
void set_background_masking(MaskingMode mode);

void apply_composite_method(int method);                // to the current floater, or the selected shapes
void apply_floater_opacity(Fixed opacity);
void apply_floater_feather(Fixed feather);              // to the current image floater
void apply_shape_stroke_width(Fixed width);             // 0 takes the stroke away
void set_shape_fill(bool on);

void register_floater_settings();

}  // namespace canvora
