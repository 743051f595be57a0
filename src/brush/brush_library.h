#pragma once
#include "brush/brush_settings.h"
#include "platform/files.h"
#include "platform/resources.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// One library of brushes is open. A brush is a name with an icon, and up to 32 variants: sets of
// settings, of which one is in use. The library remembers for each brush which one that was.

namespace canvora {

struct LibraryVariant {
    int16_t id = 0;
    std::string name;
    bool available = true;              // false: made for a plug-in that isn't here
};

struct BrushLibrary {
    FileSpec file;
    ResFile resources = no_res_file;    // none until the first one was opened
    std::vector<std::string> brushes;   // in their order, as palettes show them
};
extern BrushLibrary brush_library;      // changed by the functions below only

// The brush in use. Its settings, current_brush, may have been changed since it was chosen.
struct BrushChoice {
    std::string brush;
    std::vector<LibraryVariant> variants;           // of that brush
    int variant = -1;                               // of these; -1: it has none
};
extern BrushChoice brush_choice;
std::string current_variant_name();

// In place of the one before. False after a message: that one stays. No brush is chosen by it.
bool open_brush_library_file(const FileSpec& file);
// At start: the one that the preferences name, else the program's own. With its first brush.
void open_default_brush_library();
void close_brush_library();             // at Quit: keeps which variants were in use

// All make the brush tool current too, and record what was chosen. False after a message:
// nothing has changed.
bool choose_brush(std::string_view brush);          // with the variant that was in use last
bool choose_brush_variant(int index);               // of brush_choice.variants

// What a script or the other end of the pen asks for. False when something else had to be
// taken: the user knows, unless it was asked `quietly`.
struct BrushName {
    FileSpec library;
    std::string brush, variant;
};
bool choose_brush_by_name(const BrushName& wanted, bool quietly = false);

// Whether the library has the variant. With `settings` it gets it, and the file is made if need be.
bool library_has_variant(const BrushName& name);
bool add_variant_to_library(const BrushName& name, std::vector<uint8_t> settings);

// What is stored of the variant in use. Nothing without a library.
std::optional<BrushVariant> stored_brush_variant();

void register_brush_library();

}  // namespace canvora
