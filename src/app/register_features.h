#pragma once

namespace canvora {

// Fills the tables of commands and conditions. The resources must be open.
void register_features();

}  // namespace canvora
