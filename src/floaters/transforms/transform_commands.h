#pragma once

namespace canvora {

bool set_transform_dialog();        // for the current object; true when it was changed

void register_transforms();         // Free Transform, Set Transform, Commit Transform and Place File, with handles and scripts

}  // namespace canvora
