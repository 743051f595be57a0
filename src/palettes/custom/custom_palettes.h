#pragma once
#include "palettes/kit/palette.h"

// Custom palettes are the user's own: one page of buttons, which stand for items of libraries or
// run commands. Nothing here writes their file; whoever changes them calls save_custom_palettes
// when the whole change is made.

namespace canvora {

constexpr int too_many_custom_palettes = 593;       // message

void register_custom_palettes();
void load_custom_palettes();            // at the start, after the standard palettes
void rebuild_custom_palette_menu();     // after one was made, deleted, renamed, shown or hidden

// Reads the index-th palette of a file, from 1, without all that is no button. Nothing after a message.
std::optional<PaletteDefinition> read_custom_palette(ResFile file, int index);

// Buttons that belong to no palette yet, to be copied onto one. The icon may be null, and of any size.
std::unique_ptr<PaletteObject> make_item_button(const LibraryRec& item, const Pic* icon, int source_palette_id);
std::unique_ptr<PaletteObject> make_command_button(std::string_view command, std::string_view label);

// Both add a copy of the button, and return null after a message. Points are global. Without a
// drop point, or when that cell is taken, the copy goes to the next free place.
PaletteRecord* build_custom_palette(Point top_left, const PaletteObject& button);
PaletteObject* build_custom_palette_button(const PaletteObject& button, PaletteRecord& palette, std::optional<Point> drop);

void remove_custom_palette_control(PaletteObject& button);      // frees it
void dispose_custom_palette(PaletteRecord& palette);

PaletteRecord* nth_custom_palette(int n);               // from 1, in the order of their slots; null beyond the last
PaletteRecord* custom_palette_at_point(Point global);   // the frontmost that is shown there, or null
std::string menu_text_of_name(const std::string& name);

}  // namespace canvora
