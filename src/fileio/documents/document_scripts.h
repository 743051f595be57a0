#pragma once

// Opening, saving, cloning and reverting in scripts.

namespace canvora {

struct FileSpec;

void register_file_scripts();
void record_saved_document(const FileSpec& file);       // records that the current document was saved there
void record_opened_document();          // records that the current document was opened

}  // namespace canvora
