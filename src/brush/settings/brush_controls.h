#pragma once
#include "brush/settings/brush_settings.h"

// The brush as palettes show it, and what else than its sliders they change. See also
// brush_sliders.h and method_choice.h.

namespace canvora {

void show_brush();                      // in all controls, after another one became current
void enable_brush_controls();           // those that have an effect on it

// All wet paint looks, and dries, as the last wet brush or the fringe slider wanted it.
void set_wet_fringe(Fixed fringe);
void show_wet_fringe();                 // that of the current brush, if it is a wet one

bool brush_clones();                    // it takes its pixels or colors from the clone source

// After the shape of the dab was changed: builds the dabs if that is quick or if the user
// wants it always, else lets him press Build.
void check_dab_set_built();

enum class DabType : uint8_t { computed, single_pixel, bristle, captured };     // numbers of scripts
DabType dab_type(const BrushDabSettings& dab);

void register_brush_controls();

}  // namespace canvora
