#pragma once
#include "platform/base/fixed.h"
#include "platform/host/host.h"

// The font, size and tracking of the text tool, and their controls.

namespace canvora {

const host::Font* text_font();          // null when there are no fonts. The first call builds the list of them
extern int text_size;                   // points
extern Fixed text_tracking;             // room between characters, as a part of the size

void register_text_fonts();

}  // namespace canvora
