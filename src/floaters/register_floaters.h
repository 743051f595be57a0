#pragma once

namespace canvora {

void register_floaters();       // their lists and commands, transforms, and changes of the canvas

}  // namespace canvora
