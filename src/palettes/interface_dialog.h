#pragma once

namespace canvora {

void register_interface_dialog();

}  // namespace canvora
