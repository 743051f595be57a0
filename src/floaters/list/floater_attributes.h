#pragma once

// The name, place, note and masking of the current object: their dialog and script command.

namespace canvora {

void register_floater_attributes();

}  // namespace canvora
