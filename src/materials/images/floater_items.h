#pragma once
#include "materials/images/record_library.h"

// The library of floaters, which scripts call the portfolio. Its items are placed by dragging them out
// of their drawer, and added by dragging a floater onto it.

namespace canvora {

extern RecordLibrary portfolio;

// Puts a copy on top of the current document and selects it: one undo step, recorded. Returns false
// after a message.
bool place_floater_item(int top, int left, std::string_view name);

void put_portfolio_change(Recording& recording);        // for a recording that begins
void register_floater_items();

}  // namespace canvora
