#pragma once

namespace canvora {

// The menu commands and script commands that float, move, duplicate, delete and drop.
void register_floating_commands();

}  // namespace canvora
