#pragma once

// What the Delete key and the Wet Paint command do to a document.

namespace canvora {

struct Picture;

// Selected objects are removed, selected pixels get the paper color. Returns false when refused or cancelled.
bool clear_document_selection(Picture& document);
void set_wet_paint(Picture& document, bool on, bool with_undo);

}  // namespace canvora
