#pragma once

// The picture of the current dab, as large as the current document shows it: the outline of its
// smallest and largest size or, after a click, the real dab.

namespace canvora {

void register_dab_preview();
void refresh_dab_preview();             // if it shows another dab than the current one

}  // namespace canvora
