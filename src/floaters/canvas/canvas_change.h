#pragma once
#include "picture/document/cruiser.h"

// Gives a document planes of another size. The old ones go into the undo record as they are.

namespace canvora {

struct Picture;
struct UndoRecord;

// Where a place of the old canvas lies on the new one: scaled, and then moved by pixels.
struct CanvasMove {
    double scale = 1;
    double left = 0, top = 0;
};

// `canvas` comes from new_successor. The document takes its size, image, masks, selection and annotations,
// and its scroll origin after a change of scale. It must have no wet layer. Guides and the origin of the
// rulers move along; they have no undo steps of their own, so Undo moves back what is there by then.
void exchange_canvas(Picture& document, Owned<Picture> canvas, const CanvasMove& move, UndoRecord* record_or_null);
// Call when all is done: marks the document changed and brings its window up to date.
void show_new_canvas(Picture& document);

void register_canvas_replays();

}  // namespace canvora
