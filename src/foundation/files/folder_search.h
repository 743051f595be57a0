#pragma once
#include "platform/files/files.h"

#include <functional>
#include <optional>
#include <span>

// Files by name and by type in whole folder trees, and paths from scripts. Links to folders
// are not followed, and of each folder only the first 199 subfolders are visited. All end
// early when the user cancels.

namespace canvora {

// The program's folder: what the user has there, else what came with the program.
FileSpec file_spec_in_app_folder(std::string_view name);

// A path that begins with '/' is taken as it is. Others come from older sessions: ':', '\'
// and '/' separate, and the first part names a disk. A bare name, or a disk that isn't here,
// leads to the program's folder; a missing folder to the default folder.
FileSpec file_spec_from_path(std::string_view path);

// In `folder` itself, else anywhere in the program's folder. Any case.
std::optional<FileSpec> find_file_in_folder_tree(const FileSpec& folder, std::string_view name,
                                                 std::span<const uint32_t> types);

// For lists of what is installed: calls back for every file of these types in the folder and below it.
void scan_folder_files(int16_t volume, int32_t folder, std::span<const uint32_t> types,
                       const std::function<void(const FileSpec&, const FileInfo&)>& callback);

}  // namespace canvora
