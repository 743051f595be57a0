#pragma once

namespace canvora {

void register_brush_pages();            // the brush's sliders, and the popups of variants and methods

}  // namespace canvora
