#pragma once

// Opening, cloning and reverting in scripts.

namespace canvora {

void register_file_scripts();
void record_opened_document();          // the current one

}  // namespace canvora
