#pragma once
#include "platform/base/fixed.h"

#include <cstdint>

// The commands of the Select menu that work on outlines, the marquee and the mask mode. Each is
// one undo step of the current document, and recorded.

namespace canvora {

enum class OutlineChange { widen, contract, border };
void change_selected_outlines(OutlineChange change, Fixed amount);
void smooth_selected_friskets();
void set_path_feather(Fixed feather);           // of the selected outlines
void clear_all_friskets();                      // "Clear Path": the selected outlines, or a pixel selection
bool convert_selection_to_path();               // false when there is no pixel selection, or on a cancel

// Tints what a color mask covers; 0x00RRGGBB.
extern uint32_t mask_color;
void set_mask_color(uint32_t color);

void register_selection_commands();             // also what the folders below ask of selections

}  // namespace canvora
