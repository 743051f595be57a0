#pragma once
#include "picture/document/cruiser.h"
#include "platform/base/fixed.h"
#include "platform/files/files.h"

// Opens a pyramid file as a document, at a resolution that the user chooses.

namespace canvora {

struct Picture;
struct TransformSource;

struct PyramidChoice {
    Fixed resolution = 75 * fixed_one;      // pixels per inch
    int16_t unit = 1;                       // to show it in
    Fixed level_bias = -fixed_one / 2;      // -0.5 is sharpest, 0.5 softest
};

// Both return null after a message or a cancel.
Owned<Picture> render_pyramid_document(TransformSource& pyramid, const PyramidChoice& choice);
Owned<Picture> read_pyramid_document(const FileSpec& spec, FileRef file);       // asks first

}  // namespace canvora
