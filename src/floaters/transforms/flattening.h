#pragma once

namespace canvora {

struct Picture;

// Lays all that the user sees of a document, its canvas, wet paint and objects, into the canvas of `copy`, which has
// the same size. Top bytes stay those of the document's canvas, or become 255: nothing is selected.
// False after a message or a cancel. May evict.
bool flatten_picture(Picture& document, Picture& copy, bool keep_selection);
// One tile of it, without a word, for those who hold the final pixels of its objects. May evict.
bool flatten_tile(const Picture& document, Picture& copy, int column, int row, bool keep_selection);

}  // namespace canvora
