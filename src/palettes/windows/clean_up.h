#pragma once

namespace canvora {

// Hides all palettes, takes the standard ones back to their own page or folds them, and redocks
// torn-off pages. An arrangement is applied after this.
void fold_all_palettes();

// "Clean Up Palettes": the folded palettes in columns at the right, Controls at the bottom left.
void run_clean_up_palettes();

}  // namespace canvora
