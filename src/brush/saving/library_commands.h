#pragma once
#include <cstdint>
#include <string>
#include <vector>

// The commands that change the open brush library. All return false if the user declines, or
// after a message; the library is then as it was.

namespace canvora {

// Makes a brush with an icon from the current document, and the settings in use as its variant.
bool save_brush(const std::string& name);
bool save_pen_pack();                   // keeps the current settings and dabs as the built variant
bool restore_default_variant();         // removes that again
bool delete_brush_variant();                            // the current one
bool copy_variant_to_brush(const std::string& brush);   // the current one, as the library has it

struct Picture;
// Returns the target rectangle of the document as the stored picture of a brush.
std::vector<uint8_t> make_brush_icon_from_picture(Picture& picture);

void register_library_commands();

}  // namespace canvora
