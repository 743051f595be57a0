#pragma once
#include "picture/document/floater_transform.h"

#include <string_view>

// Puts the canvas of a file into the current document as a transformed floater, in front of all others.
// One undo step, recorded. False after a cancel or a message.

namespace canvora {

struct FileSpec;

bool run_place_file();                          // asks for the file
bool place_file_dialog(const FileSpec& file);   // asks for its scale and place
bool replay_place(std::string_view path, const FloaterTransform& transform, bool retain_mask, bool with_pyramid);

}  // namespace canvora
