#pragma once
#include "platform/base/bytes.h"

// What the next step in a picture depends on and native files don't hold: which outlines, objects, points
// and masks are selected, how the selection is meant, whether wet paint was chosen, the next default names, the view.

namespace canvora {

struct Picture;

void write_document_state(ByteWriter& out, Picture& document);      // changes nothing
// The document was read from a native file, and is the current one: its list of masks follows its objects.
void read_document_state(ByteReader& in, Picture& document);

}  // namespace canvora
