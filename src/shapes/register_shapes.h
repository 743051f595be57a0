#pragma once

namespace canvora {

// Shapes as objects, their tools, commands and script commands, and the text tool.
void register_shapes();

}  // namespace canvora
