#pragma once

namespace canvora {

struct Picture;

// "Revert": the current document becomes what its file holds, without undo. What the user
// painted stays when the file can't be read.
void run_revert();
bool revert_document(Picture& document);            // doesn't ask; returns false on failure or cancel
// Asks when the user had unsaved work in the document before the script began. Returns false on Cancel.
bool script_may_revert(Picture& document);

}  // namespace canvora
