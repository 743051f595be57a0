#pragma once
#include "materials/library_kinds.h"

namespace canvora {

// Shows the kind's open library beside another one, until the user is done. Items are copied between
// them by dragging, and can be renamed and deleted; every change is written at once.
void library_mover_dialog(LibraryKind kind);

void register_library_movers();

}  // namespace canvora
