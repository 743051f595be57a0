#pragma once
#include <string_view>

namespace canvora {

struct Cruiser;

// The open library of floaters; filled by the libraries.
struct FloaterLibrary {
    bool (*is_open)() = [] { return false; };
    bool (*has_item)(std::string_view name) = nullptr;
    bool (*store)(const Cruiser& floater, std::string_view name) = nullptr;     // replaces an item of that name
};
extern FloaterLibrary floater_library;

// Asks for a name and stores the selected floater, or group of image floaters, under it. The
// floater stays in its document; removing it is up to the caller.
enum class LibraryAnswer { refused, stored, failed };
LibraryAnswer add_floater_to_library(const Cruiser& floater);

}  // namespace canvora
