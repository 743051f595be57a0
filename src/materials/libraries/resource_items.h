#pragma once
#include "materials/library_kinds.h"
#include "picture/pixels/pic.h"

#include <optional>

// The items of a library whose kind keeps each in one named resource, with a small icon of the same
// id beside it: gradations and weaves. These work on any open file, look into no other, and know
// nothing of the current item. Data is in its stored, big-endian form.

namespace canvora {

constexpr int item_icon_size = 30, item_sample_size = 64;

struct ItemFormat {
    LibraryKind kind;
    uint32_t item_type;
    // Returns a square of item_sample_size, or null if the data is damaged.
    std::unique_ptr<Pic> (*draw_sample)(std::span<const uint8_t> data);
};

struct ItemFile {
    const ItemFormat& format;
    ResFile file = no_res_file;
};

std::vector<std::string> library_item_names(const ItemFile& library);       // in the order of their ids
bool has_library_item(const ItemFile& library, std::string_view name);
std::optional<std::vector<uint8_t>> read_library_item(const ItemFile& library, std::string_view name);
// The stored icon, or one drawn now. Null for an item that is missing or damaged.
std::unique_ptr<Pic> library_item_icon(const ItemFile& library, std::string_view name);

// These write the file at once. When that fails they show a message and return false, and the
// library is as it was. Storing and copying replace an item of that name; renaming refuses to.
bool store_library_item(const ItemFile& library, std::string_view name, std::span<const uint8_t> data);
bool copy_library_item(const ItemFile& from, std::string_view name, ResFile to);
bool rename_library_item(const ItemFile& library, std::string_view name, std::string_view new_name);
bool delete_library_item(const ItemFile& library, std::string_view name);

// Adds the icons that are missing and removes those without an item, if the file can be changed.
void update_library_icons(const ItemFile& library);

}  // namespace canvora
