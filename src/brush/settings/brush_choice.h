#pragma once
#include "brush/settings/brush_library.h"

#include <string>
#include <string_view>
#include <vector>

// Which brush of the open library is in use, and which of its variants. current_brush has its
// settings, with what the user has changed since.

namespace canvora {

struct BrushChoice {
    std::string brush;
    std::vector<LibraryVariant> variants;
    int variant = -1;                   // index into `variants`; -1 if the brush has none
};
extern BrushChoice brush_choice;        // changed by the functions below only
std::string current_variant_name();
std::optional<BrushVariant> stored_brush_variant();     // as choosing it gives it: the built variant, if one was saved

// Both make the brush tool current too, and record what was chosen. They return false after a
// message and keep the old brush.
bool choose_brush_in_drawer(std::string_view brush);        // with the variant that was used last
bool switch_brush_variant(int index);

// Chooses for a script or an end of the pen; the variant that the user chose last stays marked.
// Returns false if another brush had to be taken; with `report` the user is told so.
bool select_brush_variant_by_names(const BrushName& wanted, bool report);

// Calls add_library_variant and brings the menus up to date.
bool add_brush_variant(const BrushName& name, std::vector<uint8_t> data);

constexpr int own_brush_library = 2;    // the program's, in the list of file names

// Opens the library that the preferences name, else the program's own, and chooses its first brush.
// Without any library the built-in brush stays.
void open_default_brush_library();

// Lists the variants of the brush in use as the open library has them now. The settings in use stay.
void list_variants_again();

// Call after the open library was changed from outside. The brush in use stays if its variants do.
void refresh_brush_choice();
// Call before that if a brush has another name now. Returns whether it is the one in use.
bool follow_new_brush_name(std::string_view name, std::string_view new_name);

void record_brush_variant();
void register_brush_choice();
void register_variant_scripts();

}  // namespace canvora
