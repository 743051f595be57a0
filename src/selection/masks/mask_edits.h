#pragma once
#include "platform/base/fixed.h"

#include <cstdint>

// Commands that change all of the current mask, or with `selection` the selection of the current
// document. Each is one undo step and is recorded. They return false when the user cancelled or a
// message was shown, and true also when there was nothing to do.

namespace canvora {

// What Auto Mask and Auto Select look at. The numbers are those of scripts and of the popup.
enum class MaskSource : int16_t {
    paper = 1,
    difference = 2,             // between the picture and the clone source
    clone_selection = 3,
    luminance = 4,
    clone_luminance = 5,
    current_color = 6,
};
bool mask_source_is_available(MaskSource source);

struct MaskSettings {
    MaskSource source = MaskSource::luminance;
    bool inverted = false;
    Fixed feather = 3 * fixed_one;      // pixels
};
extern MaskSettings mask_settings;

// With `ask`, a dialog lets the user change the settings first.
bool generate_auto_mask(bool ask, bool selection);
bool run_feather_mask(bool ask, bool selection);

bool invert_mask();
bool clear_mask();

}  // namespace canvora
