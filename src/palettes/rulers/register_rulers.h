#pragma once

namespace canvora {

void register_rulers();         // also guides, the layout grid and Grid Paper

}  // namespace canvora
