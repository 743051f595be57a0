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

bool rebuild_brush();                   // makes the dabs for the current settings; not recorded
// After the shape of the dab was changed: makes the dabs, and records that, if it is quick or if the
// user always wants it. Else the Build button is enabled.
void check_dab_set_built();

enum class DabType : uint8_t { computed, single_pixel, bristle, captured };     // numbers of scripts
DabType get_dab_type(const BrushDabSettings& dab);

void register_brush_controls();

}  // namespace canvora
