#pragma once

namespace canvora {

// The dialog with the four texts and the tie-up of the current weave. It changes nothing before OK.
void edit_current_weave();

}  // namespace canvora
