#pragma once

namespace canvora {

// The menu commands and script commands of masks.
void register_mask_commands();

}  // namespace canvora
