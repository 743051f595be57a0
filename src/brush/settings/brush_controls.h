#pragma once
#include "brush/settings/brush_settings.h"

// Shows the brush in the palettes, and handles their switches and popups. See also
// brush_sliders.h and method_choice.h.

namespace canvora {

void push_brush_to_controls();                      // updates all controls after another brush became current
void enable_brush_controls();           // enables the controls that affect the current brush

// Sets the fringe with which all wet paint is shown and dried.
void set_wet_fringe(Fixed fringe);
void show_wet_fringe();                 // sets the current brush's fringe, if it is a wet brush

bool brush_clones();                    // true if it takes its pixels or colors from the clone source

// After the shape of the dab was changed: builds the dabs if that is quick or if the user
// always wants it, else enables the Build button.
void check_dab_set_built();

enum class DabType : uint8_t { computed, single_pixel, bristle, captured };     // numbers of scripts
DabType get_dab_type(const BrushDabSettings& dab);

void register_brush_controls();

}  // namespace canvora
