#pragma once

// What the Delete key and the Wet Paint command do to a document.

namespace canvora {

struct Picture;

void clear_document_selection(Picture& document);           // removes objects; fills pixels with the paper color
void set_wet_paint(Picture& document, bool on, bool with_undo);

}  // namespace canvora
