#pragma once
#include "color/tone/tone_tables.h"

namespace canvora {

// Lets the user shape four tone curves while the document shows the result. Returns nothing on Cancel.
std::optional<ColorLookupTables> run_correct_colors_dialog(int16_t dialog_id, const Target& target);

}  // namespace canvora
