#pragma once
#include "fileio/formats/file_contents.h"
#include "platform/files/files.h"

// Photoshop documents: layers become floaters, further channels stored masks. Both work like the
// readers of fileio/formats/readers.h.

namespace canvora {

FileContents read_photoshop(const FileSpec& spec, FileRef file);
PictureInfo read_photoshop_info(FileRef file);

}  // namespace canvora
