#pragma once

namespace canvora {

// The sliders and the sample of the pages Paint Bucket and Magic Wand.
void register_fill_pages();

}  // namespace canvora
