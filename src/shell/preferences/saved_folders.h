#pragma once
#include "platform/files/files.h"

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

// The folders where file dialogs start, by what is looked for. Each is where the user last
// found such a file; they are kept from one run to the next.

namespace canvora {

enum class SavedFolder : uint8_t {
    documents = 0,
    plugin_files = 1,       // of filters for shapes; while there is none, that of the documents
    libraries = 3,
    scripts = 5,
    movies = 6,
    nozzles = 7,
};

// A place without a name; the default folder while there is none.
FileSpec saved_folder(SavedFolder which);
void set_saved_folder(SavedFolder which, const FileSpec& file_or_folder);
// Where the user chose libraries, the last one first: scripts and looks find them there by their names.
const std::vector<FileSpec>& library_folders();
// The library that the preferences name: in the program's folder, else where the user chose libraries.
std::optional<FileSpec> find_library_at_start(std::string_view name);

void load_saved_folders();
void store_saved_folders();                     // into the preferences, which are still to be written

}  // namespace canvora
