#pragma once
#include "picture/pixels/pic.h"
#include "platform/files/files.h"

#include <memory>

// Opens native documents. Plug-in floaters and objects of unknown kinds are left out; the user hears
// of it, and the document is marked as incomplete so that no save replaces its file.

namespace canvora {

struct FileContents;
struct PictureInfo;

// The file stays the caller's.
FileContents read_native_document(const FileSpec& spec, FileRef file);

// The same without a word, for previews. No document when anything is wrong with the canvas or an object.
FileContents read_native_document_quietly(FileRef file);

// Reads the picture's size from the first header.
PictureInfo read_native_file_info(FileRef file);

// The picture as it is seen, reduced; the canvas alone when all its layers would take too long. Null when it is
// damaged, or so large that the user would wait even for that.
std::unique_ptr<Pic> read_native_preview(FileRef file, int longest_side);

}  // namespace canvora
