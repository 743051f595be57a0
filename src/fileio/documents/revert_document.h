#pragma once
#include "fileio/documents/stored_paths.h"

namespace canvora {

struct Picture;

// "Revert": the current document becomes what its file holds, without undo. What the user
// painted stays when the file can't be read.
void run_revert();
// Doesn't ask whether it may. Asks what to do with the file's paths, unless `convert_paths` tells it. Returns false on
// failure or cancel.
bool revert_document(Picture& document, std::optional<ConvertPaths> convert_paths);
// Asks when the user had unsaved work in the document before the script began. Returns false on Cancel.
bool script_may_revert(Picture& document);

}  // namespace canvora
