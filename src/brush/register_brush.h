#pragma once

namespace canvora {

// Registers the commands of brushes. The soft round brush is current until a library is opened.
void register_brush();

}  // namespace canvora
