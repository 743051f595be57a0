#pragma once
#include "platform/files/files.h"

#include <vector>

// The standard questions for a file. All return false when the user cancels.

namespace canvora {

// Shows files of these types; none: all files.
bool ask_open_file(std::string_view prompt, std::vector<uint32_t> types, FileSpec& out);
bool ask_save_file(std::string_view prompt, std::string_view default_name, uint32_t type, FileSpec& out);

// The open dialog with a New button, which asks for a name of the first type and makes an
// empty file: of resources, or what `create` makes. A file of that name may be replaced.
bool create_resource_file(const FileSpec& file);
bool choose_or_create_file(std::string_view prompt, const std::vector<uint32_t>& types, FileSpec& out,
                           bool (*create)(const FileSpec& file) = create_resource_file);

}  // namespace canvora
