#pragma once

namespace canvora {

struct Picture;

// "Revert": the current document becomes what its file holds, without undo. What the user
// painted stays when the file can't be read.
void run_revert();
bool revert_document(Picture& document);            // doesn't ask; returns false on failure or cancel

}  // namespace canvora
