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
    int variant = -1;                   // of these; -1: the brush has none
};
extern BrushChoice brush_choice;        // changed by the functions below only
std::string current_variant_name();
std::optional<BrushVariant> stored_brush_variant();     // as the library has it, without the user's changes

// Both make the brush tool current too, and record what was chosen. False after a message: the
// brush before stays.
bool choose_brush(std::string_view brush);          // with the variant that was used last
bool choose_variant(int index);

// What a script or an end of the pen wants; the variant that the user chose last stays marked.
// False when something else had to be taken. `report`: the user is told so.
bool choose_brush_by_name(const BrushName& wanted, bool report);

// add_library_variant, after which the menus offer it too.
bool add_brush_variant(const BrushName& name, std::vector<uint8_t> data);

// At start: the library that the preferences name, else the program's own, with its first brush.
// Without any the built-in brush stays.
void open_default_brush_library();

void record_brush_variant();
void register_brush_choice();
void register_variant_scripts();

}  // namespace canvora
