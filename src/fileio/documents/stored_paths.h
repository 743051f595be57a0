#pragma once
#include "picture/document/frisket.h"

#include <cstdint>

// Paths that a file brings besides its selection: those of Photoshop files, and the outlines of
// native files that don't tell the state of their selection. The user may have them as shapes.

namespace canvora {

struct Picture;

enum PathChoice : int16_t { drop_paths = 0, paths_to_shapes = 1, cancel_opening = 2 };      // in scripts
extern int16_t convert_paths;           // the last answer, or that of the script that plays

extern FrisketList stored_paths;        // a reader leaves them here; open_document_by_type empties it

PathChoice ask_convert_stored_paths();
// Does with stored_paths what the user or the script says. False: the document is not to be opened.
bool take_stored_paths(Picture& document);

}  // namespace canvora
