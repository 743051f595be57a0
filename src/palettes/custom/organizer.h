#pragma once
#include "palettes/kit/palette.h"
#include "platform/files/files.h"

// The dialog that renames and deletes custom palettes, and carries them in files of their own.

namespace canvora {

void custom_palette_organizer();

// Both tell the user what went wrong, and refuse the file in which the custom palettes are kept.
bool export_custom_palette(const PaletteRecord& palette, const FileSpec& file);
PaletteRecord* import_custom_palette(const FileSpec& file);     // shown, in a free slot; null on failure

}  // namespace canvora
