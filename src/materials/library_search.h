#pragma once
#include "materials/library_kinds.h"
#include "shell/preferences/saved_folders.h"

#include <functional>
#include <optional>
#include <span>

// Finds the library that a script, a look or a button names. The name is mostly that of a file, since others keep
// their libraries elsewhere; the recording of a run has whole paths.

namespace canvora {

using HoldsItem = std::function<bool(const FileSpec& library)>;

// Looks beside the open library (without a name: there is none), in the folders of the user and of the
// program, and where the user chose libraries, the last place first. Returns the first file of that name for which `holds`
// returns true.
std::optional<FileSpec> find_library_of_script(std::string_view name, LibraryKind kind, const FileSpec& open,
                                               const HoldsItem& holds);
// The same for any files.
std::optional<FileSpec> find_file_of_script(std::string_view name, std::span<const uint32_t> types, const FileSpec& open,
                                            const HoldsItem& holds, SavedFolder used_last = SavedFolder::libraries);

// For an item that a script brings along: the first library of that name, or the place for a new one. Paths are
// not followed.
FileSpec library_for_item_of_script(std::string_view name, LibraryKind kind, const FileSpec& open);

}  // namespace canvora
