#pragma once
#include "fileio/native/layer_writer.h"

namespace canvora {

struct Picture;

// Writes the document into a new file. Nothing of the document changes.
[[nodiscard]] SaveFailure write_native_document(const Picture& document, OpenFile& file,
                                                StopWriting stop = update_progress);

// Reads all of it again, as opening would. False when something can't be read.
[[nodiscard]] bool check_native_document(const OpenFile& file);

}  // namespace canvora
