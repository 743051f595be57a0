#pragma once
#include <cstdint>

namespace canvora {

struct FileSpec;

// A library of this type that is given at the start or dropped on the program is handed to `open`.
// Other libraries are ignored there.
void add_library_opener(uint32_t file_type, void (*open)(const FileSpec& file));

}  // namespace canvora
