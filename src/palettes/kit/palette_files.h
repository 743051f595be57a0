#pragma once
#include "palettes/kit/palette.h"

#include <optional>
#include <string>

// Writes live palettes into resource files. A file is changed in memory only, and written in one
// piece when it is closed, so a failure leaves the old one as it was.

namespace canvora {

// To the current file. False after a message.
bool add_resource_checked(std::vector<uint8_t> data, uint32_t type, int16_t id, std::string_view name);

// As the resource with the palette's id. Its pictures and library records get ids that the file
// doesn't use yet. False after a message.
bool pack_palette(const PaletteRecord& palette, ResFile file);
void clear_palette_file(ResFile file, bool keep_layout);

std::string custom_palette_path();
// Puts the custom palettes in place of all that their file holds. False after a message.
bool save_custom_palettes();

std::optional<LibraryRec> load_library_rec(ResFile file, int16_t id);

}  // namespace canvora
