#pragma once

// The Weave page of Art Materials.

namespace canvora {

void register_weave_page();
void refresh_weave_controls();          // announces all that the page shows

}  // namespace canvora
