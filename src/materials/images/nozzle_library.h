#pragma once
#include "materials/images/record_library.h"

// The library of nozzles. The chosen item is handed to the brushes; see brush/nozzles/nozzle.h,
// also for nozzles that come from a file of their own.

namespace canvora {

extern RecordLibrary nozzle_library;

// Scales the nozzle in use, wherever it came from, and records it. Returns false after a message.
bool set_nozzle_scale(Fixed scale);
void announce_nozzle();

void put_nozzle(Recording& recording);              // for a recording that begins; its sequence begins anew
void register_nozzle_library();

}  // namespace canvora
