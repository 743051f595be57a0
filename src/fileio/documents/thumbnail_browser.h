#pragma once
#include "platform/files/files.h"

namespace canvora {

// Shows the pictures of the folder in which `file` lies, side by side. Returns true and sets the
// file's name when the user chose one.
bool browse_thumbnails(FileSpec& file, bool native_only);

}  // namespace canvora
