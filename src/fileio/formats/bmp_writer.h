#pragma once
#include "fileio/native/layer_writer.h"

namespace canvora {

struct Picture;

// Writes the document as it is seen, flattened, into a new file: 24 bits, bottom-up, uncompressed.
[[nodiscard]] SaveFailure write_bmp_file(Picture& document, OpenFile& file);

}  // namespace canvora
