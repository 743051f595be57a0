#pragma once

// Opening, cloning and reverting in scripts.

namespace canvora {

void register_file_scripts();
void record_opened_document();          // records that the current document was opened
void record_opened_as_clone();          // the same, for one that clones from another

}  // namespace canvora
