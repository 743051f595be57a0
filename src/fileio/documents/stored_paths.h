#pragma once
#include "picture/document/frisket.h"

#include <cstdint>
#include <optional>

// Paths that a file brings besides its selection: those of Photoshop files, and the outlines of
// native files that don't tell the state of their selection. The user may have them as shapes.

namespace canvora {

struct Picture;

enum ConvertPaths : int16_t { drop_paths = 0, paths_to_shapes = 1, cancel_opening = 2 };      // in scripts

ConvertPaths ask_convert_stored_paths();
// Asks what to do with the paths, unless `answer` tells it, and does it. The document keeps the answer.
// Returns false when it is not to be opened.
bool take_stored_paths(Picture& document, const FrisketList& paths, std::optional<ConvertPaths> answer);

}  // namespace canvora
