#pragma once
#include "picture/cruiser.h"
#include "platform/files.h"

// Opens native documents. Objects that no feature knows yet are left out; the user hears of
// it, and the document is marked as incomplete so that no save replaces its file.

namespace canvora {

struct Picture;

// Null after a message, or when the user stopped it. The file stays the caller's.
Owned<Picture> read_native_document(const FileSpec& spec, FileRef file);

// From the first header alone.
bool read_native_size(FileRef file, int& height, int& width);

}  // namespace canvora
