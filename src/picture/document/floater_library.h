#pragma once
#include <string_view>

namespace canvora {

struct Cruiser;

// Asks for a name and stores the selected floater, or group of image floaters, under it. The
// floater stays in its document; removing it is up to the caller.
enum class LibraryAnswer { refused, stored, failed };
LibraryAnswer add_floater_to_library(Cruiser& floater);

}  // namespace canvora
