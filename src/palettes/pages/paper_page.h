#pragma once

// The Paper page of Art Materials: its drawer, the preview of the grain, and the scale.

namespace canvora {

void register_paper_page();
void refresh_paper_drawer();            // after another library was opened, or a paper added

}  // namespace canvora
