#pragma once

// The Brush page of the Controls palette can carry copies of finer settings of the brush, in columns
// to the right of its own. Which ones is part of the variant: see BrushDabSettings::controls_options.

namespace canvora {

// Brings the copies into line with the current brush. Does nothing while that asks for the same ones.
void rebuild_controls_palette();

void customize_controls_palette();      // the dialog

}  // namespace canvora
