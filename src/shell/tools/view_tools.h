#pragma once

namespace canvora {

void register_view_tools();             // magnifier, grabber and rotate page

}  // namespace canvora
