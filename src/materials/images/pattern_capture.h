#pragma once

namespace canvora {

// "Capture Pattern": a rectangle of the document, or a floater, becomes an item of the pattern library.
void register_pattern_capture();

}  // namespace canvora
