#pragma once
#include "materials/images/record_library.h"

// The library of nozzles. The chosen item is handed to the brushes in its scaled size; see
// brush/nozzles/nozzle.h, also for nozzles that come from a file of their own.

namespace canvora {

extern RecordLibrary nozzle_library;

// Loads the current item again in that size, and records it. Returns false after a message.
bool set_nozzle_scale(Fixed scale);

void put_nozzle_change(Recording& recording);       // for a recording that begins, if the nozzle is the library's
void register_nozzle_library();

}  // namespace canvora
