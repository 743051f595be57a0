#pragma once

// Saves in scripts. Played, they never write the file.

namespace canvora {

struct FileSpec;

void register_save_scripts();
void record_saved_document(const FileSpec& file);       // records that the current document was saved there
void record_bitmap_copy(const FileSpec& file);          // records that another picture is in this file now
// Call it after a command that made the current document and called it "Untitled-N": a replay would count on, and
// the steps after it not find their picture.
void record_next_free_name();

}  // namespace canvora
