#pragma once

// The Gradation page of Art Materials: drawer, swatch, strip, and the ring that turns the angle.

namespace canvora {

void register_gradation_page();
void refresh_grad_controls();           // announces all that the page shows
void redraw_gradation_swatches();

}  // namespace canvora
