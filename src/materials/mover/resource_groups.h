#pragma once
#include "materials/library_kinds.h"
#include "picture/pixels/pic.h"

// The items of resource libraries that consist of several resources: brushes, papers, paths, brush
// looks, older scripts and lightings. An item is always copied, renamed or deleted whole. Changes are
// written at once; on false the user has declined or seen a message, and the library is as it was.

namespace canvora {

struct ResourceLibrary {
    LibraryKind kind;
    ResFile file;
};

std::vector<std::string> resource_item_names(const ResourceLibrary& library);
std::unique_ptr<Pic> resource_item_icon(const ResourceLibrary& library, std::string_view name);     // of any size, or null

bool copy_library_resources(const ResourceLibrary& from, std::string_view name, ResFile to);
bool delete_library_resources(const ResourceLibrary& library, std::string_view name);
bool rename_library_resources(const ResourceLibrary& library, std::string_view name, std::string_view new_name);

// Brushes keep their icon as a stored picture.
std::vector<uint8_t> brush_picture(ResFile library, std::string_view brush);
bool store_brush_picture(ResFile library, std::string_view brush, std::vector<uint8_t> picture);

}  // namespace canvora
