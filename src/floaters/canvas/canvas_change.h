#pragma once
#include "picture/document/cruiser.h"

// Gives a document planes of another size. The old ones go into the undo record as they are.

namespace canvora {

struct Picture;
struct UndoRecord;

// `canvas` comes from new_successor. The document takes its size, image, masks, selection, annotations
// and scroll origin. It must have no wet layer.
void exchange_canvas(Picture& document, Owned<Picture> canvas, UndoRecord* record_or_null);
// Call when all is done: marks the document changed and brings its window up to date.
void show_new_canvas(Picture& document);

void register_canvas_replays();

}  // namespace canvora
