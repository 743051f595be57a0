#pragma once
#include "picture/document/cruiser.h"
#include "platform/files/files.h"

// Photoshop documents: layers become floaters, further channels stored masks. Both work like the
// readers of fileio/formats/readers.h.

namespace canvora {

struct Picture;

Owned<Picture> read_photoshop(const FileSpec& spec, FileRef file);
bool read_photoshop_info(FileRef file, int& height, int& width);

}  // namespace canvora
